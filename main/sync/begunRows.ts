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

/** What a cell of their own row gets; null where they write in the other's. That one's words stand before those that are typed in the cell. */
function ownPart(before: unknown, next: unknown, theirs: unknown): { value: unknown } | null {
  const [text, others] = [String(next ?? ''), String(theirs ?? '')]
  const isInTheirs = isFilled(theirs) && isFilled(next) && text.startsWith(others)
  if (!isFilled(before)) return isInTheirs ? null : { value: next }
  if (goesOn(before, next)) return { value: next }
  const at = isFilled(theirs) ? text.indexOf(` ${before}`) : -1
  if (at > 0 && goesOn(theirs, text.slice(0, at))) return { value: text.slice(at + 1) }
  const rest = isInTheirs ? text.slice(others.length).trimStart() : ''
  return rest && goesOn(before, rest) ? { value: rest } : null
}

type CellPatch = NonNullable<TableChange['cells']>[number]
/** Whoever was writing in the row when it became somebody else's goes on in their own. */
export function followParted(tableId: string, change: TableChange): TableChange {
  if (!change.cells?.some(({ id }) => parted.has(id))) return change
  return { ...change, cells: change.cells.map((patch) => patchOfOwn(tableId, patch) ?? patch) }
}

function patchOfOwn(tableId: string, { id, cells }: CellPatch): CellPatch | null {
  const own = parted.get(id)
  const row = own && own.until > Date.now() ? readRow('row', own.to) : null
  if (!own || !row || row.trashed_at !== null) return null
  const [written, theirs] = [readCells(row.cells_json), readCells(readRow('row', id)?.cells_json)]
  const parts = Object.entries(cells).map(([column, next]) => [column, ownPart(written[column], next, theirs[column])] as const)
  if (parts.some(([, part]) => !part)) return null
  own.until = Date.now() + WRITES_ON_MS
  // The window shows it in the other row already, and reads that again.
  asSyncApply(() => sql('UPDATE zv_rows SET updated_at = ? WHERE id = ?').run(Date.now(), id))
  notify('tableRowsChanged', tableId)
  return { id: own.to, cells: Object.fromEntries(parts.map(([column, part]) => [column, part?.value])) }
}
