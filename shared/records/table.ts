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
  placeholder?: string
  /** The one type of office files that may be chosen. */
  docType?: string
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
  /** The desk it was made on; in lists the one on which it stands. */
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

/** Changes of one table that belong together: all of them are written, or none. */
export interface TableChange {
  title?: string
  schema?: TableSchema
  /** The named cells change; the others of each row stay as they are. `began`: what stood in them for whoever wrote, if known. */
  cells?: { id: string; cells: Cells; began?: Cells }[]
  create?: { id: string; cells: Cells }[]
  remove?: string[]
  restore?: string[]
  /** Every row of the table, in its new order. */
  order?: string[]
}
/** What became of a table's rows since a time, enough to bring an older list up to date. */
export interface RowsSince {
  changed: TableRow[]
  /** Rows that went to the trash. */
  gone: string[]
  /** `markOfRows` over all rows that are there now. */
  mark: number
}
export const ROW_MARK = 1_000_003
/** Tells whether two lists hold the same rows in the same state. */
export const markOfRows = (rows: Iterable<Pick<TableRow, 'updatedAt'>>): number => {
  let mark = 0
  for (const { updatedAt } of rows) mark += 1 + (updatedAt % ROW_MARK)
  return mark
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
