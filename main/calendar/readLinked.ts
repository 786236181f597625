// Reads the events of linked calendars. All pages are gathered first: a failure in the middle changes nothing.
import type { ConferenceKind, EventAttendee, EventInput, ExternalCalendar } from '../../shared/records/calendar.ts'
import { isObject, type Result } from '../../shared/records/common.ts'
import { accessTokenFor } from './accounts.ts'
import { parseObject, reasonOf, refused, request } from './http.ts'
import { providers } from './providers.ts'

export type Read = Result<{ events: EventInput[] }>
type Item = Record<string, unknown>
const MOST_PAGES = 200

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)
const objectOf = (value: unknown): Item => (isObject(value) ? value : {})
const listOf = (value: unknown): Item[] => (Array.isArray(value) ? value.filter(isObject) : [])

async function readPages(
  calendar: ExternalCalendar,
  first: string,
  more: { service: string; items: string; headers?: Record<string, string>; next: (page: Item) => string | null },
): Promise<Result<{ items: Item[] }>> {
  const access = await accessTokenFor(calendar.accountId)
  if (!access.ok) return access
  const items: Item[] = []
  try {
    let address: string | null = first
    for (let page = 0; address && page < MOST_PAGES; page++) {
      const reply = await request(address, { headers: { Authorization: `Bearer ${access.token}`, ...more.headers } })
      if (!reply.ok) return { ok: false, error: refused(reply) }
      const body = parseObject(reply.text)
      if (!body) return { ok: false, error: `${more.service} returned something that was not JSON.` }
      items.push(...listOf(body[more.items]))
      address = more.next(body)
    }
    return { ok: true, items }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}

// ── Google ───────────────────────────────────────────────────────────────────
const LINK_KINDS: readonly [RegExp, ConferenceKind][] = [
  [/^meet\.google\.com$/, 'meet'],
  [/(^|\.)zoom\./, 'zoom'],
  [/(^|\.)teams\.(microsoft|live)\./, 'teams'],
]

function conferenceOf(item: Item): Pick<EventInput, 'conferenceUrl' | 'conferenceKind'> {
  const data = objectOf(item.conferenceData)
  const video = listOf(data.entryPoints).find(({ entryPointType, uri }) => entryPointType === 'video' && text(uri))
  const conferenceUrl = text(video?.uri) ?? text(item.hangoutLink)
  if (!conferenceUrl) return { conferenceUrl: null, conferenceKind: null }
  if (/hangoutsMeet|eventHangout/i.test(String(objectOf(objectOf(data.conferenceSolution).key).type)))
    return { conferenceUrl, conferenceKind: 'meet' }
  const host = URL.canParse(conferenceUrl) ? new URL(conferenceUrl).hostname : ''
  return { conferenceUrl, conferenceKind: LINK_KINDS.find(([known]) => known.test(host))?.[1] ?? 'other' }
}

function googleEvent(item: Item): EventInput | [] {
  const [start, end] = [objectOf(item.start), objectOf(item.end)]
  const allDay = typeof start.date === 'string'
  const timeOf = (time: Item) => Date.parse(text(time.dateTime) ?? `${text(time.date)}T00:00:00Z`)
  const [startMs, endMs] = [timeOf(start), timeOf(end)]
  const uid = text(item.id)
  if (!uid || !Number.isFinite(startMs) || !Number.isFinite(endMs)) return []
  const attendees = listOf(item.attendees).flatMap((one): EventAttendee | [] => {
    const email = text(one.email)
    if (!email) return []
    const flags = { optional: one.optional === true, organizer: one.organizer === true, self: one.self === true }
    return { email, name: text(one.displayName), response: text(one.responseStatus), ...flags }
  })
  return {
    ...{ uid, title: text(item.summary) ?? '', description: text(item.description), location: text(item.location), startMs, endMs, allDay },
    ...{ status: text(item.status), organizer: text(objectOf(item.organizer).email), url: text(item.htmlLink), attendees },
    ...conferenceOf(item),
    selfResponse: attendees.find(({ self }) => self)?.response ?? null,
    seriesId: text(item.recurringEventId),
  }
}

export async function readGoogle(calendar: ExternalCalendar, from: number, to: number): Promise<Read> {
  const base = `${providers.google.calendar(calendar.sourceRef)}/events`
  const query = { timeMin: new Date(from).toISOString(), timeMax: new Date(to).toISOString() }
  const fixed = { singleEvents: 'true', maxResults: '2500', showDeleted: 'false' }
  const pageOf = (pageToken?: string) => `${base}?${new URLSearchParams({ ...query, ...fixed, ...(pageToken && { pageToken }) })}`
  const read = await readPages(calendar, pageOf(), {
    service: 'Google',
    items: 'items',
    next: ({ nextPageToken }) => (text(nextPageToken) ? pageOf(String(nextPageToken)) : null),
  })
  return read.ok ? { ok: true, events: read.items.flatMap(googleEvent) } : read
}

// ── Microsoft ────────────────────────────────────────────────────────────────
const answerOf = (value: unknown): string | null => {
  const response = text(value)
  return response === 'none' ? 'needsAction' : response
}

function microsoftEvent(item: Item): EventInput | [] {
  const timeOf = (value: unknown) => {
    const time = text(objectOf(value).dateTime)
    return time ? Date.parse(/z$/i.test(time) ? time : `${time}Z`) : Number.NaN
  }
  const [startMs, endMs] = [timeOf(item.start), timeOf(item.end)]
  const uid = text(item.id)
  if (!uid || !Number.isFinite(startMs) || !Number.isFinite(endMs) || item.isCancelled === true) return []
  const addressOf = (value: unknown) => objectOf(objectOf(value).emailAddress)
  const organizer = text(addressOf(item.organizer).address)
  const attendees = listOf(item.attendees).flatMap((one): EventAttendee | [] => {
    const { address, name } = addressOf(one)
    const email = text(address)
    if (!email) return []
    const response = answerOf(objectOf(one.status).response)
    return { email, name: text(name), response, optional: one.type === 'optional', organizer: email === organizer, self: false }
  })
  const conferenceUrl = text(objectOf(item.onlineMeeting).joinUrl)
  return {
    ...{ uid, title: text(item.subject) ?? '', description: text(item.bodyPreview), location: text(objectOf(item.location).displayName) },
    ...{ startMs, endMs, allDay: item.isAllDay === true, status: null, organizer, url: text(item.webLink), attendees, conferenceUrl },
    conferenceKind: conferenceUrl ? (item.onlineMeetingProvider === 'teamsForBusiness' ? 'teams' : 'other') : null,
    selfResponse: answerOf(objectOf(item.responseStatus).response),
    seriesId: text(item.seriesMasterId),
  }
}

export async function readMicrosoft(calendar: ExternalCalendar, from: number, to: number): Promise<Read> {
  const range = new URLSearchParams({ startDateTime: new Date(from).toISOString(), endDateTime: new Date(to).toISOString() })
  const first = `${providers.microsoft.calendar(calendar.sourceRef)}/calendarView?${range}&$top=999`
  const read = await readPages(calendar, first, {
    service: 'Outlook',
    items: 'value',
    headers: { Prefer: 'outlook.timezone="UTC"' },
    // The token goes along, so only the service itself may say where the next page is.
    next: (page) => {
      const next = text(page['@odata.nextLink'])
      return next && URL.canParse(next) && new URL(next).origin === new URL(first).origin ? next : null
    },
  })
  return read.ok ? { ok: true, events: read.items.flatMap(microsoftEvent) } : read
}
