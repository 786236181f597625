// Which columns a view reads: those the user has chosen for it, else the first that fit.

import { cellDate, readDateCell } from '../../../../../shared/cells/cellDates.ts'
import { cellDisplayText } from '../../../../../shared/cells/cellText.ts'
import { defaultFieldConfig } from '../../../../../shared/fieldTypes.ts'
import type { FieldType, TableColumn, TableRow, TableSchema } from '../../../../../shared/records/table.ts'

export const columnsOfType = ({ columns }: TableSchema, type: FieldType): TableColumn[] => columns.filter((column) => column.type === type)
export const chosenColumn = (columns: readonly TableColumn[], id: string | undefined, place = 0): TableColumn | undefined =>
  columns.find((column) => column.id === id) ?? columns[place]

/** What a row is called by. */
export const titleColumn = ({ columns }: TableSchema): TableColumn | undefined =>
  columns.find(({ type }) => type === 'text-short') ??
  columns.find(({ type }) => type === 'text-long' || type === 'text-rich') ??
  columns[0]

export const titleOf = (column: TableColumn | undefined, row: TableRow): string =>
  (column && cellDisplayText(column, row.cells[column.id]).trim()) || '(untitled)'

/** The day or moment that a cell shows. Cells of a column that was text once may still hold a written date. */
export const dateOf = (column: TableColumn, value: unknown): Date | null =>
  cellDate(column, typeof value === 'string' ? readDateCell(column, value) : value)

export const dateColumn = (label: string) => ({ type: 'date' as const, label, config: defaultFieldConfig('date') })
