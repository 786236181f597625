// Two people without a line write into the same empty row of a table: what each of them wrote gets a row of its own.
import { newId } from '../../shared/newId.ts'
import type { SyncItem } from '../../shared/sync/items.ts'
import { cellField, readCells } from '../../shared/sync/mergeRows.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { LIVE_MS } from './apart.ts'
import { type Row, readTimes, writeTimes } from './rows.ts'

const isFilled = (value: unknown): boolean => value != null && value !== '' && value !== false
/** Empty when the service last heard of it. */
const wasBegunHere = ({ id, sync_rev }: Row): boolean =>
  sqlValue<[string], number>('SELECT base_rev FROM sync_begun_rows WHERE id = ?').get(id) === sync_rev

/** The new row that takes over what stands in `ours`, which is empty again then. Null where all fits into one row. */
export function partBegunRow(ours: Row, { values }: SyncItem): Row | null {
  if (ours.needs_sync === 0 || ours.trashed_at !== null || values.trashed_at != null || !wasBegunHere(ours)) return null
  const [own, theirs] = [readCells(ours.cells_json), readCells(values.cells_json)]
  const times = readTimes('row', ours.id)
  const columns = Object.keys(own)
  const isContested = columns.some(
    (column) => isFilled(own[column]) && isFilled(theirs[column]) && JSON.stringify(own[column]) !== JSON.stringify(theirs[column]),
  )
  // With a line both see whose row it is.
  const writtenAt = Math.max(0, ...columns.map((column) => times[cellField(column)] ?? 0))
  if (!isContested || Date.now() - writtenAt < LIVE_MS) return null
  sql("UPDATE zv_rows SET cells_json = '{}' WHERE id = ?").run(ours.id)
  sql('DELETE FROM sync_begun_rows WHERE id = ?').run(ours.id)
  writeTimes(
    'row',
    ours.id,
    Object.fromEntries(Object.entries(times).filter(([field]) => !columns.some((column) => field === cellField(column)))),
  )
  return { ...ours, id: newId(), sync_rev: 0, created_at: Date.now() }
}
