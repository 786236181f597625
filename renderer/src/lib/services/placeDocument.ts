// Puts a document onto a desk, whether that desk is open or not.
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../api/index.ts'
import type { DocumentDragPayload } from './dragTypes.ts'
import { putOnDesk } from './putOnDesk.ts'

export async function placeDocumentOnDesk({ documentId, docType, title }: DocumentDragPayload, deskId: string): Promise<Widget> {
  if (docType !== 'widget') return putOnDesk(deskId, { kind: docType, title, content: documentId })
  const file = await api.widgetFiles.get(documentId)
  if (!file) throw new Error('The widget file is no longer there.')
  return putOnDesk(deskId, { kind: file.kind, fileId: documentId })
}
