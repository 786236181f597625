/*
 * Checks how figures are measured from table rows, grouped into series, written as text, read from
 * stored bindings and turned into trends. The cases share one set of columns and four rows; the
 * last row holds only blanks and an unticked box and is not counted, hence the total of 3. All of
 * it runs in New York time, set before the first test. Changing a shared row or column shifts the
 * expected numbers of several tests at once.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TableColumn } from '../records/table.ts'
import { groupLabeller } from './groupLabels.ts'
import { computeMetric, describeMetricBinding, formatMetricValue, type MetricBinding, metricBucketKey, readBinding } from './metric.ts'
import { measureTrend, sparklinePath, trendText } from './trend.ts'

const own = process.env.TZ
// New York lies behind UTC, so midnight UTC is still the evening before there. Code that read a
// day cell in local time would land on the wrong day and fail here.
beforeAll(() => {
  process.env.TZ = 'America/New_York'
})
afterAll(() => {
  process.env.TZ = own
})

/**
 * Months count from 1 here: day(1, 31) is midnight UTC on 31 January.
 */
const day = (month: number, date: number) => Date.UTC(2026, month - 1, date)
const options = [
  { id: 'o1', label: 'Open' },
  { id: 'o2', label: 'Done' },
]
const columns: TableColumn[] = [
  { id: 'who', type: 'text-short', label: 'Who', config: {} },
  { id: 'state', type: 'single-select', label: 'State', config: { options } },
  { id: 'cost', type: 'number', label: 'Cost', config: {} },
  { id: 'due', type: 'date', label: 'Due', config: {} },
  { id: 'paid', type: 'checkbox', label: 'Paid', config: {} },
  { id: 'sent', type: 'date', label: 'Sent', config: { withTime: true } },
]
/**
 * The rows mix forms on purpose: names that differ only in case, a cost typed as text, boxes never
 * touched. The sent time, 15:00 UTC, is 10:00 on the same day in New York.
 */
const rows = [
  { cells: { who: 'Ann', state: 'o1', cost: 40, due: day(3, 1), paid: true, sent: Date.UTC(2026, 2, 1, 15) } },
  { cells: { who: 'ann', state: 'o2', cost: '1,000', due: day(1, 31) } },
  { cells: { who: '', state: 'o1', cost: null, due: null, paid: false } },
  { cells: { who: '', state: null, paid: false } },
]
/**
 * Supplies the table and a count, so that a case names only what it changes.
 */
const measure = (more: Partial<MetricBinding>): MetricBinding => ({ source: { kind: 'table', tableId: 't' }, agg: 'count', ...more })

// The sum is 40 + 1,000 = 1040, the second cost being read from text. An average over names finds
// no number and gives null, not 0. A limit of 'a lot' cannot be compared, so no row matches it.
test.each([
  [{}, 3, 3],
  [{ agg: 'sum', columnId: 'cost' }, 1040, 3],
  [{ agg: 'avg', columnId: 'who' }, null, 3],
  [{ agg: 'countDistinct', columnId: 'who' }, 1, 3],
  [{ agg: 'countTrue', columnId: 'paid' }, 1, 3],
  [{ filters: [{ columnId: 'state', op: 'eq', value: 'open' }] }, 2, 2],
  [{ filters: [{ columnId: 'cost', op: 'gt', value: 'a lot' }] }, 0, 0],
  [{ filters: [{ columnId: 'due', op: 'gte', value: '2026-03-01' }] }, 1, 1],
  [{ filters: [{ columnId: 'due', op: 'eq', value: '2026-01-31' }] }, 1, 1],
  [{ filters: [{ columnId: 'sent', op: 'lte', value: '2026-03-01' }] }, 1, 1],
  [{ filters: [{ columnId: 'sent', op: 'eq', value: '2026-03-01' }] }, 1, 1],
  [{ filters: [{ columnId: 'cost', op: 'eq', value: '1000.00' }] }, 1, 1],
  [
    {
      filters: [
        { columnId: 'paid', op: 'isFalse' },
        { columnId: 'who', op: 'isEmpty' },
      ],
    },
    1,
    1,
  ],
] as [Partial<MetricBinding>, number | null, number][])('%j gives %s', (more, value, matched) => {
  // Only the named fields are compared; the series has its own test.
  expect(computeMetric(rows, measure(more), columns)).toMatchObject({ value, matched, total: 3 })
})

test('a series runs from the oldest month on, by the day that the cell shows', () => {
  const { series } = computeMetric(rows, measure({ groupBy: { columnId: 'due', bucket: 'month' } }), columns)
  expect(series).toEqual([
    { key: '2026-01', value: 1 },
    { key: '2026-03', value: 1 },
  ])
  // The rows come as 10, 9 and must leave as 9, 10. Sorted as plain text, '10' would come first.
  const weeks = [10, 9].map((cost) => ({ cells: { cost } }))
  expect(computeMetric(weeks, measure({ groupBy: { columnId: 'cost' } }), columns).series.map(({ key }) => key)).toEqual(['9', '10'])
  // 1 March 2026 is a Sunday, so its week began on Monday 23 February, in the month before.
  const keys = (['day', 'week', 'quarter', 'year'] as const).map((bucket) => metricBucketKey(day(3, 1), bucket, columns[3]))
  expect(keys).toEqual(['2026-03-01', '2026-02-23', '2026 Q1', '2026'])
  expect(groupLabeller(columns)('due', day(3, 1))).toContain('1')
  // A box that nobody has touched and one that is no longer ticked are one group.
  const unticked = [null, undefined, false].map((value) => [
    groupLabeller(columns)('paid', value),
    metricBucketKey(value, undefined, columns[4]),
  ])
  expect(new Set(unticked.flat())).toEqual(new Set(['No']))
})

// Whole sums of money drop their decimals while 1227.5 gets two, an average always shows one, and
// the minus stands before the currency sign.
test.each([
  [1234.56, {}, '1,234.56'],
  [1234.5, { decimals: 0 }, '1,235'],
  [12.5, { format: 'percent' }, '12.5%'],
  [-40, { format: 'currency' }, '-$40'],
  [1227.5, { format: 'currency', agg: 'avg' }, '$1,227.50'],
  [12_345, { compact: true, suffix: ' kg' }, '12K kg'],
  [2, { agg: 'avg' }, '2.0'],
  [null, { format: 'currency' }, '—'],
] as [number | null, Partial<MetricBinding>, string][])('%s with %j reads "%s"', (value, more, text) => {
  expect(formatMetricValue(value, measure(more))).toBe(text)
})

// The filter 'x' is no object and is dropped. 'decade' is no known bucket, so the grouping stays
// without one and the sentence ends in plain "by Due". 99 decimals are cut to 8.
test('a binding is read from any answer, and says what it measures', () => {
  const binding = readBinding({
    source: { kind: 'table', tableId: 't' },
    agg: 'sum',
    columnId: 'cost',
    filters: [{ columnId: 'paid', op: 'isTrue' }, { columnId: 'who', op: 'contains', value: 'an' }, 'x'],
    groupBy: { columnId: 'due', bucket: 'decade' },
    decimals: 99,
  })
  expect(binding && describeMetricBinding(binding, { title: 'Costs', schema: { columns } })).toBe(
    'Sum of Cost in Costs where Paid is ticked where Who contains an by Due',
  )
  expect(binding?.decimals).toBe(8)
  for (const nothing of [null, {}, { agg: 'sum' }, { source: { tableId: 't' }, agg: 'median' }])
    expect(readBinding(nothing)).toBeUndefined()
})

// From 8 to 10 is 2 / 8 = 25%. From 0 there is nothing to divide by, so the text is a dash while
// the direction stays up. In the sparkline a larger value has a smaller y: 3 sits at the margin of
// 6, and 1 at 100 - 6 = 94.
test('a figure moves from the reading before to the newest one', () => {
  const words = (points: number[]) => {
    const trend = measureTrend(points)
    return trend && [trend.direction, trendText(trend, 0)]
  }
  expect(
    [
      [8, 10],
      [0, 5],
      [4, 4],
      [10, 5],
    ].map(words),
  ).toEqual([
    ['up', '25%'],
    ['up', '—'],
    ['flat', '0%'],
    ['down', '50%'],
  ])
  expect([words([3]), sparklinePath([1, 3], 300, 100, 6), sparklinePath([2, 2], 300, 100, 6)]).toEqual([
    null,
    'M6 94L294 6',
    'M6 50L294 50',
  ])
})
