// What charts and figures keep in their widgets. Each has one reader, which fills in what is missing and drops what it cannot use.

import { isObject, parseJson } from '../records/common.ts'
import { AGGREGATIONS, CHART_TYPES, type ChartConfig } from '../records/table.ts'
import { newChartConfig } from './chartKinds.ts'
import { type MetricBinding, readBinding } from './metric.ts'

const textIn = (value: unknown) => (typeof value === 'string' ? value : undefined)
/**
 * NaN and Infinity count as missing, so whoever adds up or draws a reading gets a finite number or
 * undefined.
 */
const numberIn = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)
/**
 * Entries that are no finite number are dropped and the rest move up: [1, 'x', 3] becomes [1, 3].
 * What is no list gives undefined, not an empty list.
 */
const numbersIn = (value: unknown) => (Array.isArray(value) ? value.filter((one): one is number => numberIn(one) !== undefined) : undefined)
/**
 * The filter runs before the cut, so the limit counts objects only.
 */
const objectsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isObject).slice(0, 200) : [])
const fieldsOf = (content: string): Record<string, unknown> => {
  const value = parseJson(content)
  return isObject(value) ? value : {}
}

export interface ChartContent extends ChartConfig {
  title?: string
}
/**
 * The order of the spreads matters: defaults first, then what was stored, then the checked fields,
 * which must come last to win over stored values of the wrong kind. An empty id becomes null,
 * which chartOf takes as no table.
 */
export function readChart(content: string): ChartContent {
  const stored = fieldsOf(content)
  return {
    ...newChartConfig(),
    ...stored,
    title: textIn(stored.title),
    type: CHART_TYPES.find((type) => type === stored.type) ?? 'bar',
    tableId: textIn(stored.tableId) || null,
    xColumnId: textIn(stored.xColumnId) || null,
    series: objectsIn(stored.series).flatMap((series) => {
      // A series without a column is left out, and an unknown agg falls back to 'sum'.
      const columnId = textIn(series.columnId)
      const agg = AGGREGATIONS.find((one) => one === series.agg) ?? 'sum'
      return columnId ? [{ ...series, columnId, agg, label: textIn(series.label), color: textIn(series.color) }] : []
    }),
  }
}

interface Figure {
  label: string
  value?: number
  /** Shown instead of the value. */
  display?: string
  /** Earlier readings, the oldest first. */
  points?: number[]
}
/**
 * Fields not named here pass through as stored, so a caller that adds some, as readStatCard does
 * with unit and caption, has to check them after this spread.
 */
const readFigure = (stored: Record<string, unknown>): Figure => ({
  ...stored,
  label: textIn(stored.label) ?? '',
  value: numberIn(stored.value),
  display: textIn(stored.display),
  points: numbersIn(stored.points),
})

export interface MetricCell extends Figure {
  binding?: MetricBinding
}
export interface MetricsContent {
  title?: string
  cells: MetricCell[]
  /** The cell whose source is being set. */
  editingCell: number | null
  bars?: number[]
  barsLabel?: string
  source?: string
}
/**
 * The ?? keeps a stored editingCell of 0; with || it would turn into null.
 */
export function readMetrics(content: string): MetricsContent {
  const stored = fieldsOf(content)
  return {
    ...stored,
    title: textIn(stored.title),
    cells: objectsIn(stored.cells).map((cell) => ({ ...readFigure(cell), binding: readBinding(cell.binding) })),
    editingCell: numberIn(stored.editingCell) ?? null,
    bars: numbersIn(stored.bars),
    barsLabel: textIn(stored.barsLabel),
    source: textIn(stored.source),
  }
}

export interface StatReading extends Figure {
  unit?: string
  caption?: string
}
export interface StatCardContent {
  title?: string
  binding?: MetricBinding
  series: StatReading[]
  activeIndex?: number
}
/**
 * activeIndex is only known to be a finite number here, not to lie within series. figuresOf falls
 * back to the first reading when it points at none.
 */
export function readStatCard(content: string): StatCardContent {
  const stored = fieldsOf(content)
  return {
    ...stored,
    title: textIn(stored.title),
    binding: readBinding(stored.binding),
    series: objectsIn(stored.series).map((reading) => ({
      ...readFigure(reading),
      unit: textIn(reading.unit),
      caption: textIn(reading.caption),
    })),
    activeIndex: numberIn(stored.activeIndex),
  }
}
