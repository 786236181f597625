// A work widget by whatever stands for it: on a desk, in Files, or an office document shown as one.
import type { Widget } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef, isWidgetFileRef, ownFileOf, toWidgetFileRef, widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'

export interface ResolvedWidget {
  widget: Widget
  /** Empty for one that is on no desk. */
  deskTitle: string
}

const DOCUMENT = 'doc:'

export async function resolveWidgetById(id: string): Promise<ResolvedWidget | null> {
  if (id.startsWith(DOCUMENT)) {
    const document = await api.documents.get(id.slice(DOCUMENT.length))
    if (!document || document.docType === 'widget') return null
    const now = Date.now()
    const { id: documentId, title, docType: kind } = document
    const file = {
      id: documentId,
      kind,
      title,
      content: documentId,
      color: null,
      titleSource: 'user' as const,
      createdAt: now,
      updatedAt: now,
    }
    return { widget: { ...widgetFromWidgetFile({ ...file, orgId: null, trashed: false }), id }, deskTitle: '' }
  }
  if (isWidgetFileRef(id)) {
    const fileId = fromWidgetFileRef(id) ?? ''
    const file = await api.widgetFiles.get(fileId)
    const layout = useWidgetFileStore.getState().files.get(fileId)?.layout ?? null
    return file && !file.trashed ? { widget: widgetFromWidgetFile({ ...file, layout }), deskTitle: '' } : null
  }
  const widget = await api.widgets.get(id)
  // A week after it was taken off its desk only its file is left, which is what the document goes on showing.
  if (!widget) return resolveWidgetById(toWidgetFileRef(ownFileOf(id)))
  if (widget.archived) return null
  const desk = await api.nodes.get(widget.taskId)
  return { widget, deskTitle: desk?.title ?? '' }
}
