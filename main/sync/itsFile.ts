// The words of a widget stand in its file too. Where both belong to the same people, two people's words are put together in the file alone, and
// the widget follows it: put together in both, each could do it at another time.
import type { EditTimes, RowValues, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { JOINED_KINDS } from '../../shared/sync/mergeContent.ts'
import type { MergedRow } from '../../shared/sync/mergeRows.ts'
import { fromWidgetFileRef, toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { readTimes } from './rows.ts'
import { IS_WITH_ITS_FILE } from './scopes.ts'

/** Undefined where the words are the widget's own. */
export function wordsOfItsFile(type: SyncItemType, { kind, id }: RowValues): string | undefined {
  if (type !== 'widget' || !JOINED_KINDS.includes(String(kind))) return undefined
  const words = sqlValue<[string], string | null>(
    `SELECT documents.body ->> '$.content' FROM widgets JOIN documents ON documents.id = substr(widgets.sync_group_id, 4)
     WHERE widgets.id = ? AND documents.trashed_at IS NULL AND documents.doc_type = 'widget' AND ${IS_WITH_ITS_FILE}`,
  ).get(String(id))
  return words ?? undefined
}

/** The file that is behind the words of a widget: they were written after its desk was shared, on a device that had not got the file yet. */
export function fileBehind({ values, edited }: SyncItem, ours: RowValues): string | null {
  return typeof values.content === 'string' ? olderFile(ours, values, edited) : null
}
/** The same where others had brought the widget back from the trash without its file, and it comes to that again as its desk is private. */
export function fileLeftBehind(ours: RowValues, { values, times }: Pick<MergedRow, 'values' | 'times'>): string | null {
  return olderFile(values, ours, times)
}
/** `onDesk` names the file as the people of a shared desk do. */
function olderFile(tied: RowValues, onDesk: RowValues, times: EditTimes): string | null {
  const fileId = fromWidgetFileRef(String(tied.sync_group_id ?? ''))
  const group = String(onDesk.sync_group_id ?? '')
  if (!fileId || !group.startsWith('wf:desk:') || !group.endsWith(`:${fileId}`)) return null
  return (times.content ?? 0) > (readTimes('document', fileId).body ?? 0) ? fileId : null
}

/** A widget that follows the file. */
export const followerOf = (fileId: string): { id: string; title: string; deskId: string } | undefined =>
  sql<[string], { id: string; title: string; deskId: string }>(
    `SELECT id, title, task_id AS deskId FROM widgets WHERE sync_group_id = ? AND trashed_at IS NULL AND ${IS_WITH_ITS_FILE} LIMIT 1`,
  ).get(toWidgetFileRef(fileId))
