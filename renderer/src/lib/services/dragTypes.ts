// What travels with a drag inside the window, and how the receiving side reads it.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { DOC_TYPES, type DocType } from '../../../../shared/records/document.ts'

export const DOCUMENT_DRAG_TYPE = 'application/x-zv-document'
/** The id of a connected application; its address travels along as plain text. */
export const CONNECTED_APP_DRAG_TYPE = 'application/x-zv-connected-app'
/** A widget kind that becomes a new file and is placed where it is dropped. */
export const WIDGET_FILE_KIND_DRAG_TYPE = 'application/x-zv-widget-file-kind'

export interface DocumentDragPayload {
  documentId: string
  docType: DocType
  title: string
}

export function writeDocumentDrag(data: DataTransfer, payload: DocumentDragPayload) {
  data.setData(DOCUMENT_DRAG_TYPE, JSON.stringify(payload))
  data.effectAllowed = 'copy'
}

export const hasDocumentDrag = (data: DataTransfer | null) => data?.types.includes(DOCUMENT_DRAG_TYPE) ?? false

export function readDocumentDragPayload(data: Pick<DataTransfer, 'getData'> | null): DocumentDragPayload | null {
  let text: string | undefined
  try {
    text = data?.getData(DOCUMENT_DRAG_TYPE)
  } catch {
    return null
  }
  const value = parseJson(text)
  if (!isObject(value)) return null
  const { documentId, docType, title } = value
  if (typeof documentId !== 'string' || !documentId || !DOC_TYPES.includes(docType as DocType)) return null
  return { documentId, docType: docType as DocType, title: typeof title === 'string' && title ? title : 'Untitled' }
}
