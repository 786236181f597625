// Writes the user's blocks out to a linked calendar: one event a block.
import type { AccountProvider, ExternalCalendar, PushResult } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { blockEnd, type TimeBlock } from '../../shared/records/timeBlock.ts'
import { accessTokenFor } from './accounts.ts'
import { listBlocksInRange, materializeRecurringBlocks, updateTimeBlock } from './blocks.ts'
import { capabilityOf, getCalendar, listInternalCalendars } from './calendars.ts'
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

/** The event of a block whose answer never came. */
function searchFor(blockId: string, provider: AccountProvider): string {
  if (provider === 'google') return `privateExtendedProperty=${encodeURIComponent(`ombrixBlockId=${blockId}`)}`
  const filter = `singleValueExtendedProperties/Any(ep: ep/id eq '${BLOCK_PROPERTY}' and ep/value eq '${blockId}')`
  return `$filter=${encodeURIComponent(filter)}`
}

export type Transport = (
  method: 'GET' | 'POST' | 'PATCH',
  address: string,
  token: string,
  body?: object,
) => Promise<Result<{ body: Record<string, unknown> }>>

interface Place {
  externalEventId: string | null
  externalCalendarId: string
}

const send: Transport = async (method, address, token, body) => {
  try {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const { ok, status, text } = await request(address, { method, headers, ...(body && { body: JSON.stringify(body) }) })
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
  persist: (id: string, patch: Place) => unknown = updateTimeBlock,
): Promise<Result<{ created: boolean }>> {
  const provider = target.provider as AccountProvider
  const events = `${providers[provider].calendar(target.sourceRef)}/events`
  const event = eventOf(block, provider)
  const keep = (externalEventId: string | null) => persist(block.id, { externalEventId, externalCalendarId: target.id })
  let known = block.externalCalendarId === target.id ? block.externalEventId : null
  // It was on its way when the program ended or the line broke: a second one would stand beside it.
  if (block.externalCalendarId === target.id && !known) {
    const found = await transport('GET', `${events}?${searchFor(block.id, provider)}`, token)
    if (!found.ok) return found
    const [first] = [found.body.items, found.body.value].flatMap((list) => (Array.isArray(list) ? list : []))
    if (typeof first?.id === 'string') known = first.id
    if (known) keep(known)
  }
  if (known) {
    const changed = await transport('PATCH', `${events}/${encodeURIComponent(known)}`, token, event)
    if (changed.ok) return { ok: true, created: false }
    // Somebody deleted it over there: it is written anew.
    if (!/404|410/.test(changed.error)) return changed
  }
  keep(null)
  const made = await transport('POST', events, token, event)
  if (!made.ok) return made
  if (typeof made.body.id === 'string') keep(made.body.id)
  return { ok: true, created: true }
}

const running = new Map<string, Promise<PushResult>>()

/** Whoever asks while it is being written out gets the same answer: a second run would write every new event twice. */
export function pushInternalCalendar(calendar: ExternalCalendar): Promise<PushResult> {
  const own = running.get(calendar.id) ?? push(calendar).finally(() => running.delete(calendar.id))
  running.set(calendar.id, own)
  return own
}

async function push(calendar: ExternalCalendar): Promise<PushResult> {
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
  // One from another computer may name a calendar that only that one has.
  const here = new Set(calendar.isDefault ? listInternalCalendars().map(({ id }) => id) : [])
  const own = listBlocksInRange(now - PUSH_BACK_MS, now + PUSH_FORWARD_MS).filter(
    ({ calendarId }) => calendarId === calendar.id || (calendar.isDefault && !here.has(calendarId ?? '')),
  )
  for (const block of own) {
    const pushed = await pushBlock(block, target, access.token)
    if (!pushed.ok) return fail(pushed.error)
    if (pushed.created) counts.created++
    else counts.updated++
  }
  return { ...counts, ok: true }
}
