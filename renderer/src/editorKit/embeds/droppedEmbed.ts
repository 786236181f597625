// What is dragged from the catalogue or the sidebar onto a document becomes something that the document can show.
import type { DocType } from '../../../../shared/records/document.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { DOCUMENT_FILE_TYPES, isStandaloneWidgetKind } from '../../../../shared/widgetFileTypes.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readDocumentDragPayload, WIDGET_FILE_KIND_DRAG_TYPE } from '../../lib/services/dragTypes.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../lib/widgetKinds.ts'

const TYPES = [WIDGET_KIND_DRAG_TYPE, WIDGET_FILE_KIND_DRAG_TYPE, 'application/x-zv-document']
export const isCatalogueDrag = (data: DataTransfer | null): boolean => !!data && TYPES.some((type) => data.types.includes(type))

const DESK_ONLY: Readonly<Record<string, string>> = {
  section: 'A section holds the work widgets around it',
  minimap: 'A map shows the desk it stands on',
  webview: 'A web page needs a desk to run on',
}

/** The reference to embed; null when there is none, which the user has been told. */
export async function resolveDroppedEmbed(data: DataTransfer | null): Promise<string | null> {
  // Before the first await: the data is gone after it.
  const document = readDocumentDragPayload(data)
  const kind = data?.getData(WIDGET_KIND_DRAG_TYPE) || data?.getData(WIDGET_FILE_KIND_DRAG_TYPE) || ''
  if (document) return document.docType === 'widget' ? toWidgetFileRef(document.documentId) : `doc:${document.documentId}`
  if (!kind) return null
  const tell = (text: string) => {
    showNotice({ text, icon: 'info' }, 8000)
    return null
  }
  const office = DOCUMENT_FILE_TYPES.get(kind)
  if (office) {
    try {
      return `doc:${(await useDocumentsStore.getState().createBlank(kind as DocType)).id}`
    } catch {
      return tell(`That ${office.label.toLowerCase()} could not be created.`)
    }
  }
  if (!isStandaloneWidgetKind(kind)) {
    const reason = DESK_ONLY[kind]
    return tell(reason ? `${reason}, so it can only be placed on a desk.` : `A ${kind.replaceAll('-', ' ')} cannot be embedded yet.`)
  }
  const file = await useWidgetFileStore.getState().create(kind, { open: false })
  return file ? toWidgetFileRef(file.id) : tell('That work widget could not be created.')
}
