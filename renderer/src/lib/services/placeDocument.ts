// Puts a document onto a desk, whether that desk is open or not.
import { deskObstacles } from '../../../../shared/placement/newWidget.ts'
import { placeOnDesk, REFERENCE_VIEW } from '../../../../shared/placement/zones.ts'
import { FALLBACK_START_SIZE, startSizeFor } from '../../../../shared/widgetSizes.ts'
import { api } from '../api/index.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import type { DocumentDragPayload } from './dragTypes.ts'

export async function placeDocumentOnDesk({ documentId, docType, title }: DocumentDragPayload, deskId: string): Promise<void> {
  const [file, widgets] = await Promise.all([docType === 'widget' ? api.widgetFiles.get(documentId) : null, api.widgets.listByTask(deskId)])
  if (docType === 'widget' && !file) throw new Error('The widget file is no longer there.')
  const kind = file?.kind ?? docType
  const size = startSizeFor(kind) ?? FALLBACK_START_SIZE
  const { x, y } = placeOnDesk({ kind, ...size, view: REFERENCE_VIEW, obstacles: deskObstacles(widgets) })
  const place = { taskId: deskId, x, y, ...size }
  if (file) await api.widgetFiles.place(documentId, place)
  else await api.widgets.create({ ...place, kind, title, content: documentId })
  const store = useWidgetStore.getState()
  if (store.deskId === deskId) await store.loadForTask(deskId, { refresh: true })
}
