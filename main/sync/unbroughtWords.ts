// Words of others that show here ahead of their row, and no row has brought them: whoever wrote them may not write there any more, or is away.
// After a while the text shows as the service has it, as on every other computer. Should the words come after all, their row brings them.
import type { SyncItemType } from '../../shared/sync/items.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { sqlValue, updateColumns } from '../db/statements.ts'
import { settleAfterApply } from './afterApply.ts'
import { aheadOf, forgetAhead, ownWords } from './ahead.ts'
import { forgetBase, textColumn } from './bases.ts'
import { readRow, readTimes, writeTimes } from './rows.ts'
import { type Scope, scopeOfRow } from './scopes.ts'
import type { Written } from './written.ts'

const LONGEST_AHEAD_MS = 60_000

/** All rows of these people have just come. */
export function letGoOfUnbroughtWords(scope: Scope): void {
  const ids = sqlValue<[number], string>("SELECT id FROM sync_ahead WHERE coalesce(words ->> '$.heardAt', 0) < ?").all(
    Date.now() - LONGEST_AHEAD_MS,
  )
  if (!ids.length) return
  const isOfThem = (type: SyncItemType, id: string) => scopeOfRow(type, id)?.startsWith(scope) === true
  const written = asSyncApply(() =>
    ids.flatMap((id) => (['widget', 'document'] as const).flatMap((type) => (isOfThem(type, id) ? letGo(type, id) : null) ?? [])),
  )
  settleAfterApply(written)
}

function letGo(type: SyncItemType, id: string): Written | null {
  const row = readRow(type, id)
  const column = textColumn(type)
  if (!row || !column) return null
  const known = aheadOf(type, row)
  // Somebody here goes on from these words: theirs go out by themselves, and the row that comes back decides.
  if (known && row[column] !== known.shown) return null
  const times = readTimes(type, id)
  const { text, editedAt } = ownWords(type, row, times)
  forgetAhead(id)
  if (!known) return null
  updateColumns(SYNC_TABLES[type], id, { [column]: text })
  writeTimes(type, id, { ...times, [column]: editedAt })
  if (row.needs_sync === 0) forgetBase(type, id)
  return { type, id, values: { ...row, [column]: text }, before: row, fromDesk: row.shared_root_id !== null, isAhead: true }
}
