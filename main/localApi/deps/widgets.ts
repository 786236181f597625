// Widgets and wires for the tools of outside agents.
import type { Widget, WidgetDraft, WidgetLinkPatch, WidgetPatch, WireType } from '../../../shared/records/widget.ts'
import { WAITS_TO_BE_OPENED } from '../../../shared/webAddress/waitingPage.ts'
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { getDocument } from '../../db/documents.ts'
import { inTransaction } from '../../db/statements.ts'
import { widgetFileInstances } from '../../db/widgetFiles.ts'
import { listLinksByTask, createLink as makeLink, updateLink as writeLink } from '../../db/widgetLinks.ts'
import { getWidget as findWidget, listWidgetsByTask, createWidget as makeWidget, updateWidget as writeWidget } from '../../db/widgets.ts'
import { mainWidgetResolvers } from '../../knowledge/content/index.ts'
import { tellDesks, tellWritten } from './notices.ts'
import { isOwn } from './own.ts'
import { keepDesk, keepDocument, noteWritten } from './versions.ts'

export { listLinksByTask, listWidgetsByTask, mainWidgetResolvers as widgetResolvers }

export const getWidget = (id: string): Widget | null => (isOwn('widgets', id) ? findWidget(id) : null)

export function createWidget(draft: WidgetDraft): Widget {
  const widget = makeWidget(draft.kind === 'webview' ? { ...draft, mode: WAITS_TO_BE_OPENED } : draft)
  tellDesks(widget.taskId)
  // It is filed in Files at once.
  tellWritten('documents')
  return widget
}

/** A title or content reaches every copy of the widget; place and size stay on this desk. */
export function updateWidget(id: string, patch: WidgetPatch): Widget | null {
  const before = findWidget(id)
  if (!before) return null
  const isRewritten = patch.content !== undefined && patch.content !== before.content
  const fileId = fromWidgetFileRef(before.syncGroupId)
  const widget = inTransaction(() => {
    const file = isRewritten && fileId ? getDocument(fileId) : null
    if (isRewritten) keepDesk(before.taskId)
    if (file) keepDocument(file)
    // Before the copies get the new address.
    if (isRewritten && before.kind === 'webview')
      for (const copy of fileId ? widgetFileInstances(fileId) : [before]) writeWidget(copy.id, { mode: WAITS_TO_BE_OPENED })
    const written = writeWidget(id, patch)
    const renewed = file && getDocument(file.id)
    if (renewed) noteWritten(renewed)
    return written
  })
  tellDesks(before.taskId, ...(fileId ? widgetFileInstances(fileId).map(({ taskId }) => taskId) : []))
  if (fileId && (isRewritten || patch.title !== undefined)) tellWritten('documents')
  return widget
}

export function createLink(source: string, target: string, deskId: string, type: WireType) {
  const link = makeLink(source, target, deskId, type)
  tellDesks(deskId)
  return link
}

export function updateLink(id: string, patch: WidgetLinkPatch) {
  const link = writeLink(id, patch)
  tellDesks(link?.taskId)
  return link
}
