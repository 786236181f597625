// Two people have written in one cell of a table before either knew of the other: the words of both stay in it, and the files and choices of
// both. Of other values the later one holds.
import { mergeBodies } from '../../shared/liveDocuments/mergeBodies.ts'
import type { RowValues, StoredValue } from '../../shared/sync/items.ts'
import { joinField } from '../../shared/sync/mergeContent.ts'
import { cellField, type MergedRow, readCells } from '../../shared/sync/mergeRows.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { baseOf, keepBase } from './bases.ts'
import { type Row, timesAfterRepair } from './rows.ts'
import type { Joined } from './written.ts'

const wordColumns = (tableId: unknown): string[] =>
  sqlValue<[string], string>(
    `SELECT c.value ->> '$.id' FROM zv_tables t, json_each(t.schema_json, '$.columns') c
     WHERE t.id = ? AND c.value ->> '$.type' IN ('text-short', 'text-long', 'text-rich')`,
  ).all(String(tableId))

/** To which each may add. */
const listColumns = (tableId: unknown): string[] =>
  sqlValue<[string], string>(
    `SELECT c.value ->> '$.id' FROM zv_tables t, json_each(t.schema_json, '$.columns') c
     WHERE t.id = ? AND (c.value ->> '$.type' IN ('attachment', 'multi-select') OR c.value ->> '$.config.multi')`,
  ).all(String(tableId))
const listIn = (cells: Cells, column: string): unknown[] => (Array.isArray(cells[column]) ? cells[column] : [])

/** Words and lists come with their row: whoever went on from them here before that would send them too, or take them away. */
export const isWrittenIn = ({ table_id }: Row, cell: string): boolean =>
  wordColumns(table_id).includes(cell) || listColumns(table_id).includes(cell)

export function joinCells(ours: Row, given: RowValues, merged: MergedRow, values: Record<string, StoredValue>): Joined | null {
  const base = baseOf('row', ours.id)
  if (base === undefined || given.cells_json === undefined) return null
  keepBase('row', ours.id, given.cells_json)
  if (!merged.contested.includes('cells_json')) return null
  const [old, own, other, now] = [base, ours.cells_json, given.cells_json, values.cells_json].map(readCells) as [Cells, Cells, Cells, Cells]
  let areApart = false
  let isJoined = false
  for (const column of wordColumns(ours.table_id)) {
    const [before, mine, theirs] = [old, own, other].map((cells) => String(cells[column] ?? '')) as [string, string, string]
    if (mine === theirs) continue
    const words = now[column] === mine ? joinField(before, mine, theirs) : joinField(before, theirs, mine)
    areApart ||= words.areApart
    if (words.text === now[column]) continue
    now[column] = words.text
    Object.assign(merged.times, timesAfterRepair(merged.times, cellField(column)))
    isJoined = true
  }
  for (const column of listColumns(ours.table_id)) {
    const [before, mine, theirs, later] = [old, own, other, now].map((cells) => listIn(cells, column)) as [Of, Of, Of, Of]
    const isMine = JSON.stringify(later) === JSON.stringify(mine)
    // Both may have chosen the same, in another order.
    const joined = [...new Set(isMine ? mergeBodies(before, mine, theirs) : mergeBodies(before, theirs, mine))]
    if (JSON.stringify(joined) === JSON.stringify(later)) continue
    now[column] = joined
    Object.assign(merged.times, timesAfterRepair(merged.times, cellField(column)))
    isJoined = true
  }
  if (!isJoined) return null
  const text = JSON.stringify(now)
  values.cells_json = text
  return { text, areApart }
}
type Cells = Record<string, unknown>
type Of = unknown[]

/** Whether something stands in these cells that did not stand there before. */
export function hasNewCells(before: unknown, cells: unknown): boolean {
  const [old, now] = [before, cells].map(readCells) as [Cells, Cells]
  return Object.entries(now).some(([cell, value]) => !!value && JSON.stringify(value) !== JSON.stringify(old[cell]))
}

/** Where the table stands. */
export const deskOfTable = (tableId: string): { id: string; title: string; deskId: string } | undefined =>
  sql<[string], { id: string; title: string; deskId: string }>(
    `SELECT w.id, t.title, w.task_id AS deskId FROM zv_tables t JOIN widgets w ON w.content = t.id AND w.kind = 'table'
     WHERE t.id = ? AND w.trashed_at IS NULL LIMIT 1`,
  ).get(tableId)
