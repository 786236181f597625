import { expect, test } from 'vitest'
import { detectSeries, extendFillSeries } from './series.ts'

test.each([
  [
    ['1', '2', '3'],
    ['4', '5'],
  ],
  [['0.1', '0.2'], ['0.3']],
  [['5'], ['5', '5']],
  [
    ['5', 'abc'],
    ['5', 'abc', '5'],
  ],
  [
    ['Mon', 'Wed'],
    ['Fri', 'Sun', 'Tue'],
  ],
  [['MARCH'], ['APRIL']],
  [['2026-01-31'], ['2026-02-01']],
  [['2026-01-31', '2026-02-28'], ['2026-03-28']],
  [
    ['2026-01-15', '2026-02-15'],
    ['2026-03-15', '2026-04-15'],
  ],
  [
    ['08:00', '08:30'],
    ['09:00', '09:30'],
  ],
  [['7:58'], ['8:58', '9:58', '10:58']],
  [
    ['22:00', '23:00'],
    ['00:00', '01:00'],
  ],
  [['36:59'], ['36:59']],
  [['Item 9', 'Item 10'], ['Item 11']],
  [['Item 009'], ['Item 010']],
  [['Item 1', 'Item 0'], ['Item 0']],
  [['15.01.2026'], ['15.01.2026']],
  [['x-90071992547409930'], ['x-90071992547409931']],
  [
    ['A1', 'B2'],
    ['A1', 'B2'],
  ],
  [['', ''], ['']],
])('%j goes on with %j', (values, next) => {
  expect(extendFillSeries(values, next.length, (value) => value)).toEqual(next)
})

test('numbers follow their fitted line; formulas are shifted by their distance', () => {
  expect(Number(detectSeries(['2', '4', '7'])?.(3))).toBeCloseTo(28 / 3)
  expect(extendFillSeries(['=A1', '2'], 3, (value, distance) => `${value}+${distance}`)).toEqual(['=A1+2', '2+2', '=A1+4'])
})
