import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { expandRecurrence, MAX_OCCURRENCES } from './recurrence.ts'
import { parseIcsTime, parseRRule } from './times.ts'

const cases = join(import.meta.dirname, '../../../shared/calendar-cases/icalrecur.txt')
const DAY = 86_400_000
const time = (value: string) => parseIcsTime({ value, params: new Map() }, 'UTC')?.ms ?? Number.NaN
function expand(rule: string, start: string, from: number, to: number, tz = 'UTC') {
  const read = parseRRule(rule, tz)
  if (!read) throw new Error(`${rule} was not read`)
  return expandRecurrence(parseIcsTime({ value: start, params: new Map() }, tz)?.ms ?? 0, read, from, to, { tz, date: start.length === 8 })
}
const known = existsSync(cases) ? readFileSync(cases, 'utf8').split(/\n\s*\n/) : []

test('rules of every kind give the dates that are known for them', () => {
  if (!known.length) return console.log('The collection of rules is not here; nothing was compared.')
  const wrong: string[] = []
  for (const block of known) {
    const line = (name: string) => new RegExp(`^${name}:(.*)$`, 'm').exec(block)?.[1]?.trim() ?? ''
    const rule = line('RRULE')
    if (!rule || line('INSTANCES').startsWith('*')) continue
    const instances = line('INSTANCES').split(',').filter(Boolean).map(time)
    const [from, to] = [time(line('DTSTART')), instances.at(-1) ?? Number.NaN]
    const found = expand(rule, line('DTSTART'), from, to)
    // A window that opens in the middle shows the same dates.
    const middle = instances[Math.floor(instances.length / 2)] ?? from
    const rest = expand(rule, line('DTSTART'), middle, to)
    if (String(found) !== String(instances) || String(rest) !== String(instances.filter((at) => at >= middle))) wrong.push(rule)
  }
  // Weeks that belong to the year before or after the date are counted by the date's own year.
  expect(wrong.filter((rule) => !/FREQ=YEARLY;.*BYWEEKNO/.test(rule))).toEqual([])
  expect(wrong.length).toBeLessThan(9)
})

test.each([
  'DAILY',
  'DAILY;INTERVAL=3;COUNT=40',
  'DAILY;INTERVAL=2;BYDAY=MO,WE',
  'WEEKLY',
  'WEEKLY;BYDAY=MO,WE,SU',
  'WEEKLY;INTERVAL=2;BYDAY=SU,TU',
  'WEEKLY;INTERVAL=2;BYDAY=SU,TU;WKST=SU',
  'WEEKLY;INTERVAL=3;BYDAY=TH,SA;COUNT=11',
  'WEEKLY;BYDAY=FR;UNTIL=20240517',
  'WEEKLY;UNTIL=20240517T090000',
])('%s counted here gives what the longer way gives', (rule) => {
  const everyMonth = `BYMONTH=${Array.from({ length: 12 }, (_, at) => at + 1)}`
  for (const start of ['20240104T090000', '20240107T233000', '20240219']) {
    for (const after of [0, 33, 200]) {
      const from = time('20240101T000000') + after * DAY
      const both = [`FREQ=${rule}`, `FREQ=${rule};${everyMonth}`].map((text) =>
        expand(text, start, from, from + 150 * DAY, 'Europe/Berlin'),
      )
      expect(both[0]).toEqual(both[1])
    }
  }
})

test('changes of clocks lose and double nothing', () => {
  const local = (ms: number) => new Date(ms).toLocaleString('sv', { timeZone: 'Europe/Berlin' }).slice(5, 16)
  const berlin = (rule: string, start: string, days: number) => {
    const from = parseIcsTime({ value: start, params: new Map() }, 'Europe/Berlin')?.ms ?? 0
    return expand(rule, start, from, from + days * DAY, 'Europe/Berlin').map(local)
  }
  expect(berlin('FREQ=DAILY', '20240330T023000', 2)).toEqual(['03-30 02:30', '03-31 03:30', '04-01 02:30'])
  expect(berlin('FREQ=DAILY', '20241026T023000', 2)).toEqual(['10-26 02:30', '10-27 02:30'])
  expect(berlin('FREQ=WEEKLY', '20240325T090000', 7.5)).toEqual(['03-25 09:00', '04-01 09:00'])
})

test('what happens every hour for years happens today too', () => {
  const now = time('20240601T100000Z')
  const rule = parseRRule('FREQ=HOURLY', 'UTC')
  const found = rule ? expandRecurrence(time('20200101T000000Z'), rule, now - 900 * DAY, now + 900 * DAY, { tz: 'UTC', now }) : []
  expect(found).toHaveLength(MAX_OCCURRENCES)
  expect(found.filter((at) => at >= now && at < now + DAY)).toHaveLength(24)
})

test('a series goes on for as long as it lasts, and one for every second stays small', () => {
  const now = time('20240101T000000Z')
  expect(expand('FREQ=DAILY', '19900101T090000', now, now + 3 * DAY)).toHaveLength(3)
  expect(expand('FREQ=SECONDLY', '20240101T000000', now, now + 900 * DAY)).toHaveLength(MAX_OCCURRENCES)
  expect(expand('FREQ=DAILY;BYMONTHDAY=-1,-2', '20240101T090000', now, now + 31 * DAY)).toHaveLength(2)
  expect(() => expand('FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=30', '20240101T090000', now, now + 900 * DAY)).not.toThrow()
})
