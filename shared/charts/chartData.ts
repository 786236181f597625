// The numbers a chart widget draws from the rows of a table.

import { cellDay } from '../cells/cellDates.ts'
import { filledRows } from '../cells/filledRows.ts'
import { optionLabels, readLeadingNumber } from '../cellValues.ts'
import type { Aggregation, ChartConfig, ChartSeries, TableColumn, TableRow } from '../records/table.ts'
import { type Region, regionOf } from '../sheets/region.ts'
import { readSureDay } from '../sheets/values.ts'
import { aggregationLabel } from './chartKinds.ts'

type Row = Pick<TableRow, 'id' | 'cells'>
type Column = Pick<TableColumn, 'id' | 'label' | 'type' | 'config'>
/** `x` is the group's label; each series has its value under its key. */
export type ChartPoint = { x: string } & Record<string, string | number | null>
export interface ChartData {
  data: ChartPoint[]
  kpi: number | null
  empty: boolean
}

/** "about 12" is 12, and "No. 7" is 7. */
const FIRST_NUMBER = /(?:(?<!\S)-\s*)?\d+(?:\.\d+)?/
const numberWithin = (text: string) =>
  readSureDay(text) === undefined ? Number(FIRST_NUMBER.exec(text)?.[0].replace(/\s/g, '') ?? Number.NaN) : null

let known: Region | undefined
/** Of whoever writes the texts of a table; asked for each of its cells. */
export const ownRegion = (): Region => (known ??= regionOf())

export function cellToNumber(value: unknown): number | null {
  if (typeof value === 'boolean') return Number(value)
  const number = typeof value === 'string' ? (readLeadingNumber(value, ownRegion()) ?? numberWithin(value)) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** The same by what the column shows: a choice called "5" is 5, and days cannot be added up. */
export function numberIn(column: Pick<TableColumn, 'type' | 'config'> | undefined, value: unknown): number | null {
  if (column?.type === 'date') return null
  if (column?.type !== 'single-select') return cellToNumber(value)
  const [label] = optionLabels(column.config.options, value ?? [])
  return cellToNumber(label)
}

/** What the rows without a value are called together. */
export const NO_VALUE = '(empty)'
export function cellToLabel(value: unknown): string {
  const text = Array.isArray(value) ? value.join(', ') : value == null ? '' : String(value)
  return text || NO_VALUE
}

/** Cents are no fractions that a computer adds up exactly: 0.1 and 0.2 are not 0.30000000000000004. */
export const sumOf = (values: readonly number[]): number => Number(values.reduce((total, value) => total + value, 0).toPrecision(14))

/** "count" counts the rows, also those whose cell is empty. */
export function aggregate(values: readonly number[], agg: Aggregation | string, rowCount: number): number | null {
  if (agg === 'count') return rowCount
  if (!values.length) return agg === 'avg' ? null : 0
  switch (agg) {
    case 'sum':
      return sumOf(values)
    case 'avg':
      return sumOf(values) / values.length
    // No spread: a table may hold more rows than a call takes arguments.
    case 'min':
      return values.reduce((least, value) => Math.min(least, value))
    case 'max':
      return values.reduce((most, value) => Math.max(most, value))
    default:
      return 0
  }
}

export function seriesKey(series: Pick<ChartSeries, 'columnId'>, index: number): string {
  return `s${index}_${series.columnId}`
}

export function seriesLabel(series: ChartSeries, columns: readonly Column[]): string {
  if (series.label) return series.label
  const label = columns.find((column) => column.id === series.columnId)?.label ?? 'Value'
  return `${label} (${aggregationLabel(series.agg)})`
}

function numbersOf(rows: readonly Row[], columnId: string, columns: readonly Column[]): number[] {
  const column = columns.find(({ id }) => id === columnId)
  return rows.map((row) => numberIn(column, row.cells[columnId])).filter((value) => value !== null)
}

export function computeChartData(
  config: ChartConfig,
  all: readonly Row[],
  columns: readonly Column[],
  labelFor?: (columnId: string, value: unknown) => string,
): ChartData {
  const [first] = config.series
  if (!config.tableId || !first) return { data: [], kpi: null, empty: true }
  const rows = filledRows(all, columns)
  const empty = rows.length === 0
  if (config.type === 'kpi') return { data: [], kpi: aggregate(numbersOf(rows, first.columnId, columns), first.agg, rows.length), empty }
  const grouping = columns.find((column) => column.id === config.xColumnId)
  const x = grouping?.id
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const label = x === undefined ? 'All' : (labelFor?.(x, row.cells[x]) ?? cellToLabel(row.cells[x]))
    const group = groups.get(label)
    if (group) group.push(row)
    else groups.set(label, [row])
  }
  const grouped = [...groups]
  if (grouping?.type === 'date') {
    // Time does not run back and forth, however the rows lie. Those without a day come last.
    const days = new Map(grouped.map(([label, [row]]) => [label, cellDay(grouping, row?.cells[grouping.id]) ?? Number.MAX_VALUE]))
    grouped.sort(([one], [other]) => (days.get(one) ?? 0) - (days.get(other) ?? 0))
  }
  const data = grouped.map(([label, group]) => {
    const values = config.series.map((series, index) => [
      seriesKey(series, index),
      aggregate(numbersOf(group, series.columnId, columns), series.agg, group.length),
    ])
    return { ...Object.fromEntries(values), x: label } as ChartPoint
  })
  return { data, kpi: null, empty }
}
