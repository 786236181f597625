// What is taken off a shared desk belongs to its owner alone again. A document that left with its widget comes again with it.
import { parseJson } from '../../shared/records/common.ts'
import type { SyncItemType } from '../../shared/sync/items.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { keepBase, UNKNOWN_BASE } from './bases.ts'
import { settleCarried, settleCarriedTask } from './carriedOff.ts'
import { forgetPlaces } from './ownPlacings.ts'
import { type Gone, noteGone, readGone } from './rows.ts'
import { deskScope, scopeOfRow } from './scopes.ts'

/** By the id of a document that left its desk with its widgets: which these were. */
const LEFT_WITH = 'documents_left_with_widgets'
const MOST_REMEMBERED = 500
type LeftWith = [document: string, widget: string][]
const readLeft = (): LeftWith =>
  readList(getMeta(LEFT_WITH)).filter(
    (pair): pair is LeftWith[number] => Array.isArray(pair) && typeof pair[0] === 'string' && typeof pair[1] === 'string',
  )
function readList(text: string | null): unknown[] {
  const value = parseJson(text ?? '[]')
  return Array.isArray(value) ? value : []
}

function rememberWidgets(document: string, root: string): void {
  const widgets = sqlValue<[string, string], string>('SELECT id FROM widgets WHERE content = ? AND shared_root_id = ?').all(document, root)
  const others = readLeft().filter(([id]) => id !== document)
  setMeta(LEFT_WITH, JSON.stringify([...others, ...widgets.map((widget) => [document, widget])].slice(-MOST_REMEMBERED)))
}

/** Only for the very widget that it left with: anybody may write its id into another. */
export function shareReturnedDocuments(): void {
  const left = readLeft()
  const returned = new Set<string>()
  for (const [document, widget] of left) {
    const { changes } = sql(
      `UPDATE documents SET shared_root_id = w.shared_root_id FROM widgets w WHERE documents.id = ? AND w.id = ? AND w.content = documents.id
         AND w.trashed_at IS NULL AND w.shared_root_id IS NOT NULL AND documents.shared_root_id IS NULL AND documents.org_id = 'personal'
         AND documents.trashed_at IS NULL`,
    ).run(document, widget)
    if (!changes) continue
    returned.add(document)
    // The same the other way round.
    keepBase('document', document, UNKNOWN_BASE)
  }
  if (returned.size) setMeta(LEFT_WITH, JSON.stringify(left.filter(([document]) => !returned.has(document))))
}

/** Gone for the people of the desk, and new or back where it is now. `gone`: they know that already. */
export function takeOffDesk(type: SyncItemType, id: string, root: string, gone?: Gone): void {
  const table = SYNC_TABLES[type]
  if (type === 'document') {
    rememberWidgets(id, root)
    forgetPlaces(deskScope(root), id)
    // The one there is tells what the desk has, and the next edit would make one of its own. By either, what the person's other computer had
    // yet to hear of would count as deleted there.
    keepBase('document', id, UNKNOWN_BASE)
  }
  const revision = sqlValue<[string], number>(`SELECT sync_rev FROM ${table} WHERE id = ?`).get(id) ?? 0
  noteGone(type, id, deskScope(root), gone ?? { base_rev: revision, sent: 0 })
  asSyncApply(() => {
    sql(`UPDATE ${table} SET shared_root_id = NULL WHERE id = ?`).run(id)
    const scope = scopeOfRow(type, id) ?? 'personal'
    sql(`UPDATE ${table} SET sync_rev = ?, needs_sync = 1 WHERE id = ?`).run(readGone(type, id, scope)?.base_rev ?? 0, id)
    sql('DELETE FROM sync_gone WHERE type = ? AND id = ? AND scope = ?').run(type, id, scope)
  })
  if (type === 'widget') settleCarried(id, deskScope(root))
  if (type === 'node') settleCarriedTask(id, deskScope(root))
}
