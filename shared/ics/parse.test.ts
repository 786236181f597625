import { expect, test } from 'vitest'
import { decodeCalendar } from './lines.ts'
import { parseIcs } from './parse.ts'

const at = (text: string) => Date.parse(`${text}Z`)
const shown = (ms: number) => new Date(ms).toISOString().slice(0, 16)
const calendar = (...lines: string[]) => ['BEGIN:VCALENDAR', ...lines, 'END:VCALENDAR'].join('\r\n')
const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:a', ...lines, 'END:VEVENT'].join('\r\n')
const read = (text: string, from = '2024-01-01T00:00', to = '2025-01-01T00:00') => parseIcs(text, at(from), at(to))
const startsOf = (...args: Parameters<typeof read>) => read(...args).events.map(({ start }) => shown(start))

test('an event is read with its own words, not with those of its reminder', () => {
  const folded = event(
    'DTSTART;TZID=Europe/Berlin:20240331T090000',
    'SUMMARY:Lunch\\, then',
    '  walk\\nOut',
    '\tside',
    'ORGANIZER;CN="Kim: Lee":MAILTO:kim@example.org',
    'BEGIN:VALARM',
    'DESCRIPTION:Beep',
    'END:VALARM',
  )
  expect(read(calendar('X-WR-CALNAME:Home\\, mine', folded))).toEqual({
    name: 'Home, mine',
    timezone: null,
    events: [
      {
        uid: 'a',
        summary: 'Lunch, then walk\nOutside',
        start: at('2024-03-31T07:00'),
        end: at('2024-03-31T08:00'),
        allDay: false,
        organizer: 'kim@example.org',
        sequence: 0,
      },
    ],
    unsupported: [],
  })
})

test('a letter that was parted with its line is whole again', () => {
  const [before = '', after = ''] = calendar(event('DTSTART:20240331T090000Z', 'SUMMARY:Müller')).split('ü')
  const bytes = new Uint8Array(Buffer.concat([Buffer.from(before), Buffer.of(0xc3, 13, 13, 10, 32, 0xbc), Buffer.from(after)]))
  expect(read(decodeCalendar(bytes)).events[0]?.summary).toBe('Müller')
})

test('what was called off is not shown', () => {
  const lines = ['DTSTART:20240331T090000Z', 'STATUS:CANCELLED']
  expect(startsOf(calendar(event(...lines), event(...lines, 'RRULE:FREQ=DAILY')))).toEqual([])
})

const ownZone = (name: string) =>
  [
    `BEGIN:VTIMEZONE\nTZID:${name}`,
    'BEGIN:STANDARD\nDTSTART:16010101T030000\nTZOFFSETFROM:+0200\nTZOFFSETTO:+0100\nRRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=10\nEND:STANDARD',
    'BEGIN:DAYLIGHT\nDTSTART:16010101T020000\nTZOFFSETFROM:+0100\nTZOFFSETTO:+0200\nRRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=3\nEND:DAYLIGHT',
    'END:VTIMEZONE',
  ].join('\n')

test.each([
  ['by its name', 'DTSTART;TZID=Europe/Berlin:20240701T090000', '07:00'],
  ['as Windows calls it', 'DTSTART;TZID=W. Europe Standard Time:20240701T090000', '07:00'],
  ['with a registry in front', 'DTSTART;TZID=/example.org/2020/Europe/Berlin:20240701T090000', '07:00'],
  ['described in the feed', 'DTSTART;TZID=My own time:20240701T090000', '07:00'],
  ['described in the feed, in winter', 'DTSTART;TZID=My own time:20240110T090000', '08:00'],
  ['of the calendar', 'DTSTART:20240701T090000', '13:00'],
  ['none', 'DTSTART;TZID=Nowhere:20240701T090000', '09:00'],
  ['an hour that is skipped', 'DTSTART;TZID=America/New_York:20240310T023000', '07:30'],
  ['an hour that occurs twice', 'DTSTART;TZID=Europe/Berlin:20241027T023000', '00:30'],
])('a time zone is found: %s', (_, line, hour) => {
  const { events, unsupported } = read(calendar('X-WR-TIMEZONE:America/New_York', ownZone('My own time'), event(line)))
  expect(shown(events[0]?.start ?? 0).slice(11)).toBe(hour)
  expect(unsupported).toHaveLength(line.includes('Nowhere') ? 1 : 0)
})

test('a series keeps its hour, leaves out what was cancelled and shows what was moved', () => {
  const series = event(
    'DTSTART;TZID=Europe/Berlin:20240318T090000',
    'RRULE:FREQ=WEEKLY;COUNT=5',
    'EXDATE;TZID=Europe/Berlin:20240325T090000',
    'RDATE;TZID=Europe/Berlin:20240320T100000',
  )
  const cancelled = event(
    'RECURRENCE-ID;TZID=Europe/Berlin:20240401T090000',
    'DTSTART;TZID=Europe/Berlin:20240401T090000',
    'STATUS:cancelled',
  )
  const moved = event('RECURRENCE-ID;TZID=Europe/Berlin:20240408T090000', 'DTSTART;TZID=Europe/Berlin:20240409T110000', 'SUMMARY:Later')
  const text = calendar(series, cancelled, moved)
  expect(startsOf(text)).toEqual(['2024-03-18T08:00', '2024-03-20T09:00', '2024-04-09T09:00', '2024-04-15T07:00'])
  // Moved into the window from outside it, and out of it.
  expect(startsOf(text, '2024-04-09T00:00', '2024-04-10T00:00')).toEqual(['2024-04-09T09:00'])
  expect(startsOf(text, '2024-04-08T00:00', '2024-04-09T00:00')).toEqual([])
})

test('days without a time are the same days everywhere', () => {
  const text = calendar(
    'X-WR-TIMEZONE:America/New_York',
    event('DTSTART;VALUE=DATE:20240105', 'RRULE:FREQ=WEEKLY;BYDAY=FR;COUNT=2;BYHOUR=5'),
  )
  const { events } = read(text)
  expect(events.map(({ start, end, allDay }) => [shown(start), shown(end), allDay])).toEqual([
    ['2024-01-05T00:00', '2024-01-06T00:00', true],
    ['2024-01-12T00:00', '2024-01-13T00:00', true],
  ])
})

test('what cannot be shown is said once, and nothing in a feed fills the memory', () => {
  const rules = ['FREQ=MINUTELY', 'nonsense', 'FREQ=HOURLY;BYMINUTE=0,1,2,3,4,5,6,7,8,9', 'FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30']
  const { events, unsupported } = read(
    calendar(...rules.map((rule) => event('DTSTART:20240105T100000Z', `SUMMARY:${'x'.repeat(900)}`, `RRULE:${rule}`))),
  )
  expect(unsupported).toHaveLength(2)
  expect(events.length).toBeLessThan(2100)
  expect(events[0]?.summary).toHaveLength(500)
  expect(read('BEGIN:VCALENDAR\nBEGIN:VEVENT\nDTSTART:20240105T100000Z\n').events).toEqual([])
})
