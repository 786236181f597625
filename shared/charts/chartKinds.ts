// The kinds of charts, how they add up and which colours their series take.
import type { Aggregation, ChartConfig, ChartType } from '../records/table.ts'

export const CHART_TYPE_CHOICES: readonly { type: ChartType; label: string; icon: string }[] = [
  { type: 'bar', label: 'Bar', icon: 'bar_chart' },
  { type: 'line', label: 'Line', icon: 'show_chart' },
  { type: 'area', label: 'Area', icon: 'area_chart' },
  { type: 'pie', label: 'Pie', icon: 'pie_chart' },
  { type: 'kpi', label: 'KPI', icon: 'pin' },
]

export const AGGREGATION_CHOICES: readonly { agg: Aggregation; label: string }[] = [
  { agg: 'sum', label: 'Sum' },
  { agg: 'avg', label: 'Average' },
  { agg: 'count', label: 'Count' },
  { agg: 'min', label: 'Min' },
  { agg: 'max', label: 'Max' },
]

export const aggregationLabel = (agg: string): string => AGGREGATION_CHOICES.find((choice) => choice.agg === agg)?.label ?? agg

/** What is drawn in a chart is content, so these colours stay the same in every theme. */
export const SERIES_COLOURS = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444'] as const

export function seriesColour(color: string | undefined, index: number): string {
  return color || (SERIES_COLOURS[index % SERIES_COLOURS.length] as string)
}

export const newChartConfig = (): ChartConfig => ({ tableId: null, type: 'bar', xColumnId: null, series: [] })
