// Things that are dropped onto a dashboard become cards.
import type { DragEvent } from 'react'
import { DOC_TYPES } from '../../../../shared/records/document.ts'
import { isWidgetFileKind } from '../../../../shared/widgetFileTypes.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import {
  CONNECTED_APP_DRAG_TYPE,
  hasDocumentDrag,
  readDocumentDragPayload,
  WIDGET_FILE_KIND_DRAG_TYPE,
} from '../../lib/services/dragTypes.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../lib/widgetKinds.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { addSlot, homeSlots } from '../layout/layoutStore.ts'
import { isReady } from '../layout/offered.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import type { SlotConfig } from '../types.ts'

const APP_CARDS: Readonly<Record<string, string>> = {
  inbox: 'app-mail',
  'mail-thread': 'app-mail',
  email: 'app-mail',
  'chat-thread': 'app-chat',
  calendar: 'app-calendar',
  drive: 'app-files',
  file: 'app-files',
  image: 'app-files',
  video: 'app-files',
  vault: 'app-vault',
  webview: 'app-browser',
  pdf: 'app-browser',
}
const ON_DESKS_ONLY = new Set(['section', 'portal', 'task-link', 'desk-agent', 'minimap', 'attention'])

const DOCUMENTS = new Set<string>(DOC_TYPES.filter((type) => type !== 'widget'))

interface Dropped {
  widget: string
  /** The kind of a work widget that is made for it first. */
  make?: string
  config?: SlotConfig
}

/** What a widget kind becomes here, or the sentence that says why it cannot. */
export function cardForKind(kind: string): Dropped | string {
  const widget = APP_CARDS[kind]
  if (widget) return { widget }
  const words = kind.replaceAll('-', ' ')
  if (ON_DESKS_ONLY.has(kind)) return `A ${words} arranges a desk, so it only lives on one.`
  if (DOCUMENTS.has(kind)) return { widget: 'office-document' }
  if (isWidgetFileKind(kind)) return { widget: 'work-widget', make: kind }
  return `A ${words} only works on a desk.`
}

/** Everything is read at once: afterwards the drag's data is gone. */
function readDrop(data: DataTransfer): Dropped | string | null {
  const appId = data.getData(CONNECTED_APP_DRAG_TYPE)
  if (appId) return { widget: 'connected-app', config: { appId } }
  const document = readDocumentDragPayload(data)
  if (document?.docType === 'widget') return { widget: 'work-widget', config: { widgetFileId: document.documentId } }
  if (document) return { widget: 'office-document', config: { documentId: document.documentId, documentTitle: document.title } }
  const kind = data.getData(WIDGET_FILE_KIND_DRAG_TYPE) || data.getData(WIDGET_KIND_DRAG_TYPE)
  return kind ? cardForKind(kind) : null
}

const TYPES = [CONNECTED_APP_DRAG_TYPE, WIDGET_FILE_KIND_DRAG_TYPE, WIDGET_KIND_DRAG_TYPE]
const tell = (text: string) => showNotice({ text, icon: 'info' }, 6000)

export function useDropOnGrid(dashboard: DashboardId, onAdded: (key: string) => void) {
  const accepts = ({ dataTransfer }: DragEvent) => hasDocumentDrag(dataTransfer) || TYPES.some((type) => dataTransfer.types.includes(type))
  return {
    onDragOver(event: DragEvent) {
      if (!accepts(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    },
    async onDrop(event: DragEvent) {
      if (!accepts(event)) return
      event.preventDefault()
      const dropped = readDrop(event.dataTransfer)
      if (!dropped) return
      if (typeof dropped === 'string') return tell(dropped)
      const entry = homeWidgetDef(dropped.widget)
      if (!isReady(entry)) return tell(`${entry.name} has no card here. It opens from the side menu.`)
      if (!entry.multi && homeSlots(dashboard).some(({ widget }) => widget === entry.id)) {
        return tell(`${entry.name} is already on this dashboard.`)
      }
      let { config } = dropped
      if (dropped.make) {
        const file = await useWidgetFileStore.getState().create(dropped.make, { open: false })
        if (!file) return tell('That work widget could not be created.')
        config = { widgetFileId: file.id }
      }
      onAdded(addSlot(dashboard, entry.id, undefined, config))
    },
  }
}
