// Every change of a widget is told here once, by whoever wrote it. Replication, snapshots, files, wires and agents listen.
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../api/index.ts'

export interface WidgetChange {
  /** "loaded": it was read with its desk. */
  type: 'loaded' | 'created' | 'updated' | 'removed' | 'restored'
  /** What an update wrote. */
  patch?: WidgetPatch
  /** The record before the update, where the window knew it. */
  before?: Widget
  /** The user has just made it: it is heard, and noted in the activity of its desk. */
  byHand?: boolean
  /** False for a widget of a desk that is not open. */
  isOpen: boolean
}
export type WidgetChangeListener = (widget: Widget, change: WidgetChange) => void
const listeners = new Set<WidgetChangeListener>()

export function onWidgetChange(run: WidgetChangeListener): () => void {
  listeners.add(run)
  return () => listeners.delete(run)
}

export function tellWidgetChange(widget: Widget, change: WidgetChange) {
  for (const run of listeners) {
    try {
      run(widget, change)
    } catch (error) {
      console.error('[widgets] a listener failed', error)
    }
  }
}

/** What a widget's id stands for that is no widget on a desk: a widget file ("wf:…") or an office document ("doc:…"). */
export interface OtherTarget {
  /** `began`: the content from which the new one was written. */
  update(id: string, patch: WidgetPatch, began?: string): Promise<unknown>
  remove(id: string): Promise<unknown>
}
const DOCUMENT_PREFIX = 'doc:'
export const documentIdOfRef = (id: string): string | null =>
  id.startsWith(DOCUMENT_PREFIX) && id.length > DOCUMENT_PREFIX.length ? id.slice(DOCUMENT_PREFIX.length) : null

let widgetFiles: OtherTarget = {
  update: (id, { title, content, color }, began) => api.widgetFiles.update(id, { title, content, color }, began),
  remove: (id) => api.widgetFiles.trash(id),
}
/** The store of widget files takes over the writes to files without a desk. */
export function setWidgetFileTarget(target: OtherTarget) {
  widgetFiles = target
}

/** The document's own editor writes its content; only a title comes through here. */
const documents: OtherTarget = {
  update: async (id, { title }) => (typeof title === 'string' ? api.documents.update(id, { title }) : null),
  remove: (id) => api.documents.delete(id),
}

export function otherTargetOf(
  id: string,
): { update(patch: WidgetPatch, began?: string): Promise<unknown>; remove(): Promise<unknown> } | null {
  const documentId = documentIdOfRef(id)
  const fileId = fromWidgetFileRef(id)
  const [target, own] = documentId ? [documents, documentId] : [widgetFiles, fileId]
  return own ? { update: (patch, began) => target.update(own, patch, began), remove: () => target.remove(own) } : null
}
