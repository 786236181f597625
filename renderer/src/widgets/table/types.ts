// What the table widget, its views and its tools tell each other.
import type { Cells, SelectOption, TableColumn, TableRow, TableSchema } from '../../../../shared/records/table.ts'

export const TABLE_VIEWS = ['grid', 'list', 'card', 'kanban', 'calendar', 'gantt'] as const
export type TableView = (typeof TABLE_VIEWS)[number]

export interface FilterRule {
  id: string
  columnId: string
  operator: string
  /** A text, a number, ids of options, or a day in milliseconds. */
  value?: unknown
}
export interface TableFilter {
  conjunction: 'and' | 'or'
  rules: FilterRule[]
}
export interface TableGroup {
  columnId: string
  /** Keys of the groups that are shown closed. */
  collapsed: string[]
  direction: 'asc' | 'desc'
}
/** How one widget shows its table. What is absent was not chosen. */
export interface TableViewConfig {
  view?: TableView
  filter?: TableFilter
  group?: TableGroup
  kanbanColumnId?: string
  calendarColumnId?: string
  ganttStartColumnId?: string
  ganttEndColumnId?: string
  /** Pixels by column id. */
  widths?: Record<string, number>
}

export interface TableViewProps {
  schema: TableSchema
  /** Filtered, in their order; where they are grouped, one group after the other. */
  rows: readonly TableRow[]
  groups: ArrangedRows['groups']
  config: TableViewConfig
  /** Null clears a cell. `added`: an option that the value names and the column does not have yet. */
  commitCell: (rowId: string, columnId: string, value: unknown, added?: SelectOption) => void
  addRow: (cells?: Cells) => Promise<TableRow | undefined>
  /** For a view that needs columns of some type. */
  addColumns: (columns: readonly Pick<TableColumn, 'type' | 'label' | 'config'>[]) => unknown
  deleteRow: (rowId: string) => void
  /** The newest value, also one committed a moment ago. */
  readCell: (rowId: string, columnId: string) => unknown
  /** Takes the whole new record. */
  setViewConfig: (config: TableViewConfig) => void
}

export interface TableToolbarProps {
  columns: readonly TableColumn[]
  config: TableViewConfig
  setViewConfig: (config: TableViewConfig) => void
  shownCount: number
  totalCount: number
}

export interface RowGroup {
  key: string
  label: string
  colour?: string
  rows: readonly TableRow[]
}
export interface ArrangedRows {
  /** Those that the filter leaves. */
  rows: readonly TableRow[]
  /** The same rows in their groups; null when they are not grouped. */
  groups: readonly RowGroup[] | null
}
