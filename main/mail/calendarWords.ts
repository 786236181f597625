// A calendar file in a letter as the assistant reads it: the file itself has its hours in UTC or in the sender's zone.
import { type ContentLine, parseLine, unescapeText, unfold } from '../../shared/ics/lines.ts'
import { parseDuration, parseIcsTime } from '../../shared/ics/times.ts'
import { resolveZoneName } from '../../shared/ics/zones.ts'
import { dayText, localText } from '../../shared/workItems/localTime.ts'

const MOST_EVENTS = 20
const DAY_MS = 86_400_000

interface Moment {
  ms: number
  isDay: boolean
  text: string
}
function readMoment(line: ContentLine | undefined): Moment | null {
  const time = line && parseIcsTime(line, null, (name) => resolveZoneName(name) ?? 'UTC')
  if (!line || !time) return null
  if (time.date) return { ms: time.ms, isDay: true, text: new Date(time.ms).toISOString().slice(0, 10) }
  const zone = line.params.get('TZID')
  // Of a zone that only the file describes, the hour is told as it stands there.
  const isKnown = !zone || line.value.endsWith('Z') || resolveZoneName(zone) !== null
  const text = isKnown ? localText(new Date(time.ms)) : `${new Date(time.ms).toISOString().slice(0, 16).replace('T', ' ')} (${zone})`
  return { ms: time.ms, isDay: false, text }
}

function lastText(start: Moment, find: (name: string) => ContentLine | undefined): string {
  const end = readMoment(find('DTEND'))
  const length = parseDuration(find('DURATION')?.value ?? '')
  if (start.isDay) {
    const last = (end?.ms ?? start.ms + (length ?? DAY_MS)) - DAY_MS
    return last > start.ms ? new Date(last).toISOString().slice(0, 10) : ''
  }
  if (!end) return length ? `${Math.round(length / 60_000)} minutes long` : ''
  // On the same day its hour is enough.
  return dayText(new Date(end.ms)) === dayText(new Date(start.ms)) ? end.text.slice(11, 16) : end.text
}

function eventWords(lines: readonly ContentLine[], method: string): string {
  const find = (name: string) => lines.find((line) => line.name === name)
  const wordsOf = (name: string) => unescapeText(find(name)?.value ?? '').trim()
  const momentsOf = (name: string) =>
    lines
      .filter((line) => line.name === name)
      .flatMap((line) => line.value.split(',').flatMap((value) => readMoment({ ...line, value })?.text ?? []))
  const start = readMoment(find('DTSTART'))
  const isOff = method === 'CANCEL' || /^cancelled$/i.test(wordsOf('STATUS'))
  const andLater = find('RECURRENCE-ID')?.params.get('RANGE')?.toUpperCase() === 'THISANDFUTURE'
  const facts: [string, string][] = [
    ['When', start ? [start.text, lastText(start, find)].filter(Boolean).join(' to ') : ''],
    ['Repeats', wordsOf('RRULE')],
    ['Not on', momentsOf('EXDATE').join(', ')],
    ['Instead of', `${momentsOf('RECURRENCE-ID').join(', ')}${andLater ? ' and all later ones' : ''}`],
    ['Where', wordsOf('LOCATION')],
    ['About', wordsOf('DESCRIPTION')],
    // What a later letter says of the same event holds.
    ['Version', wordsOf('SEQUENCE')],
  ]
  const told = facts.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`)
  return [`${isOff ? 'Called off' : 'Event'}: ${wordsOf('SUMMARY') || 'Untitled'}`, ...told].join('\n')
}

/** Any other text stays as it is. */
export function calendarWords(text: string): string {
  if (!/^\s*BEGIN:VCALENDAR/i.test(text)) return text
  const events: ContentLine[][] = []
  const open: string[] = []
  let method = ''
  for (const raw of unfold(text)) {
    const line = parseLine(raw)
    const value = line?.value.trim().toUpperCase() ?? ''
    if (line?.name === 'BEGIN') {
      open.push(value)
      if (value === 'VEVENT') events.push([])
    } else if (line?.name === 'END') open.pop()
    else if (line?.name === 'METHOD') method = value
    else if (line && open.at(-1) === 'VEVENT') events.at(-1)?.push(line)
  }
  return (
    events
      .slice(0, MOST_EVENTS)
      .map((lines) => eventWords(lines, method))
      .join('\n\n') || text
  )
}
