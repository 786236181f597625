// What the chips of a cell say, for whoever takes the cell along as a text, and the way back.
import { filledRows } from '../../../../shared/cells/filledRows.ts'
import { recordText } from '../../../../shared/cells/recordText.ts'
import { namesIn, partsOfNames } from '../../../../shared/cellValues.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useFileRecords } from './fileRecords.ts'

export function shownName({ type, config }: TableColumn, id: string): string | undefined {
  if (type === 'doc-ref') return useDocumentsStore.getState().list.find((one) => one.id === id)?.title
  if (type === 'attachment') return useFileRecords.getState().files[id]?.originalName
  const { tables, rows } = useTableStore.getState()
  const table = config.tableId ? tables[config.tableId] : undefined
  const row = table && rows[table.id]?.find((one) => one.id === id)
  return row && recordText(table, row, config.displayColumnId)
}

const asKey = (name: string) => name.trim().toLowerCase()

/** For texts that name linked records as copied cells do. Null where a name is unknown, or two records have it. */
export async function readRecordNames(columns: readonly TableColumn[]): Promise<(column: TableColumn, text: string) => string[] | null> {
  const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
  const known = new Map<string, ReadonlyMap<string, string | null>>()
  const longest = new Map<string, number>()
  for (const { id, type, config } of columns) {
    const table = type === 'relation' && config.tableId ? await ensureTableLoaded(config.tableId) : null
    if (!table) continue
    const ids = new Map<string, string | null>()
    for (const row of filledRows(await ensureRowsLoaded(table.id), table.schema.columns)) {
      const name = asKey(recordText(table, row, config.displayColumnId))
      ids.set(name, ids.has(name) ? null : row.id)
    }
    known.set(id, ids)
    longest.set(id, partsOfNames([...ids.keys()]))
  }
  return ({ id, config }, text) => {
    const ids = known.get(id)
    const names = namesIn(text, longest.get(id) ?? 1, (name) => ids?.has(asKey(name)) === true)
    const found = names.flatMap((name) => ids?.get(asKey(name)) ?? [])
    return found.length === names.length && (names.length === 1 || config.multi !== false) ? [...new Set(found)] : null
  }
}
