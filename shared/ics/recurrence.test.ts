import { expect, test } from 'vitest'
import { expandRecurrence, MAX_OCCURRENCES } from './recurrence.ts'
import { parseIcsTime, parseRRule } from './times.ts'

const DAY = 86_400_000
const time = (value: string) => parseIcsTime({ value, params: new Map() }, 'UTC')?.ms ?? Number.NaN
function expand(rule: string, start: string, from: number, to: number, tz = 'UTC') {
  const read = parseRRule(rule, tz)
  if (!read) throw new Error(`${rule} was not read`)
  return expandRecurrence(parseIcsTime({ value: start, params: new Map() }, tz)?.ms ?? 0, read, from, to, { tz, date: start.length === 8 })
}

test.each([
  ['DAILY;COUNT=3', '20240228 20240229 20240301'],
  ['DAILY;INTERVAL=10;COUNT=4', '20240220 20240301 20240311 20240321'],
  ['WEEKLY;BYDAY=TU,FR;COUNT=4', '20240102 20240105 20240109 20240112'],
  ['WEEKLY;INTERVAL=2;BYDAY=MO,SU;WKST=SU;COUNT=4', '20240107 20240108 20240121 20240122'],
  ['WEEKLY;INTERVAL=2;BYDAY=MO,SU;COUNT=4', '20240107 20240115 20240121 20240129'],
  ['MONTHLY;COUNT=4', '20240131 20240331 20240531 20240731'],
  ['MONTHLY;BYMONTHDAY=-1;COUNT=4', '20240131 20240229 20240331 20240430'],
  ['MONTHLY;BYDAY=1MO;COUNT=3', '20240101 20240205 20240304'],
  ['MONTHLY;BYDAY=-1FR;COUNT=3', '20240126 20240223 20240329'],
  ['MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1;COUNT=4', '20240131 20240229 20240329 20240430'],
  ['MONTHLY;BYDAY=FR;BYMONTHDAY=13;COUNT=3', '20240913 20241213 20250613'],
  ['MONTHLY;INTERVAL=3;BYMONTHDAY=15,30;COUNT=5', '20240115 20240130 20240415 20240430 20240715'],
  ['YEARLY;COUNT=3', '20240229 20280229 20320229'],
  ['YEARLY;BYMONTH=3,10;BYDAY=-1SU;COUNT=4', '20240331 20241027 20250330 20251026'],
  ['YEARLY;BYYEARDAY=1,-1;COUNT=4', '20240101 20241231 20250101 20251231'],
  ['YEARLY;BYWEEKNO=20;BYDAY=MO;COUNT=3', '20240513 20250512 20260511'],
  ['YEARLY;BYDAY=TH;BYMONTH=11;BYSETPOS=4;COUNT=3', '20241128 20251127 20261126'],
  ['DAILY;BYMONTH=2;BYDAY=SA,SU;COUNT=4', '20240203 20240204 20240210 20240211'],
  ['WEEKLY;UNTIL=20240116', '20240102 20240109 20240116'],
])('%s falls on %s', (rule, days) => {
  const known = days.split(' ')
  const [start = '', last = ''] = [known[0], known.at(-1)]
  expect(expand(`FREQ=${rule}`, start, time(start), time(last))).toEqual(known.map(time))
  // A window that opens in the middle shows the same dates.
  const rest = known.slice(1)
  expect(expand(`FREQ=${rule}`, start, time(rest[0] ?? ''), time(last))).toEqual(rest.map(time))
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
