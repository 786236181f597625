// The names of what the cells of a table refer to.
import { recordText } from '../../shared/cells/recordText.ts'
import { namingCells } from '../../shared/cells/references.ts'
import { readableCellValue } from '../../shared/cellValues.ts'
import type { Cells, TableColumn, TableRow } from '../../shared/records/table.ts'
import { getDocumentMeta } from './documents.ts'
import { getFile } from './files.ts'
import { getRow, getTable, listRows } from './tables.ts'

function nameOf({ type, config }: TableColumn, id: string): string | undefined {
  if (type === 'doc-ref') return getDocumentMeta(id)?.title || undefined
  if (type === 'attachment') return getFile(id)?.originalName
  const table = config.tableId ? getTable(config.tableId) : null
  const row = table && getRow(table.id, id)
  return row ? recordText(table, row, config.displayColumnId) : undefined
}

/** Says of each id whether its name may be told. */
export type MayName = (id: string) => boolean
export const withNames = (columns: readonly TableColumn[], mayName: MayName = () => true): ((cells: Cells) => Cells) =>
  namingCells(columns, (column, id) => (mayName(id) ? nameOf(column, id) : undefined))

/** Rows for whoever has nothing of what they refer to: names stand in place of ids. */
export function listNamedRows(tableId: string, most?: number, mayName?: MayName): TableRow[] {
  const named = withNames(getTable(tableId)?.schema.columns ?? [], mayName)
  return listRows(tableId, most).map((row) => ({ ...row, cells: named(row.cells) }))
}

/** The table as it is read: the names of its columns, then its rows. For all that leaves it as a text. */
export function tableInWords(id: string, mayName?: MayName): string[][] | null {
  const columns = getTable(id)?.schema.columns
  const inWords = ({ cells }: TableRow) =>
    columns?.map((column) => [readableCellValue(column, cells[column.id]) ?? ''].flat().join(', ')) ?? []
  return columns ? [columns.map(({ label }) => label), ...listNamedRows(id, undefined, mayName).map(inWords)] : null
}
