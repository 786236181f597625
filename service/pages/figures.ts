// Charts and figures of a shared desk, drawn from what came along with it.
import { readableCellValue } from '../../shared/cellValues.ts'
import { cellToLabel, computeChartData, seriesKey, seriesLabel } from '../../shared/charts/chartData.ts'
import { chartToSvg } from '../../shared/design/render/chartSvg.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { AGGREGATIONS, CHART_TYPES, type ChartConfig, type FieldType } from '../../shared/records/table.ts'
import type { ShownTable } from './widgets.ts'

type Fields = Record<string, unknown>
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const objects = (value: unknown, most: number): Fields[] => (Array.isArray(value) ? value.filter(isObject).slice(0, most) : [])
const MOST_SERIES = 8
const MOST_GROUPS = 60
const MOST_FIGURES = 40
const HEIGHT = 260
const WIDTH = 460

const written = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value.toLocaleString('en-GB', { maximumFractionDigits: 2 }) : '—'
const figureHtml = (figure: string, label: string) =>
  `<div class="figure"><strong>${escapeHtml(figure)}</strong>${label && `<span>${escapeHtml(label)}</span>`}</div>`

function readConfig(content: string): ChartConfig {
  const stored = parseJson(content)
  const { type, tableId, xColumnId, series } = isObject(stored) ? stored : {}
  return {
    type: CHART_TYPES.find((one) => one === type) ?? 'bar',
    tableId: text(tableId) || null,
    xColumnId: text(xColumnId) || null,
    series: objects(series, MOST_SERIES).flatMap(({ columnId, agg, label }) =>
      text(columnId)
        ? [{ columnId: text(columnId), agg: AGGREGATIONS.find((one) => one === agg) ?? 'sum', ...(text(label) && { label: text(label) }) }]
        : [],
    ),
  }
}

export function chartHtml(content: string, table: (id: string) => ShownTable | null): string {
  const config = readConfig(content)
  const source = config.tableId && table(config.tableId)
  if (!source) return '<p class="quiet">The table of this chart did not come along.</p>'
  const columns = source.columns.map(({ id, label, type = 'text-short' }) => ({ id, label, type: type as FieldType }))
  const byId = new Map(source.columns.map((column) => [column.id, column]))
  const rows = source.rows.map(({ cells }, at) => ({ id: String(at), cells }))
  const { data, kpi, empty } = computeChartData(config, rows, columns, (id, value) =>
    cellToLabel(readableCellValue(byId.get(id) ?? {}, value)),
  )
  const [first] = config.series
  if (empty || !first) return '<p class="quiet">This chart has nothing to show yet.</p>'
  if (config.type === 'kpi') return figureHtml(written(kpi), seriesLabel(first, columns))
  const shown = data.slice(0, MOST_GROUPS)
  const series = config.series.map((one, at) => ({
    name: seriesLabel(one, columns),
    values: shown.map((point) => Number(point[seriesKey(one, at)] ?? 0)),
  }))
  const categories = shown.map(({ x }) => x)
  const words = categories.map((name, at) => `${name}: ${series.map(({ values }) => written(values[at])).join(', ')}`)
  const drawn = chartToSvg({ type: config.type, data: { categories, series } }, WIDTH, HEIGHT)
  return `<div class="chart" role="img" aria-label="${escapeHtml(words.join('; '))}">${drawn}</div>`
}

/** A stat card or a row of numbers, as they were typed. What is measured from a table is written by whoever shares it. */
export function figuresHtml(content: string): string {
  const stored = parseJson(content)
  if (!isObject(stored)) return ''
  const readings = objects(stored.series ?? stored.cells, MOST_FIGURES)
  const at = typeof stored.activeIndex === 'number' ? stored.activeIndex : 0
  const shown = stored.series ? [readings[at] ?? readings[0]].filter((one) => one !== undefined) : readings
  return `<div class="figures">${shown
    .map(({ label, display, value, unit, caption }) =>
      figureHtml([text(display) || written(value), text(unit)].filter(Boolean).join(' '), text(caption) || text(label)),
    )
    .join('')}</div>`
}
