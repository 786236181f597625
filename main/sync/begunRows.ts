// Two people write into the same empty row of a table: what each of them wrote gets a row of its own.
import { newId } from '../../shared/newId.ts'
import type { TableChange } from '../../shared/records/table.ts'
import type { SyncItem } from '../../shared/sync/items.ts'
import { cellField, readCells } from '../../shared/sync/mergeRows.ts'
import { onDatabaseClose } from '../db/database.ts'
import { notify } from '../db/notices.ts'
import { asSyncApply } from '../db/origin.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { type Row, readRow, readTimes, writeTimes } from './rows.ts'

const isFilled = (value: unknown): boolean => value != null && value !== '' && value !== false
/** Empty when the service last heard of it. Nobody else is told of its words before the row: who gets it is not known yet. */
export const wasBegunHere = ({ id, sync_rev }: Pick<Row, 'id' | 'sync_rev'>): boolean =>
  sqlValue<[string], number>('SELECT base_rev FROM sync_begun_rows WHERE id = ?').get(id) === sync_rev

/** The new row that takes over what stands in `ours`, which is empty again then. Null where all fits into one row. */
export function partBegunRow(ours: Row, { values }: SyncItem): Row | null {
  if (ours.needs_sync === 0 || ours.trashed_at !== null || values.trashed_at != null || !wasBegunHere(ours)) return null
  const [mine, theirs] = [readCells(ours.cells_json), readCells(values.cells_json)]
  const times = readTimes('row', ours.id)
  const columns = Object.keys(mine)
  const isContested = columns.some(
    (column) => isFilled(mine[column]) && isFilled(theirs[column]) && JSON.stringify(mine[column]) !== JSON.stringify(theirs[column]),
  )
  if (!isContested) return null
  sql("UPDATE zv_rows SET cells_json = '{}' WHERE id = ?").run(ours.id)
  sql('DELETE FROM sync_begun_rows WHERE id = ?').run(ours.id)
  writeTimes(
    'row',
    ours.id,
    Object.fromEntries(Object.entries(times).filter(([field]) => !columns.some((column) => field === cellField(column)))),
  )
  const own = { ...ours, id: newId(), sync_rev: 0, created_at: Date.now() }
  parted.set(ours.id, { to: own.id, until: Date.now() + WRITES_ON_MS })
  return own
}

const WRITES_ON_MS = 15_000
/** By the row that is somebody else's now, the one that took over what was written here. */
const parted = new Map<string, { to: string; until: number }>()
onDatabaseClose(() => parted.clear())

/** A cell is stored while somebody writes in it: its next text is the last one with some letters more, or fewer. */
const goesOn = (before: unknown, next: unknown): boolean =>
  !isFilled(before) || String(next ?? '').startsWith(String(before)) || String(before).startsWith(String(next ?? ''))

/** Whoever was writing in the row when it became somebody else's goes on in their own. */
export function followParted(tableId: string, change: TableChange): TableChange {
  if (!change.cells?.some(({ id }) => parted.has(id))) return change
  return { ...change, cells: change.cells.map((patch) => ({ ...patch, id: rowToWriteIn(tableId, patch) })) }
}

function rowToWriteIn(tableId: string, { id, cells }: NonNullable<TableChange['cells']>[number]): string {
  const own = parted.get(id)
  const row = own && own.until > Date.now() ? readRow('row', own.to) : null
  if (!own || !row || row.trashed_at !== null) return id
  const written = readCells(row.cells_json)
  if (!Object.entries(cells).every(([column, next]) => goesOn(written[column], next))) return id
  own.until = Date.now() + WRITES_ON_MS
  // The window shows it in the other row already, and reads that again.
  asSyncApply(() => sql('UPDATE zv_rows SET updated_at = ? WHERE id = ?').run(Date.now(), id))
  notify('tableRowsChanged', tableId)
  return own.to
}
