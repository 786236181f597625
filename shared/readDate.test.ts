import { expect, test } from 'vitest'
import { readDate } from './readDate.ts'

const day = Date.UTC(2024, 2, 5)
const hour = 3_600_000

test.each([
  ['2024-03-05', day],
  ['2024-03-05T10:00:00.5Z', day + 10 * hour + 500],
  ['2024-03-05 10:00+02:00', day + 8 * hour],
  ['5 Mar 2024', day],
  ['March 5, 2024', day],
  ['5. März 2024', day],
  ['5 de marzo de 2024', day],
  ['5th of March 2024 at 10:00', day + 10 * hour],
  ['5.3.2024, 10:00 Uhr', day + 10 * hour],
  ['5 marbles 2024', null],
  ['Tue, 5 Mar 2024 10:00:00 GMT', day + 10 * hour],
  ['5/3/24', day],
  ['2024/3/5', day],
  ['5.3.2024 3:07 PM', day + 15 * hour + 7 * 60_000],
  ['3/14/2024', Date.UTC(2024, 2, 14)],
  ['1709596800000', day],
  ['2024-02-31', null],
  ['Room 12', null],
  ['-5', null],
  ['1.5', null],
  ['10:30', null],
  ['', null],
])('%s', (text, expected) => {
  expect(readDate(text)).toBe(expected)
})
