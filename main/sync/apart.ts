// Where two people wrote at once and their words did not go together, both hear of it.
import type { EditTimes, SyncItem } from '../../shared/sync/items.ts'
import { MOST_MERGED_LENGTH, textColumn } from './bases.ts'
import { deskOfTable } from './cells.ts'
import { followerOf } from './itsFile.ts'
import type { Row } from './rows.ts'
import type { Joined, Written } from './written.ts'

/** In the times of a row: when this last happened. It travels with them. */
export const APART = 'apart'
/** With a line, what is typed is sent sooner, and both see it. */
export const LIVE_MS = 3000

export function whenApart({ itemType, edited }: SyncItem, ours: Row | null, times: EditTimes, joined: Joined | null): number {
  const written = times[textColumn(itemType) ?? '_'] ?? 0
  const isNew = ours !== null && joined?.areApart === true && Date.now() - written >= LIVE_MS
  return Math.max(times[APART] ?? 0, edited[APART] ?? 0, isNew ? Date.now() : 0)
}

export interface WrittenApart {
  type: 'widget' | 'document'
  id: string
  title: string
  /** Of a widget. */
  deskId: string | null
  /** Both versions stand in the text; else the later one, and the history has the other. */
  hasBoth: boolean
  /** Somebody else had deleted the widget. */
  isKept?: boolean
  /** A document of the person's own, with what they had written while they could not see the others' version. */
  isOwnCopy?: boolean
}

export function tellApart({ type, id, values, isApart, isKept, isOwnCopy }: Written): WrittenApart[] {
  const title = String(values.title ?? '')
  if (isKept) return [{ type: 'widget', id, title, deskId: String(values.task_id), hasBoth: true, isKept }]
  if (isOwnCopy) return [{ type: 'document', id, title, deskId: null, hasBoth: false, isOwnCopy }]
  if (!isApart) return []
  const hasBoth = String(values.body ?? values.content ?? '').length <= MOST_MERGED_LENGTH
  if (type === 'widget') return [{ type, id, title, deskId: String(values.task_id), hasBoth }]
  if (type === 'row') {
    const table = deskOfTable(String(values.table_id))
    return table ? [{ ...table, type: 'widget', hasBoth }] : []
  }
  if (type !== 'document') return []
  if (values.doc_type !== 'widget') return [{ type, id, title, deskId: null, hasBoth: hasBoth && values.doc_type === 'doc' }]
  // Where the widget does not follow its file, it says so itself.
  const widget = followerOf(id)
  return widget ? [{ ...widget, type: 'widget', hasBoth }] : []
}
