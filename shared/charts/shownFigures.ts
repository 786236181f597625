// What a chart, a stat card or a row of numbers shows, worked out: for whoever sees the widget without the table behind it.
import { isObject } from '../records/common.ts'
import type { TableColumn, TableRow } from '../records/table.ts'
import { computeChartData, seriesKey, seriesLabel } from './chartData.ts'
import { readChart, readMetrics, readStatCard } from './figureContent.ts'
import { groupLabeller } from './groupLabels.ts'
import { computeMetric, formatChartFigure, formatMetricValue, type MetricBinding, writtenAs } from './metric.ts'
import { SERIES_CHARTS, type SeriesChartType, type SeriesData } from './series.ts'
import { formatTypedFigure } from './trend.ts'

export interface ShownFigure {
  label: string
  text: string
  /** Earlier readings, the oldest first. */
  points: number[]
}
/**
 * Tell the two apart by their key; there is no separate kind field.
 */
export type ShownFigures = { chart: { type: SeriesChartType; data: SeriesData } } | { figures: ShownFigure[] }

export interface FigureTable {
  columns: readonly TableColumn[]
  rows: readonly Pick<TableRow, 'id' | 'cells'>[]
}
/**
 * Null when the table cannot be had; the callers then show a dash or nothing at all.
 */
type FindTable = (id: string) => FigureTable | null

export const FIGURE_KINDS: ReadonlySet<string> = new Set(['chart', 'stat-card', 'metrics'])
/** More would be a smear, and long to send. */
const MOST_GROUPS = 200
const MOST_FIGURES = 40
/**
 * Cut from the end wherever points are worked out here, so the newest readings stay.
 */
const MOST_POINTS = 60

/** The tables that the widget measures. */
export function tablesOfFigures(kind: string, content: string): string[] {
  const bindings = kind === 'metrics' ? readMetrics(content).cells.map(({ binding }) => binding) : [readStatCard(content).binding]
  const ids = kind === 'chart' ? [readChart(content).tableId] : bindings.map((binding) => binding?.source.tableId)
  // Leaves out missing ids, and names a table once however many cells measure it.
  return [...new Set(ids.filter((id) => typeof id === 'string'))]
}

/**
 * Null without a found table, without a series, or when the computed data is empty.
 */
function chartOf(content: string, find: FindTable): ShownFigures | null {
  const config = readChart(content)
  const table = config.tableId ? find(config.tableId) : null
  const [first] = config.series
  if (!table || !first) return null
  const { data, kpi, empty } = computeChartData(config, table.rows, table.columns, groupLabeller(table.columns))
  if (empty) return null
  // A single figure comes from the first series only. Past this return the type is one that is
  // drawn with categories and series.
  if (config.type === 'kpi')
    return { figures: [{ label: seriesLabel(first, table.columns), text: formatChartFigure(kpi, first, table.columns), points: [] }] }
  const groups = data.slice(0, MOST_GROUPS)
  // The index has to be that of config.series, since seriesKey builds the key from it; filtering
  // the list first would read other values. A group without a value counts as 0.
  const series = config.series.map((one, at) => ({
    name: seriesLabel(one, table.columns),
    values: groups.map((group) => Number(group[seriesKey(one, at)] ?? 0)),
  }))
  return { chart: { type: config.type, data: { categories: groups.map(({ x }) => x), series } } }
}

/**
 * A table that is not found still gives a figure: its label with a dash and no points, so the
 * other numbers of a row keep their places.
 */
function measured(binding: MetricBinding, label: string, find: FindTable): ShownFigure {
  const table = find(binding.source.tableId)
  const result = table && computeMetric(table.rows, binding, table.columns)
  const text = formatMetricValue(result?.value ?? null, writtenAs(binding, table?.columns))
  return { label, text, points: (result?.series ?? []).map(({ value }) => value).slice(-MOST_POINTS) }
}
interface Typed {
  label: string
  value?: number
  display?: string
  unit?: string
  points?: number[]
}
/**
 * A typed display wins over the value, and an empty one falls back to it. A value of 12 with the
 * unit 'kg' reads '12 kg'; without a unit no space is left over.
 */
const typed = ({ label, value, display, unit, points = [] }: Typed): ShownFigure => ({
  label,
  text: [display || (value === undefined ? '—' : formatTypedFigure(value)), unit].filter(Boolean).join(' '),
  points: points.slice(-MOST_POINTS),
})

/** Null when there is nothing to show. */
export function figuresOf(kind: string, content: string, find: FindTable): ShownFigures | null {
  if (kind === 'chart') return chartOf(content, find)
  if (kind === 'metrics') {
    const cells = readMetrics(content).cells.slice(0, MOST_FIGURES)
    // Each cell is measured when it has a binding and taken as typed when it has none, so one row
    // can mix both.
    return cells.length ? { figures: cells.map((cell) => (cell.binding ? measured(cell.binding, cell.label, find) : typed(cell))) } : null
  }
  const { binding, series, activeIndex = 0, title = '' } = readStatCard(content)
  // A bound card whose table is not found shows nothing, rather than falling back to its stored
  // readings.
  if (binding) return find(binding.source.tableId) ? { figures: [measured(binding, title, find)] } : null
  // An activeIndex past the end, or one that is no whole number, finds nothing and gives the first
  // reading.
  const reading = series[activeIndex] ?? series[0]
  return reading ? { figures: [typed({ ...reading, label: reading.caption || reading.label })] } : null
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.slice(0, 200) : '')
/**
 * What is no number becomes 0 instead of being dropped, so that each value stays under its
 * category: [1, null, 3] becomes [1, 0, 3].
 */
const numbersOf = (value: unknown, most: number) =>
  (Array.isArray(value) ? value.slice(0, most) : []).map((one) => (typeof one === 'number' && Number.isFinite(one) ? one : 0))
/**
 * Cuts before it filters, so no more than the given number of entries is looked at, however long
 * the list.
 */
const objectsOf = (value: unknown, most: number) => (Array.isArray(value) ? value.slice(0, most).filter(isObject) : [])

/** As somebody sent it. */
export function readShownFigures(value: unknown): ShownFigures | null {
  if (!isObject(value)) return null
  const { chart, figures } = value
  // When both a chart and figures are sent, the chart wins. Each part is rebuilt field by field,
  // so unknown fields do not get through.
  if (isObject(chart) && isObject(chart.data)) {
    const { categories, series } = chart.data
    return {
      chart: {
        type: SERIES_CHARTS.find((type) => type === chart.type) ?? 'bar',
        data: {
          categories: (Array.isArray(categories) ? categories.slice(0, MOST_GROUPS) : []).map(textOf),
          series: objectsOf(series, MOST_FIGURES).map(({ name, values }) => ({
            name: textOf(name),
            values: numbersOf(values, MOST_GROUPS),
          })),
        },
      },
    }
  }
  // No usable figures gives null, the same answer as for content with nothing to show.
  const shown = objectsOf(figures, MOST_FIGURES)
  return shown.length
    ? {
        figures: shown.map(({ label, text, points }) => ({
          label: textOf(label),
          text: textOf(text),
          points: numbersOf(points, MOST_POINTS),
        })),
      }
    : null
}
