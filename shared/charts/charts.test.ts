import { expect, test } from 'vitest'
import type { ChartConfig, TableColumn } from '../records/table.ts'
import { cellToNumber, computeChartData } from './chartData.ts'
import { inOneLine } from './series.ts'
import { validateChartConfig } from './validateChart.ts'

const columns: TableColumn[] = [
  { id: 'who', label: 'Who', type: 'text-short', config: {} },
  { id: 'sum', label: 'Sum', type: 'number', config: {} },
]
const rows = [
  { id: '1', cells: { who: 'Ann', sum: 2 } },
  { id: '2', cells: { who: 'Bob', sum: null } },
  { id: '3', cells: { who: 'Ann', sum: '$1,000.50' } },
  // Empty below the last entry, but for what a deleted column held: it counts nowhere.
  { id: '4', cells: { who: ' ', sum: null, gone: 'x' } },
]
const chart = (changes: Partial<ChartConfig>): ChartConfig => ({
  tableId: 't',
  type: 'bar',
  xColumnId: 'who',
  series: [
    { columnId: 'sum', agg: 'sum' },
    { columnId: 'sum', agg: 'count' },
  ],
  ...changes,
})

test('rows are grouped by their label in the order they come', () => {
  expect(computeChartData(chart({}), rows, columns)).toEqual({
    data: [
      { x: 'Ann', s0_sum: 1002.5, s1_sum: 2 },
      { x: 'Bob', s0_sum: 0, s1_sum: 1 },
    ],
    kpi: null,
    empty: false,
  })
  expect(computeChartData(chart({ xColumnId: 'gone' }), rows, columns).data.map((point) => point.x)).toEqual(['All'])
  const due: TableColumn = { id: 'due', label: 'Due', type: 'date', config: {} }
  const days = [Date.UTC(2026, 2, 3), null, Date.UTC(2026, 0, 12)].map((day, at) => ({ id: String(at), cells: { who: 'Ann', due: day } }))
  const { data } = computeChartData(chart({ xColumnId: 'due' }), days, [...columns, due], (_, day) => String(day))
  expect(data.map(({ x }) => x)).toEqual([days[2], days[0], days[1]].map((row) => String(row?.cells.due)))
  expect(computeChartData(chart({ type: 'kpi', series: [{ columnId: 'who', agg: 'avg' }] }), rows, columns).kpi).toBeNull()
  const texts = ['n/a', true, '1.250,50 €', '12.5 kg', 'about 12', 'No. 7', '- 5', '8:30', '2026-03-01', '1.3.2026']
  expect(texts.map(cellToNumber)).toEqual([null, 1, 1250.5, 12.5, 12, 7, -5, 8.5, null, null])
})

test('days add up to nothing, and choices to what they are called', () => {
  const typed: TableColumn[] = [
    { id: 'due', label: 'Due', type: 'date', config: {} },
    { id: 'stars', label: 'Stars', type: 'single-select', config: { options: [{ id: 'o-1a2b3c4d-9', label: '5' }] } },
  ]
  const cells = { due: Date.UTC(2026, 2, 1), stars: 'o-1a2b3c4d-9' }
  const kpi = (columnId: string) =>
    computeChartData(chart({ type: 'kpi', series: [{ columnId, agg: 'avg' }] }), [{ id: '1', cells }], typed).kpi
  expect([kpi('due'), kpi('stars')]).toEqual([null, 5])
})

test.each([
  [{}, null],
  [{ type: 'donut' }, 'The chart type must be bar, line, area, pie or kpi.'],
  [{ tableId: 'x' }, 'The chart names a table that is not there.'],
  [{ type: 'kpi' }, 'A kpi chart shows exactly one series.'],
  [{ series: [{ columnId: 'who', agg: 'max' }] }, 'The column "Who" holds no numbers, so it can only be counted.'],
  [{ type: 'pie', xColumnId: null }, 'A pie chart needs a column to group by.'],
])('a chart with %j', (changes, reason) => {
  const verdict = validateChartConfig({ ...chart({}), ...changes }, [{ id: 't', columns }])
  expect(verdict).toEqual(reason ? { ok: false, reason } : { ok: true })
})

test('a single row of figures is a line from one to the next', () => {
  const years = { categories: ['Sales'], series: [2025, 2026].map((year, at) => ({ name: String(year), values: [at + 1] })) }
  expect(inOneLine('line', years)).toEqual({ categories: ['2025', '2026'], series: [{ name: 'Sales', values: [1, 2] }] })
  expect(inOneLine('bar', years)).toBe(years)
})
