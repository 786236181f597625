// Reads a calendar feed: every event that falls into a window, with its repetitions, exceptions and moved occurrences. Feeds come
// from outside, so their number of events and the length of their texts are limited.
import { type ContentLine, parseLine, unescapeText, unfold } from './lines.ts'
import { expandRecurrence } from './recurrence.ts'
import { type IcsTime, parseDuration, parseIcsTime, parseRRule } from './times.ts'
import { type Observance, zoneFromFeed } from './vtimezone.ts'
import { localZone, resolveZoneName, type Zone } from './zones.ts'

export interface IcsEvent {
  uid: string
  summary: string
  description?: string
  location?: string
  start: number
  end: number
  allDay: boolean
  status?: string
  organizer?: string
  url?: string
  /** The start that the series itself gives the occurrence; absent for a one-off event. */
  recurrenceId?: number
  /** Later versions of an event have higher numbers. */
  sequence: number
}
export interface IcsParseResult {
  name: string | null
  timezone: string | null
  /** Ordered by start. */
  events: IcsEvent[]
  /** What could not be shown, in sentences. */
  unsupported: string[]
}

export const MOST_EVENTS = 100_000
const TOO_MANY = `This calendar has more than ${MOST_EVENTS.toLocaleString('en')} events; the rest is not shown.`
const MOST_NOTES = 50
const DAY = 86_400_000
const HOUR = 3_600_000
const MOST_TEXT = { uid: 500, summary: 500, description: 4000, location: 500, url: 2000, organizer: 320, status: 40 }

class Properties {
  readonly #lines: readonly ContentLine[]
  constructor(lines: readonly ContentLine[]) {
    this.#lines = lines
  }
  first = (name: string) => this.#lines.find((line) => line.name === name)
  all = (name: string) => this.#lines.filter((line) => line.name === name)
  value = (name: string) => this.first(name)?.value ?? ''
}

interface Feed {
  name: string | null
  timezone: string | null
  events: Properties[]
  /** By the name under which events speak of them. */
  zones: Map<string, Observance[]>
}

function readComponents(text: string): Feed {
  const feed: Feed = { name: null, timezone: null, events: [], zones: new Map() }
  const open: { kind: string; lines: ContentLine[]; parts: Observance[] }[] = []
  for (const raw of unfold(text)) {
    const line = parseLine(raw)
    if (!line) continue
    const inner = open.at(-1)
    if (line.name === 'BEGIN') open.push({ kind: line.value.trim().toUpperCase(), lines: [], parts: [] })
    else if (line.name === 'END') {
      const closed = open.pop()
      if (closed?.kind === 'VEVENT') feed.events.push(new Properties(closed.lines))
      else if (closed?.kind === 'VTIMEZONE') feed.zones.set(new Properties(closed.lines).value('TZID').trim(), closed.parts)
      else if (closed) open.at(-1)?.parts.push(closed.lines)
    } else if (inner?.kind === 'VCALENDAR') {
      if (line.name === 'X-WR-CALNAME') feed.name ??= unescapeText(line.value)
      else if (line.name === 'X-WR-TIMEZONE') feed.timezone ??= line.value.trim()
    } else inner?.lines.push(line)
  }
  return feed
}

export function parseIcs(text: string, windowStart: number, windowEnd: number): IcsParseResult {
  const feed = readComponents(text)
  const notes = new Set<string>()
  const note = (sentence: string) => {
    if (notes.size < MOST_NOTES) notes.add(sentence)
  }

  const zones = new Map<string, Zone>()
  const findZone = (name: string): Zone => {
    let zone = zones.get(name)
    if (!zone) {
      zone = resolveZoneName(name) ?? describedZone(name) ?? 'UTC'
      zones.set(name, zone)
    }
    return zone
  }
  const describedZone = (name: string): Zone | null => {
    try {
      const zone = zoneFromFeed(feed.zones.get(name) ?? [], windowEnd)
      if (zone) return zone
    } catch {
      // Described by a rule that leads nowhere.
    }
    note(`The time zone "${name.slice(0, 100)}" is not known, so its times are read as UTC.`)
    return null
  }
  const calendarZone = feed.timezone ? findZone(feed.timezone) : null
  const read = (line: Pick<ContentLine, 'value' | 'params'> | undefined): IcsTime | null =>
    line ? parseIcsTime(line, calendarZone, findZone) : null
  const readList = (lines: readonly ContentLine[]): number[] =>
    lines.flatMap(({ value, params }) => value.split(',').flatMap((piece) => read({ value: piece.split('/')[0] ?? '', params })?.ms ?? []))

  const lengthOf = (event: Properties, start: IcsTime): number => {
    const usual = start.date ? DAY : HOUR
    const end = event.first('DTEND')
    if (end) {
      const time = read(end)
      return time ? Math.max(0, time.ms - start.ms) : usual
    }
    const duration = event.first('DURATION')
    return Math.max(0, (duration && parseDuration(duration.value)) ?? usual)
  }

  const events: IcsEvent[] = []
  const used = new Set<string>()
  const overlaps = (start: number, length: number) => start < windowEnd && start + length > windowStart
  const add = (event: Properties, start: IcsTime, length: number, recurrenceId?: number): void => {
    if (!overlaps(start.ms, length)) return
    if (events.length === MOST_EVENTS) {
      note(TOO_MANY)
      return
    }
    const { uid, summary, sequence, optional } = describe(event, start.ms)
    // Field by field: spreading took most of the time of a long feed.
    const one: IcsEvent = { uid, summary, start: start.ms, end: start.ms + length, allDay: start.date, sequence }
    if (recurrenceId !== undefined) one.recurrenceId = recurrenceId
    for (const [name, value] of optional) one[name] = value
    events.push(one)
  }

  const isCancelled = (event: Properties) => /^cancelled$/i.test(event.value('STATUS').trim())
  const overrides = new Map<string, { event: Properties; at: number }>()
  const masters: Properties[] = []
  const gone = new Set(
    feed.events.filter((event) => isCancelled(event) && !event.first('RECURRENCE-ID')).map((event) => event.value('UID')),
  )
  for (const event of feed.events) {
    // A feed goes on telling of what was called off.
    if (gone.has(event.value('UID'))) continue
    const moved = event.first('RECURRENCE-ID')
    const at = read(moved)
    if (!moved) masters.push(event)
    else if (at) overrides.set(`${event.value('UID')}::${at.ms}`, { event, at: at.ms })
  }

  const startsOf = (event: Properties, start: IcsTime, length: number): number[] | null => {
    const text = event.value('RRULE')
    const extra = readList(event.all('RDATE'))
    if (!text && !extra.length) return null
    const rule = text ? parseRRule(text, calendarZone) : null
    if (text && !rule) note(`RRULE could not be read: ${text.slice(0, 200)}`)
    if (rule && /^(SECOND|MINUTE)LY$/.test(rule.freq)) {
      note(`${rule.freq} repeats are not expanded (${(event.value('SUMMARY') || event.value('UID')).slice(0, 200)})`)
      return []
    }
    if (!rule && !extra.length) return null
    const named = event.first('DTSTART')?.params.get('TZID')
    const tz = start.date ? 'UTC' : named ? findZone(named) : (calendarZone ?? localZone())
    const exdates = readList(event.all('EXDATE'))
    const from = windowStart - length
    try {
      const found = rule ? expandRecurrence(start.ms, rule, from, windowEnd, { exdates, tz, date: start.date }) : [start.ms]
      const excluded = new Set(exdates)
      return [...new Set([...found, ...extra.filter((at) => !excluded.has(at))])]
    } catch {
      note(`RRULE could not be read: ${text.slice(0, 200)}`)
      return [start.ms]
    }
  }

  for (const event of masters) {
    const start = read(event.first('DTSTART'))
    if (!start) continue
    const length = lengthOf(event, start)
    const starts = startsOf(event, start, length)
    if (!starts) {
      add(event, start, length)
      continue
    }
    for (const at of starts) {
      const key = `${event.value('UID')}::${at}`
      const override = overrides.get(key)
      const movedTo = override && read(override.event.first('DTSTART'))
      if (override && isCancelled(override.event)) used.add(key)
      else if (override && movedTo) {
        used.add(key)
        add(override.event, movedTo, override.event.first('DTEND') ? lengthOf(override.event, movedTo) : length, at)
      } else add(event, { ms: at, date: start.date }, length, at)
    }
  }
  for (const [key, { event, at }] of overrides) {
    const start = read(event.first('DTSTART'))
    if (!used.has(key) && start && !isCancelled(event)) add(event, start, lengthOf(event, start), at)
  }
  events.sort((a, b) => a.start - b.start)
  return { name: feed.name, timezone: feed.timezone, events, unsupported: [...notes] }
}

/** Of versions that have one number, the one that was written last counts: its time stands behind the point. */
function versionOf(event: Properties): number {
  const written = parseIcsTime({ value: event.value('DTSTAMP'), params: new Map() }, 'UTC')?.ms ?? 0
  return (Math.max(0, Math.trunc(Number(event.value('SEQUENCE')))) || 0) + Math.min(0.999, Math.max(0, written) / 1e14)
}

interface Described extends Pick<IcsEvent, 'uid' | 'summary' | 'sequence'> {
  optional: (readonly ['description' | 'location' | 'status' | 'organizer' | 'url', string])[]
}
const described = new WeakMap<Properties, Described>()

/** Once for all occurrences of an event. */
function describe(event: Properties, start: number): Described {
  const known = described.get(event)
  if (known) return known
  const text = (name: keyof typeof MOST_TEXT) =>
    unescapeText(event.value(name.toUpperCase()).slice(0, 2 * MOST_TEXT[name])).slice(0, MOST_TEXT[name])
  const plain = (name: keyof typeof MOST_TEXT) => event.value(name.toUpperCase()).trim().slice(0, MOST_TEXT[name])
  const optional: Described['optional'] = [
    ['description', text('description')],
    ['location', text('location')],
    ['status', plain('status')],
    ['organizer', plain('organizer').replace(/^mailto:/i, '')],
    ['url', plain('url')],
  ]
  const made: Described = {
    uid: event.value('UID').slice(0, MOST_TEXT.uid) || String(start),
    summary: text('summary'),
    sequence: versionOf(event),
    optional: optional.filter(([, value]) => value),
  }
  described.set(event, made)
  return made
}
