// Finds the rows of tables that may have a query. There are by far the most of them, so what they say is kept in memory, a text for each
// table: only tables that have the query are asked for the row itself.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { onDatabaseClose } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { sqlValue } from '../../db/statements.ts'
import { fold } from '../ranking/fold.ts'
import { mayContain } from './like.ts'

const SLICE_MS = 8
/** Larger tables, and what would take more memory than this altogether, are looked through in the database each time. */
const MOST_ROWS_KEPT = 20_000
const MOST_LETTERS_KEPT = 64_000_000

let texts = new Map<string, string>()
let letters = 0
function forget(tableId: string): void {
  letters -= texts.get(tableId)?.length ?? 0
  texts.delete(tableId)
}
onNotice('tableRowsChanged', forget)
onDatabaseClose(() => {
  texts = new Map()
  letters = 0
})

/** null: not kept. */
function textOf(tableId: string): string | null {
  const known = texts.get(tableId)
  if (known !== undefined) return known
  if (letters >= MOST_LETTERS_KEPT) return null
  const count = sqlValue<[string], number>('SELECT count(*) FROM zv_rows WHERE table_id = ?').get(tableId) ?? 0
  if (count > MOST_ROWS_KEPT) return null
  const said = sqlValue<[string], string>(
    `SELECT group_concat(cell.value, ' ') FROM zv_rows r, json_each(iif(json_valid(r.cells_json), r.cells_json, '{}')) cell
     WHERE r.table_id = ? AND r.trashed_at IS NULL`,
  ).get(tableId)
  const text = fold(said ?? '')
  texts.set(tableId, text)
  letters += text.length
  return text
}

/** Those of the tables that may have the query, in their order. */
export async function* tablesWith(tableIds: readonly string[], folded: string): AsyncGenerator<string> {
  let turn = performance.now()
  for (const id of tableIds) {
    if (textOf(id)?.includes(folded) ?? true) yield id
    if (performance.now() - turn < SLICE_MS) continue
    await nextTurn()
    turn = performance.now()
  }
}

/** The cells of the rows of one table that may have the query. */
export function rowsWith(tableId: string, text: string, folded: string): IterableIterator<string> {
  const { condition, args } = mayContain('cells_json', text, folded)
  return sqlValue<string[], string>(`SELECT cells_json FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL AND ${condition}`).iterate(
    tableId,
    ...args,
  )
}
