import { afterAll, beforeAll, expect, test } from 'vitest'
import { readableCellValue } from '../cellValues.ts'
import { groupLabeller } from '../charts/groupLabels.ts'
import type { TableColumn } from '../records/table.ts'
import { cellDate, cellDay, dateCellText, readDateCell, valueOfDay } from './cellDates.ts'
import { cellDisplayText, readCellText } from './cellText.ts'

const own = process.env.TZ
beforeAll(() => {
  process.env.TZ = 'America/New_York'
})
afterAll(() => {
  process.env.TZ = own
})
const day: TableColumn = { id: 'd', type: 'date', label: 'Day', config: { withTime: false } }
const moment: TableColumn = { ...day, config: { withTime: true } }

test.each([
  ['2026-03-01', '2026-03-01', '2026-03-01T00:00'],
  ['1.3.2026 10:00', '2026-03-01', '2026-03-01T10:00'],
  ['2026-03-01T23:30:00Z', '2026-03-01', '2026-03-01T18:30'],
  ['2026-03-01 00:30 +02:00', '2026-03-01', '2026-02-28T17:30'],
  ['5-3-2026', '2026-03-05', '2026-03-05T00:00'],
  ['Room 12', '', ''],
])('%s is pasted as the day and the time it says, west of Greenwich too', (text, asDay, asMoment) => {
  expect([dateCellText(day, readDateCell(day, text)), dateCellText(moment, readDateCell(moment, text))]).toEqual([asDay, asMoment])
})

test('a cell stands on the day it shows', () => {
  const first = Date.UTC(2026, 2, 1)
  expect([cellDate(day, first)?.getDate(), cellDay(day, first)]).toEqual([1, first])
  expect([cellDate(moment, first)?.getDate(), cellDay(moment, first)]).toEqual([28, Date.UTC(2026, 1, 28)])
  for (const column of [day, moment]) expect(dateCellText(column, valueOfDay(column, new Date(2026, 2, 1)))).toMatch(/^2026-03-01/)
})

test('what is copied from a cell can be pasted into it', () => {
  const options = [
    { id: 'o1', label: 'Now' },
    { id: 'o2', label: 'Later' },
  ]
  const column = (type: TableColumn['type']): TableColumn => ({ id: 'c', type, label: '', config: { options } })
  const cases: [TableColumn, unknown, string][] = [
    [column('multi-select'), ['o2', 'o1'], 'Later, Now'],
    [column('single-select'), 'o1', 'Now'],
    [column('number'), 1.5, '1.5'],
    [column('checkbox'), true, 'true'],
    [moment, new Date(2026, 6, 1, 10).getTime(), '2026-07-01T10:00'],
  ]
  for (const [own, value, text] of cases) expect([cellDisplayText(own, value), readCellText(own, text).value]).toEqual([text, value])
  expect([cellDisplayText(column('single-select'), 'gone'), cellDisplayText(column('text-short'), null)]).toEqual(['gone', ''])
})

test('a choice that was deleted since is told nowhere, also where only its id is left', () => {
  const options = [{ id: 'o-myddgriw-ocdr-0', label: 'Family' }]
  const column = (type: TableColumn['type']): TableColumn => ({ id: 'c', type, label: '', config: { options } })
  const gone = 'o-myddgriw-ocdr-1'
  const both = [gone, 'o-myddgriw-ocdr-0']
  expect([cellDisplayText(column('single-select'), gone), cellDisplayText(column('multi-select'), both)]).toEqual(['', 'Family'])
  expect([readableCellValue(column('single-select'), gone), readableCellValue(column('multi-select'), both)]).toEqual(['', ['Family']])
  expect(groupLabeller([column('single-select')])('c', gone)).toBe(groupLabeller([column('single-select')])('c', ''))
})
