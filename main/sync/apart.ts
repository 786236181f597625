// Where two people wrote at once and their words did not go together, both hear of it.
import type { EditTimes, SyncItem } from '../../shared/sync/items.ts'
import { textColumn } from './bases.ts'
import type { Joined } from './mergeWritten.ts'
import type { Row } from './rows.ts'
import type { Written } from './written.ts'

/** In the times of a row: when this last happened. It travels with them. */
export const APART = 'apart'
/** With a line, what is typed is sent sooner, and both see it. */
export const LIVE_MS = 3000

export function whenApart({ itemType, edited }: SyncItem, ours: Row | null, times: EditTimes, joined: Joined | null): number {
  const written = times[textColumn(itemType) ?? ''] ?? 0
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
}

/** The file of a widget says the same as the widget. */
export function tellApart({ type, id, values, isApart }: Written): WrittenApart[] {
  const title = String(values.title ?? '')
  if (!isApart || values.doc_type === 'widget') return []
  if (type === 'document') return [{ type, id, title, deskId: null, hasBoth: false }]
  const hasBoth = !String(values.content ?? '').startsWith('{')
  return type === 'widget' ? [{ type, id, title, deskId: String(values.task_id), hasBoth }] : []
}
