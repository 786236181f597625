// Writes the user's blocks out to a linked calendar: one event a block.
import type { AccountProvider, ExternalCalendar, PushResult } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { blockEnd, type TimeBlock } from '../../shared/records/timeBlock.ts'
import { accessTokenFor } from './accounts.ts'
import { listBlocksInRange, materializeRecurringBlocks, updateTimeBlock } from './blocks.ts'
import { capabilityOf, getCalendar } from './calendars.ts'
import { parseObject, reasonOf, request } from './http.ts'
import { providers } from './providers.ts'

const PUSH_BACK_MS = 604_800_000
const PUSH_FORWARD_MS = 10_368_000_000
const BLOCK_PROPERTY = 'String {66f5a359-4659-4830-9070-00047ec6ac6e} Name ombrixBlockId'

function eventOf(block: TimeBlock, provider: AccountProvider): object {
  const title = block.title || 'Focus block'
  const start = new Date(block.startMs).toISOString()
  const end = new Date(Math.max(blockEnd(block), block.startMs + 60_000)).toISOString()
  if (provider === 'google') {
    const extendedProperties = { private: { ombrixBlockId: block.id } }
    return { summary: title, start: { dateTime: start }, end: { dateTime: end }, extendedProperties }
  }
  const singleValueExtendedProperties = [{ id: BLOCK_PROPERTY, value: block.id }]
  const [from, to] = [start, end].map((dateTime) => ({ dateTime, timeZone: 'UTC' }))
  return { subject: title, start: from, end: to, singleValueExtendedProperties }
}

export type Transport = (
  method: 'POST' | 'PATCH',
  address: string,
  token: string,
  body: object,
) => Promise<Result<{ body: Record<string, unknown> }>>

const send: Transport = async (method, address, token, body) => {
  try {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const { ok, status, text } = await request(address, { method, headers, body: JSON.stringify(body) })
    const answer = parseObject(text)
    if (ok) return { ok: true, body: answer ?? {} }
    const fault = answer?.error
    const said = typeof fault === 'string' ? fault : answer ? (fault as { message?: unknown } | undefined)?.message : text.slice(0, 200)
    return { ok: false, error: `The calendar service answered ${status}${typeof said === 'string' && said ? `: ${said}` : ''}.` }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}

export async function pushBlock(
  block: TimeBlock,
  target: ExternalCalendar,
  token: string,
  transport = send,
  persist: (id: string, patch: { externalEventId: string; externalCalendarId: string }) => unknown = updateTimeBlock,
): Promise<Result<{ created: boolean }>> {
  const provider = target.provider as AccountProvider
  const events = `${providers[provider].calendar(target.sourceRef)}/events`
  const event = eventOf(block, provider)
  if (block.externalCalendarId === target.id && block.externalEventId) {
    const changed = await transport('PATCH', `${events}/${encodeURIComponent(block.externalEventId)}`, token, event)
    if (changed.ok) return { ok: true, created: false }
    // Somebody deleted it over there: it is written anew.
    if (!/404|410/.test(changed.error)) return changed
  }
  const made = await transport('POST', events, token, event)
  if (!made.ok) return made
  if (typeof made.body.id === 'string') persist(block.id, { externalEventId: made.body.id, externalCalendarId: target.id })
  return { ok: true, created: true }
}

export async function pushInternalCalendar(calendar: ExternalCalendar): Promise<PushResult> {
  const counts = { calendarId: calendar.id, created: 0, updated: 0 }
  const fail = (error: string): PushResult => ({ ...counts, ok: false, error })
  if (calendar.provider !== 'internal') return fail('Only a Ombrix calendar can be pushed out.')
  if (calendar.syncMode === 'read' || !calendar.pushTargetId) return { ...counts, ok: true }
  const target = getCalendar(calendar.pushTargetId)
  if (!target) return fail('The calendar it writes to is no longer here.')
  if (capabilityOf(target.provider) === 'read') {
    return fail(`${target.name} is a published feed, which cannot be written to. Connect the account to write events back.`)
  }
  const access = await accessTokenFor(target.accountId)
  if (!access.ok) return fail(access.error)
  const now = Date.now()
  materializeRecurringBlocks(now, now + PUSH_FORWARD_MS)
  const own = listBlocksInRange(now - PUSH_BACK_MS, now + PUSH_FORWARD_MS).filter(
    ({ calendarId }) => calendarId === calendar.id || (calendarId === null && calendar.isDefault),
  )
  for (const block of own) {
    const pushed = await pushBlock(block, target, access.token)
    if (!pushed.ok) return fail(pushed.error)
    if (pushed.created) counts.created++
    else counts.updated++
  }
  return { ...counts, ok: true }
}
