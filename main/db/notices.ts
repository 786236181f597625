// Tells the rest of the core what changed in the records, so that the database leans on no bridge and no index.
// Notices go out after the current work: many changes of one thing in one go are one notice.
import type { Widget } from '../../shared/records/widget.ts'
import { isSyncApply } from './origin.ts'

export type RecordType = 'table' | 'document'
export type ShowingWidget = Pick<Widget, 'id' | 'taskId' | 'kind' | 'title'>
export interface ShownChange {
  type: RecordType
  /** The live widgets that show it, on any desk. */
  widgets: readonly ShowingWidget[]
  /** When it was last written. */
  at: number
  /** Another device wrote it, and what runs by itself has run there. */
  isReceived: boolean
}

export interface Notices {
  /** A widget's text, or whether it is in the trash. Search reads it again. */
  widgetChanged: undefined
  /** A document's title or body, or whether it is there. Search reads it again. */
  documentChanged: undefined
  /** A document's body was written; the detail is its new revision. Open editors compare it with theirs. */
  documentBodyChanged: number
  /** A table's rows, by whatever writer. */
  tableRowsChanged: undefined
  /** A table's title or columns, or whether it is in the trash. */
  tableChanged: undefined
  /** A document's body, or a table: what the widgets that show it say has changed, though their records have not. */
  shownChanged: ShownChange
  /** Widgets of the desk took another name with what they show. */
  deskChanged: undefined
  /** A stored file came, went or got new bytes; the detail asks to read it even when it looks unchanged. */
  fileChanged: boolean
  snippetChanged: undefined
  /** An entry's text came or changed: its meaning is read again. */
  knowledgeChanged: undefined
  /** Flows, reports, forms, agreements or apps: the id is their kind. */
  automationChanged: undefined
}
type Name = keyof Notices
/** Received: another device made the change. */
type Listener<N extends Name> = (id: string, detail: Notices[N], isReceived: boolean) => void

const listeners = new Map<Name, Set<Listener<Name>>>()
let waiting = new Map<string, () => void>()

export function onNotice<N extends Name>(name: N, listener: Listener<N>): () => void {
  const entry = ((id, detail, isReceived) => listener(id, detail as Notices[N], isReceived)) as Listener<Name>
  const all = listeners.get(name) ?? new Set()
  listeners.set(name, all.add(entry))
  return () => void all.delete(entry)
}

export function notify<N extends Name>(name: N, id: string, ...[detail]: undefined extends Notices[N] ? [] : [Notices[N]]): void {
  if (!listeners.get(name)?.size) return
  if (!waiting.size) queueMicrotask(sendNotices)
  const isReceived = isSyncApply()
  waiting.set(`${name} ${id}`, () => {
    for (const listener of listeners.get(name) ?? []) listener(id, detail as Notices[Name], isReceived)
  })
}

function sendNotices(): void {
  const sending = waiting
  waiting = new Map()
  for (const send of sending.values()) {
    try {
      send()
    } catch (error) {
      console.error('[db] a listener failed:', error)
    }
  }
}
