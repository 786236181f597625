// User tables with typed columns, and the charts drawn from them.

export const FIELD_TYPES = [
  'text-short',
  'text-long',
  'text-rich',
  'number',
  'checkbox',
  'single-select',
  'multi-select',
  'date',
  'attachment',
  'button',
  'relation',
  'doc-ref',
] as const
export type FieldType = (typeof FIELD_TYPES)[number]

export interface SelectOption {
  id: string
  label: string
  color?: string
}
/** What a column's type needs; every key is optional because stored configurations may be older or partial. */
export interface ColumnConfig {
  options?: SelectOption[]
  withTime?: boolean
  tableId?: string | null
  displayColumnId?: string | null
  multi?: boolean
  prefix?: string
  suffix?: string
  action?: string
  payload?: string
  label?: string
}
export interface TableColumn {
  id: string
  type: FieldType
  label: string
  config: ColumnConfig
}
export interface TableSchema {
  columns: TableColumn[]
}

export interface Table {
  id: string
  /** The desk it was made on. */
  taskId: string | null
  title: string
  schema: TableSchema
  createdAt: number
  updatedAt: number
}
export interface TableDraft {
  id?: string
  taskId?: string | null
  title?: string
  schema?: TableSchema
}

/** Values by column id. */
export type Cells = Record<string, unknown>
export interface TableRow {
  id: string
  tableId: string
  cells: Cells
  sortOrder: number
  createdAt: number
  updatedAt: number
}
export interface TableRowDraft {
  id?: string
  tableId: string
  cells?: Cells
}

export const CHART_TYPES = ['bar', 'line', 'area', 'pie', 'kpi'] as const
export type ChartType = (typeof CHART_TYPES)[number]
export const AGGREGATIONS = ['sum', 'avg', 'count', 'min', 'max'] as const
export type Aggregation = (typeof AGGREGATIONS)[number]
export interface ChartSeries {
  columnId: string
  agg: Aggregation
  label?: string
  color?: string
}
export interface ChartConfig {
  tableId: string | null
  type: ChartType
  xColumnId: string | null
  series: ChartSeries[]
}
