import { describe, expect, test } from 'vitest'
import { parseBookingText } from '../bookingText.ts'
import { parseTargetDay, topicOf } from '../planner/intent.ts'
import { startOfDay } from '../workItems/due.ts'
import { readMoment } from './moment.ts'
import { PHRASES, WEDNESDAY } from './testing.ts'

const day = (time: number) => new Date(time).toLocaleDateString('en-GB', { day: 'numeric', month: 'short' })
const clock = (minute: number) => `${Math.floor(minute / 60)}:${String(minute % 60).padStart(2, '0')}`
const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

describe('is booked and planned as it is meant', () => {
  test.each(PHRASES)('%s', (text, title, when) => {
    const { cleaned, start, durationMin } = parseBookingText(text, [], true, WEDNESDAY)
    const said = start && `${day(start.day ?? 0)} ${clock(start.minute)}${durationMin ? ` +${durationMin}` : ''}`
    expect([capital(cleaned.trim()), said, capital(topicOf(text, WEDNESDAY))]).toEqual([title, when, title])
    if (start?.day) expect(parseTargetDay(text, WEDNESDAY)).toBe(start.day)
  })
})

test.each([
  // On a Friday evening, just before midnight at the end of a month, on the day before a leap day.
  [new Date(2027, 0, 1, 18, 30), 'this Friday at 8pm', '1 Jan 20:00'],
  [new Date(2027, 0, 1, 18, 30), 'Friday 8pm', '8 Jan 20:00'],
  [new Date(2027, 0, 1, 18, 30), 'tonight at 11', '1 Jan 23:00'],
  [new Date(2027, 0, 1, 22), 'on the 1st at 9', '1 Feb 9:00'],
  [new Date(2027, 0, 31, 23, 50), 'in 20 minutes', '1 Feb 0:10'],
  [new Date(2027, 0, 31, 23, 50), 'on the 30th at 10', '30 Mar 10:00'],
  [new Date(2028, 1, 28, 10), 'tomorrow at 10', '29 Feb 10:00'],
  // The night in which clocks go forward.
  [new Date(2027, 2, 27, 12), 'tomorrow at 10', '28 Mar 10:00'],
])('%s, "%s"', (now, words, when) => {
  const moment = readMoment(`Call home ${words}`, now.getTime())
  expect(moment && [day(moment.day ?? 0), clock(moment.minute)].join(' ')).toBe(when)
  expect(moment?.day).toBe(startOfDay(moment?.day ?? 0))
})

test.each(['Gym Mon Wed Fri 7am', 'Take the pills at 8am, 8pm', 'Run 5 km in 30 minutes tomorrow'])('"%s" names no moment', (text) => {
  expect(readMoment(text, WEDNESDAY)).toBeNull()
})

test.each([
  'Call Kim at 3pm about the party on Friday',
  '9am plan the menu for Friday',
  '3pm read the letter of 15 January',
  '5pm buy bread, Anna comes Friday',
  '2pm finish the slides for my talk on the 16th',
])('"%s" names a time and another day', (text) => {
  expect(readMoment(text, WEDNESDAY)).toMatchObject({ day: null })
})

test.each([
  ['Write for an hour and a half', 'Write', 90],
  ['Write 1h30', 'Write', 90],
  ['Interview Thu 2pm 45min', 'Interview', 45],
  ['Standup Monday 9:15 (15 min)', 'Standup', 15],
  ['Write 25 min, rest 5 min', 'Write 25 min, rest 5 min', null],
  ['24h race', '24h race', null],
  ['Call back within 2 hours', 'Call back within 2 hours', null],
  ['Walk 30 minutes before breakfast', 'Walk 30 minutes before breakfast', null],
])('"%s" takes so long', (text, title, minutes) => {
  const { cleaned, durationMin } = parseBookingText(text, [], true, WEDNESDAY)
  expect([cleaned.trim(), durationMin]).toEqual([title, minutes])
})
