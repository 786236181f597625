// Cells that refer to records, documents and files hold their ids. Whoever only reads a table is told their names.
import { recordText } from '../../shared/cells/recordText.ts'
import type { Cells, TableColumn } from '../../shared/records/table.ts'
import { getDocumentMeta } from './documents.ts'
import { getFile } from './files.ts'
import { getRow, getTable } from './tables.ts'

function nameOf({ type, config }: TableColumn, id: string): string | undefined {
  if (type === 'doc-ref') return getDocumentMeta(id)?.title || undefined
  if (type === 'attachment') return getFile(id)?.originalName
  const table = config.tableId ? getTable(config.tableId) : null
  const row = table && getRow(table.id, id)
  return row ? recordText(table, row, config.displayColumnId) : undefined
}

const REFERENCES: ReadonlySet<string> = new Set(['relation', 'doc-ref', 'attachment'])

/** For the rows of one table: each thing is looked up once. What is gone has no name. */
export function withNames(columns: readonly TableColumn[]): (cells: Cells) => Cells {
  const referring = columns.filter(({ type }) => REFERENCES.has(type))
  if (!referring.length) return (cells) => cells
  const known = new Map<string, string | undefined>()
  return (cells) => {
    const told = { ...cells }
    for (const column of referring) {
      const ids = cells[column.id]
      if (!Array.isArray(ids)) continue
      told[column.id] = ids.map(String).flatMap((id) => {
        const key = `${column.id} ${id}`
        if (!known.has(key)) known.set(key, nameOf(column, id))
        return known.get(key) ?? []
      })
    }
    return told
  }
}
