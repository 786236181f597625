// The check of a chart configuration that somebody else wrote, such as a model.
import { isObject } from '../records/common.ts'
import { AGGREGATIONS, CHART_TYPES, type TableColumn } from '../records/table.ts'

export interface TableShape {
  id: string
  columns: readonly Pick<TableColumn, 'id' | 'label' | 'type'>[]
}
export type ChartVerdict = { ok: true } | { ok: false; reason: string }

export function validateChartConfig(config: unknown, tables: readonly TableShape[]): ChartVerdict {
  const reason = faultOf(config, tables)
  return reason ? { ok: false, reason } : { ok: true }
}

const oneOf = (list: readonly string[], value: unknown) => list.includes(value as string)

function faultOf(config: unknown, tables: readonly TableShape[]): string | null {
  if (!isObject(config) || !oneOf(CHART_TYPES, config.type)) return 'The chart type must be bar, line, area, pie or kpi.'
  const table = tables.find((shape) => shape.id === config.tableId)
  if (!config.tableId) return 'The chart needs a table.'
  if (!table) return 'The chart names a table that is not there.'
  const series = Array.isArray(config.series) ? config.series : []
  if (!series.length) return 'The chart needs at least one series.'
  if (config.type === 'kpi' && series.length !== 1) return 'A kpi chart shows exactly one series.'
  for (const entry of series) {
    const column = isObject(entry) ? table.columns.find((each) => each.id === entry.columnId) : undefined
    if (!isObject(entry) || !column) return 'Every series must name a column of the table.'
    if (!oneOf(AGGREGATIONS, entry.agg)) return 'Every series must be added up by sum, avg, count, min or max.'
    if (entry.agg !== 'count' && column.type !== 'number') {
      return `The column "${column.label}" holds no numbers, so it can only be counted.`
    }
  }
  if (config.xColumnId != null && !table.columns.some((column) => column.id === config.xColumnId)) {
    return 'The chart is grouped by a column that the table does not have.'
  }
  return config.type === 'pie' && config.xColumnId == null ? 'A pie chart needs a column to group by.' : null
}
