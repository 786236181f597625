// Changes of a table's columns, each as one step to undo.

import { cellDate, dateCellText, valueOfDay } from '../../../../shared/cells/cellDates.ts'
import { convertCellValue } from '../../../../shared/cellValues.ts'
import { defaultFieldConfig } from '../../../../shared/fieldTypes.ts'
import type { Cells, ColumnConfig, FieldType, Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import type { TableEdit } from '../../lib/stores/tables.ts'
import { labelOfType } from '../fields/fieldContent.ts'
import { newPartId } from '../fields/options.tsx'

type Known = Pick<Table, 'schema'>
const replaced = ({ schema }: Known, id: string, change: (column: TableColumn) => TableColumn): TableEdit => ({
  schema: { columns: schema.columns.map((column) => (column.id === id ? change(column) : column)) },
})

export function newColumn({ schema }: Known, type: FieldType): TableColumn {
  const names = new Set(schema.columns.map(({ label }) => label))
  const name = labelOfType(type)
  let label = name
  for (let count = 2; names.has(label); count++) label = `${name} ${count}`
  return { id: newPartId('c'), type, label, config: defaultFieldConfig(type) }
}

export const addColumn = ({ schema }: Known, column: TableColumn, at = schema.columns.length): TableEdit => ({
  schema: { columns: schema.columns.toSpliced(at, 0, column) },
})
export const renameColumn = (table: Known, id: string, label: string): TableEdit => replaced(table, id, (column) => ({ ...column, label }))
/** The cells stay behind, so that undoing it brings them back. */
export const removeColumn = ({ schema }: Known, id: string): TableEdit => ({
  schema: { columns: schema.columns.filter((column) => column.id !== id) },
})

const changedCells = (rows: readonly TableRow[], id: string, convert: (value: unknown) => unknown) =>
  rows.flatMap((row): { id: string; cells: Cells }[] => {
    const value = row.cells[id]
    if (value === undefined) return []
    const next = convert(value)
    return JSON.stringify(next) === JSON.stringify(value) ? [] : [{ id: row.id, cells: { [id]: next } }]
  })

export function setColumnConfig(table: Known, rows: readonly TableRow[], id: string, config: ColumnConfig): TableEdit {
  const before = table.schema.columns.find((column) => column.id === id)
  const edit = replaced(table, id, (column) => ({ ...column, config }))
  if (before?.type !== 'date' || !before.config.withTime === !config.withTime) return edit
  // A day is held in another way with a time than without: it must not become the day before.
  const convert = (value: unknown) => {
    const date = cellDate(before, value)
    return date && valueOfDay({ config }, date)
  }
  return { ...edit, cells: changedCells(rows, id, convert) }
}

/** Null when there is nothing to change. */
export function retypeColumn(table: Known, rows: readonly TableRow[], id: string, type: FieldType): TableEdit | null {
  const before = table.schema.columns.find((column) => column.id === id)
  if (!before || before.type === type) return null
  const region = regionOf()
  // A text keeps the day and the time that the cell has shown.
  const isWritten = before.type === 'date' && (type === 'text-short' || type === 'text-long')
  const convert = (value: unknown) => (isWritten ? dateCellText(before, value) : convertCellValue(before.type, type, value, region))
  return {
    ...replaced(table, id, (column) => ({ ...column, type, config: defaultFieldConfig(type) })),
    cells: changedCells(rows, id, convert),
  }
}
