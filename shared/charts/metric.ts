// A figure measured from a table: which rows count, what is added up, and how the result is written.

import { cellDate, cellDay, dateCellText, readDateCell } from '../cells/cellDates.ts'
import { cellDisplayText, isMoney, valueInWords } from '../cells/cellText.ts'
import { filledRows } from '../cells/filledRows.ts'
import { readNumber } from '../cellValues.ts'
import { hasTime } from '../grids.ts'
import { isObject } from '../records/common.ts'
import type { Cells, ChartSeries, Table, TableColumn } from '../records/table.ts'
import { readTime } from '../sheets/values.ts'
import { numberIn, ownRegion, sumOf } from './chartData.ts'
import { formatTypedFigure } from './trend.ts'

/**
 * The keys are what a stored binding holds, and readBinding refuses any other. The names starting
 * with 'count' matter too: writtenAs gives those results no unit of the column.
 */
export const AGGS = {
  count: 'Rows',
  sum: 'Sum',
  avg: 'Average',
  min: 'Lowest',
  max: 'Highest',
  countDistinct: 'Different values',
  countTrue: 'Ticked',
} as const
export type MetricAgg = keyof typeof AGGS

export const OPERATORS = {
  eq: 'is',
  ne: 'is not',
  contains: 'contains',
  gt: 'is more than',
  gte: 'is at least',
  lt: 'is less than',
  lte: 'is at most',
  isEmpty: 'is empty',
  notEmpty: 'is set',
  isTrue: 'is ticked',
  isFalse: 'is not ticked',
} as const
export type MetricOperator = keyof typeof OPERATORS
/**
 * Goes by the form of the name: 'is' or 'not' followed by a capital, as in isEmpty, takes no
 * value. A new operator without a value has to follow that form.
 */
export const takesValue = (op: string): boolean => !/^(?:is|not)[A-Z]/.test(op)

export const BUCKETS = ['day', 'week', 'month', 'quarter', 'year'] as const
export type MetricBucket = (typeof BUCKETS)[number]
export const FORMATS = ['plain', 'currency', 'percent'] as const

export interface MetricFilter {
  columnId: string
  /**
   * Any text may stand here, not just a key of OPERATORS. holds lets each row pass for an operator
   * it does not know, and describeMetricBinding prints it as it is.
   */
  op: string
  value?: unknown
}
export interface MetricBinding {
  source: { kind: 'table'; tableId: string }
  agg: MetricAgg
  columnId?: string
  /** All of them must hold. */
  filters?: MetricFilter[]
  groupBy?: { columnId: string; bucket?: MetricBucket }
  format?: (typeof FORMATS)[number]
  compact?: boolean
  decimals?: number
  prefix?: string
  suffix?: string
}
export interface MetricResult {
  /**
   * Null when no number was found to work with, which is not the same as a result of 0.
   */
  value: number | null
  series: { key: string; value: number }[]
  /**
   * Rows that pass the filters; total counts the filled rows before filtering.
   */
  matched: number
  total: number
}

/**
 * Empty text counts as missing. An id of '' names nothing, and a prefix of '' leaves the choice to
 * the measured column in writtenAs.
 */
const textIn = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
/**
 * Drops only undefined; false, 0 and null stay.
 */
const without = <T extends object>(fields: T): T =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T
/**
 * Whole numbers are brought into 0 to 8, so 99 becomes 8 and -1 becomes 0. A fraction such as 1.5
 * is ignored altogether.
 */
const MOST_DECIMALS = 8

/** From stored content, or from a model's answer; undefined when it measures nothing. */
export function readBinding(given: unknown): MetricBinding | undefined {
  // hasOwn keeps inherited names such as 'toString' from passing as a way to measure.
  if (!isObject(given) || !isObject(given.source) || !Object.hasOwn(AGGS, String(given.agg))) return undefined
  const tableId = textIn(given.source.tableId)
  if (!tableId) return undefined
  const { filters, groupBy, decimals, compact } = given
  const groupColumn = isObject(groupBy) ? textIn(groupBy.columnId) : undefined
  return without<MetricBinding>({
    source: { kind: 'table', tableId },
    agg: given.agg as MetricAgg,
    columnId: textIn(given.columnId),
    filters: Array.isArray(filters)
      ? filters.filter(isObject).flatMap(({ columnId, op, value }) => {
          // A filter without a column or operator is left out and the others stand. Its value is
          // kept unchecked, since the comparisons take any kind.
          const [id, operator] = [textIn(columnId), textIn(op)]
          return id && operator ? [{ columnId: id, op: operator, value }] : []
        })
      : undefined,
    groupBy: groupColumn
      ? without({ columnId: groupColumn, bucket: BUCKETS.find((bucket) => isObject(groupBy) && bucket === groupBy.bucket) })
      : undefined,
    format: FORMATS.find((format) => format === given.format),
    compact: typeof compact === 'boolean' ? compact : undefined,
    decimals: Number.isInteger(decimals) ? Math.min(MOST_DECIMALS, Math.max(0, Number(decimals))) : undefined,
    prefix: textIn(given.prefix),
    suffix: textIn(given.suffix),
  })
}

type Row = { cells: Cells }
type Columns = readonly TableColumn[]
const isEmpty = (value: unknown) => value == null || value === '' || (Array.isArray(value) && !value.length)
const plainText = (value: unknown) => (value == null ? '' : String(value))
/** As the user reads it: the label of an option, the day of a date. */
const shownText = (value: unknown, column: TableColumn | undefined) =>
  column?.type === 'checkbox' ? valueInWords(column, value) : column ? cellDisplayText(column, value) : plainText(value)
const NO_TIME = { config: {} }
const dateOf = (value: unknown, column: TableColumn | undefined) =>
  cellDate(column ?? NO_TIME, typeof value === 'string' ? readDateCell(column ?? NO_TIME, value) : value)

function comparable(value: unknown, column: TableColumn | undefined): number | null {
  // Null means not comparable. Ticks, lists and missing values end here, and no order comparison
  // holds for them.
  if (typeof value !== 'string') return typeof value === 'number' && Number.isFinite(value) ? value : null
  // Times count in hours, as they are added up.
  const time = readTime(value)
  // Tried in turn: a time, a number as the region writes it, a date. A time is a part of a day, so
  // 0.0625 becomes 1.5 hours. The ?? lets a number 0 stand instead of trying it as a date.
  return time === undefined ? (readNumber(value, ownRegion()) ?? readDateCell(column ?? NO_TIME, value)) : time * 24
}

/** Both as numbers that can be compared. A day without a time means the whole day, also where cells have a time. */
function compared(cell: unknown, wanted: unknown, column: TableColumn | undefined): [number | null, number | null] {
  const [own, other] = [comparable(cell, column), comparable(wanted, column)]
  // A cell of 1 March 15:00 is at most '2026-03-01' only because both sides are cut to their day;
  // otherwise the afternoon would come after the day's start. A wanted value that names a time is
  // compared to the moment.
  const isWholeDay = column?.type === 'date' && typeof wanted === 'string' && !hasTime(wanted)
  return isWholeDay ? [cellDay(column, own), cellDay(column, other)] : [own, other]
}

/** By its words, or as the same number or day in another form. An option may be named by its label or by its id. */
function isSame(cell: unknown, wanted: unknown, column: TableColumn | undefined): boolean {
  // A wanted null or undefined becomes '' and so equals an empty cell.
  const words = plainText(wanted).toLowerCase()
  if ([shownText(cell, column), plainText(cell)].some((text) => text.toLowerCase() === words)) return true
  // Other columns compare by words alone. In a number column '1000.00' also finds a cell of
  // '1,000'.
  if (column?.type !== 'number' && column?.type !== 'date') return false
  const [own, other] = compared(cell, wanted, column)
  // Without the null check, two values that both cannot be read would count as equal.
  return own !== null && own === other
}

function holds({ op, value }: MetricFilter, cell: unknown, column: TableColumn | undefined): boolean {
  switch (op) {
    case 'isEmpty':
      return isEmpty(cell)
    case 'notEmpty':
      return !isEmpty(cell)
    case 'isTrue':
      return cell === true
    case 'isFalse':
      // A box never touched holds null or undefined and counts as not ticked, in step with the
      // group labels.
      return cell === false || cell == null
    case 'eq':
      return isSame(cell, value, column)
    case 'ne':
      // The exact opposite of eq, so empty cells pass when a real value is wanted.
      return !isSame(cell, value, column)
    case 'contains':
      return [shownText(cell, column), plainText(cell)].some((text) => text.toLowerCase().includes(plainText(value).toLowerCase()))
    case 'gt':
    case 'gte':
    case 'lt':
    case 'lte': {
      const [own, other] = compared(cell, value, column)
      // A side that cannot be read fails all four comparisons, so a null cell is not less than 10.
      if (own === null || other === null) return false
      return op === 'gt' ? own > other : op === 'gte' ? own >= other : op === 'lt' ? own < other : own <= other
    }
    default:
      return true
  }
}

const columnOf = (columns: Columns, id: string | undefined) => columns.find((column) => column.id === id)

/**
 * With no filters each row matches. A filter on a column that is not in columns still reads the
 * cell by its id, only without the column's way of showing it.
 */
export const matchesMetricFilters = (row: Row, filters: readonly MetricFilter[] = [], columns: Columns = []): boolean =>
  filters.every((filter) => holds(filter, row.cells[filter.columnId], columnOf(columns, filter.columnId)))

/**
 * Counting needs only the length, so computeMetric passes whole rows for 'count' and cell values
 * otherwise. The counts give 0 for an empty list, while the others give null.
 */
export function aggregateMetricValues(values: readonly unknown[], agg: string, column?: TableColumn): number | null {
  if (agg === 'count') return values.length
  if (agg === 'countTrue') return values.filter((value) => value === true).length
  // Empty cells are left out and case is ignored: 'Ann', 'ann' and '' make one value.
  if (agg === 'countDistinct') return new Set(values.filter((value) => !isEmpty(value)).map((value) => plainText(value).toLowerCase())).size
  const numbers = values.map((value) => numberIn(column, value)).filter((value) => value !== null)
  // Null instead of 0 lets the figure be written as a dash, and drops the group from the series.
  if (!numbers.length) return null
  switch (agg) {
    case 'sum':
      return sumOf(numbers)
    case 'avg':
      return sumOf(numbers) / numbers.length
    // No spread: a table may hold more rows than a call takes arguments.
    case 'min':
      return numbers.reduce((least, value) => Math.min(least, value))
    case 'max':
      return numbers.reduce((most, value) => Math.max(most, value))
    default:
      return null
  }
}

/**
 * Also the key of rows without a value. Ungrouped by date they form a group of their own; with a
 * bucket computeMetric skips them.
 */
const NOTHING = '—'

export function metricBucketKey(value: unknown, bucket?: MetricBucket, column?: TableColumn): string {
  // Without a bucket, or when the cell holds no readable date, the key is the cell's shown text.
  const date = bucket ? dateOf(value, column) : null
  if (!date) return shownText(value, column) || NOTHING
  // Both parts stay text, so the month keeps its leading zero for the key. Quarters round up:
  // month 03 gives 3 / 3 = 1, month 04 gives 2.
  const [year = '', month = ''] = dateCellText({ config: { withTime: true } }, date.getTime()).split('-')
  if (bucket === 'year') return year
  if (bucket === 'quarter') return `${year} Q${Math.ceil(Number(month) / 3)}`
  if (bucket === 'month') return `${year}-${month}`
  // Weeks start on Monday. getDay gives 0 for Sunday, so (0 + 6) % 7 goes back six days, while
  // Monday goes back none.
  const back = bucket === 'week' ? (date.getDay() + 6) % 7 : 0
  // A day below 1 rolls into the month before: 1 March less 6 is day -5, which is 23 February.
  const day = new Date(date.getFullYear(), date.getMonth(), date.getDate() - back)
  return dateCellText({ config: { withTime: true } }, day.getTime()).slice(0, 10)
}

/** Week 10 follows week 9, or the trend would be that of other weeks. */
const { compare } = new Intl.Collator(undefined, { numeric: true })

/** With the table's columns, dates and options are read as they are shown. */
export function computeMetric(all: readonly Row[], binding: MetricBinding, columns: Columns = []): MetricResult {
  const { agg, columnId, filters, groupBy } = binding
  const rows = filledRows(all, columns)
  const matched = filters?.length ? rows.filter((row) => matchesMetricFilters(row, filters, columns)) : rows
  const measured = columnOf(columns, columnId)
  // The total and each group go through the same function, so they follow the same rules. Without
  // a column, measures other than 'count' get undefined for each row.
  const add = (own: readonly Row[]) =>
    aggregateMetricValues(agg === 'count' ? own : own.map(({ cells }) => (columnId ? cells[columnId] : undefined)), agg, measured)
  const groups = new Map<string, Row[]>()
  if (groupBy) {
    const column = columnOf(columns, groupBy.columnId)
    for (const row of matched) {
      // Rows are grouped by what is shown, so different stored values with the same text share one
      // group.
      const key = metricBucketKey(row.cells[groupBy.columnId], groupBy.bucket, column)
      // What has no day is no month before all others.
      if (groupBy.bucket && key === NOTHING) continue
      const group = groups.get(key)
      if (group) group.push(row)
      else groups.set(key, [row])
    }
  }
  // Sorting by key is sorting by time, because bucket keys put the year first. Those who draw the
  // points rely on the newest being last.
  const series = Array.from(groups, ([key, own]) => ({ key, value: add(own) }))
    .filter((point): point is { key: string; value: number } => point.value !== null)
    .sort((a, b) => compare(a.key, b.key))
  return { value: add(matched), series, matched: matched.length, total: rows.length }
}

/** As the measured column writes its own figures, unless the binding says otherwise: what is paid in pounds adds up to pounds. */
export function writtenAs(binding: MetricBinding, columns: Columns = []): MetricBinding {
  // A number of rows or ticks has no unit, so counts never take over the column's prefix or
  // suffix.
  const column = binding.agg.startsWith('count') ? undefined : columnOf(columns, binding.columnId)
  const { prefix, suffix } = column?.type === 'number' ? column.config : {}
  // Must return the very same object: formatChartFigure compares with === to see that the column
  // adds nothing.
  if (!prefix && !suffix) return binding
  const decimals = binding.decimals ?? (isMoney({ prefix, suffix }) ? 2 : undefined)
  // The column's suffix gets a space in front, 'kg' becoming ' kg'; one from the binding is used
  // as given. The '' defaults stop formatMetricValue from adding its own '$' or '%'.
  return { ...binding, prefix: binding.prefix ?? prefix ?? '', suffix: binding.suffix ?? (suffix ? ` ${suffix}` : ''), decimals }
}

type Written = Pick<MetricBinding, 'agg' | 'format' | 'compact' | 'decimals' | 'prefix' | 'suffix'>

export function formatMetricValue(value: number | null, { agg, format, compact, decimals, prefix, suffix }: Written): string {
  if (value === null) return '—'
  // The number is written without its sign so that the minus can go before the prefix, as in -$40.
  const size = Math.abs(value)
  // Money that is no round sum has two decimals.
  const usual = format === 'currency' ? (compact || Number.isInteger(size) ? 0 : 2) : agg === 'avg' || format === 'percent' ? 1 : 0
  const digits = decimals ?? usual
  // Where nobody has chosen, the cents of a sum are not rounded away.
  const most = decimals ?? (digits || 2)
  const number = compact
    ? Number(size.toFixed(digits)).toLocaleString(undefined, { notation: 'compact' })
    : size.toLocaleString(undefined, { minimumFractionDigits: digits, maximumFractionDigits: most })
  // The rounded size decides: -0.001 at two decimals rounds to 0 and gets no minus.
  const sign = value < 0 && Number(size.toFixed(most)) > 0 ? '-' : ''
  return `${sign}${prefix ?? (format === 'currency' ? '$' : '')}${number}${suffix ?? (format === 'percent' ? '%' : '')}`
}

/** The one figure of a chart, as its column writes its own. */
export function formatChartFigure(value: number | null, { agg, columnId }: ChartSeries, columns: Columns): string {
  if (value === null) return '—'
  const binding: MetricBinding = { source: { kind: 'table', tableId: '' }, agg, columnId }
  const written = writtenAs(binding, columns)
  // When the column brings no prefix or suffix, the figure is written with up to two decimals like
  // a typed one.
  return written === binding ? formatTypedFigure(value) : formatMetricValue(value, written)
}

/** The binding as one sentence. */
export function describeMetricBinding(binding: MetricBinding, table?: Pick<Table, 'title' | 'schema'> | null): string {
  const { agg, columnId, filters = [], groupBy } = binding
  // A column that is not found is named by its id, so the sentence can still be built without a
  // table.
  const nameOf = (id: string | undefined) => columnOf(table?.schema.columns ?? [], id)?.label || id
  const words = [agg === 'count' ? AGGS.count : `${AGGS[agg]} of ${nameOf(columnId) ?? 'a column'}`]
  if (table?.title) words.push(`in ${table.title}`)
  for (const { columnId: id, op, value } of filters) {
    const operator = Object.hasOwn(OPERATORS, op) ? OPERATORS[op as MetricOperator] : op
    words.push(`where ${nameOf(id)} ${operator}${takesValue(op) ? ` ${plainText(value)}` : ''}`)
  }
  if (groupBy) words.push(`by ${nameOf(groupBy.columnId)}${groupBy.bucket ? ` (${groupBy.bucket})` : ''}`)
  return words.join(' ')
}
