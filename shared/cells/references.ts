// Cells that refer to records, documents and files hold their ids. Whoever only reads a table is told their names.
import type { Cells, TableColumn } from '../records/table.ts'

const REFERENCES: ReadonlySet<string> = new Set(['relation', 'doc-ref', 'attachment'])
export const isReference = ({ type }: Pick<TableColumn, 'type'>): boolean => REFERENCES.has(type)

/** For the rows of one table: each thing is looked up once. What is gone has no name. */
export function namingCells(
  columns: readonly TableColumn[],
  nameOf: (column: TableColumn, id: string) => string | undefined,
): (cells: Cells) => Cells {
  const referring = columns.filter(isReference)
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
