// Puts something new or an existing document on the desk, for a pane that then shows it.
import type { DocumentMeta } from '../../../../../shared/records/document.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { chooseNewWidgetSpot } from '../../../lib/deskGeometry/newWidget.ts'
import { useDocumentsStore } from '../../../lib/stores/documents.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { docTypeOfKind } from '../../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { isWrittenIn, keepAhead } from '../../canvas/earlyKeys.ts'
import { typeIntoNew } from '../../canvas/earlyTyping.ts'

function place(taskId: string, kind: string, title: string, content: string): Promise<Widget> {
  const entry = findWidgetKind(kind)
  const size = { width: entry?.defaultWidth ?? 480, height: entry?.defaultHeight ?? 400 }
  return useWidgetStore
    .getState()
    .create({ taskId, kind, title, content, ...chooseNewWidgetSpot(size.width, size.height, kind), ...size, color: null })
}

/** What is typed from now on goes into it. */
export async function createFocusWidget(kind: string, deskId: string | null): Promise<Widget | null> {
  if (!deskId) return null
  if (isWrittenIn(kind)) keepAhead()
  return typeIntoNew(kind, () => create(kind, deskId))
}

/** A new document of that kind; an empty page for every other kind. */
async function create(kind: string, deskId: string): Promise<Widget> {
  const docType = docTypeOfKind(kind)
  if (!docType) return place(deskId, 'page', '', '')
  const { id, title } = await useDocumentsStore.getState().createBlank(docType)
  return place(deskId, kind, title, id)
}

export async function openDocumentOnDesk({ id, docType, title }: DocumentMeta, deskId: string | null): Promise<Widget | null> {
  const kind = docTypeOfKind(docType)
  if (!deskId || !kind) return null
  const there = useWidgetStore.getState().widgets.find((widget) => widget.kind === kind && widget.content === id && !widget.archived)
  return there ?? place(deskId, kind, title, id)
}
