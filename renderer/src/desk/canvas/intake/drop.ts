// Everything that can be dropped on the desk. The first form that a drop holds, in the order below, decides.
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../../shared/interchange/fileDrag.ts'
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft } from '../../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../../shared/webAddress/toHttpUrl.ts'
import { defaultSizeOfKind } from '../../../lib/deskGeometry/newWidget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { inputOf } from '../../../lib/pastePayload/clipboardForms.ts'
import {
  CONNECTED_APP_DRAG_TYPE,
  DOCUMENT_DRAG_TYPE,
  type DocumentDragPayload,
  readDocumentDragPayload,
  WIDGET_FILE_KIND_DRAG_TYPE,
} from '../../../lib/services/dragTypes.ts'
import { useConnectedAppStore } from '../../../lib/stores/connectedApps.ts'
import { useWidgetFileStore } from '../../../lib/stores/widgetFiles.ts'
import { findWidgetKind, WIDGET_KIND_DRAG_TYPE } from '../../../lib/widgetKinds.ts'
import { addObjectAt } from '../addObject.ts'
import { addArrival, finishArrival, spotUnder } from './arrivals.ts'
import { arrivingFile, putFilesOnDesk } from './filesOnDesk.ts'
import { placeContent } from './pasteContent.ts'

export const DESK_LINK_DRAG_TYPE = 'text/zv-task-link'
const OWN_TYPES = [
  FILE_DRAG_TYPE,
  CONNECTED_APP_DRAG_TYPE,
  WIDGET_FILE_KIND_DRAG_TYPE,
  DOCUMENT_DRAG_TYPE,
  DESK_LINK_DRAG_TYPE,
  WIDGET_KIND_DRAG_TYPE,
]
const OBJECTS = [...OWN_TYPES, 'Files']
const TAKEN = [...OBJECTS, 'text/uri-list', 'text/plain', 'text/html']

/** While something is dragged, only the names of its forms can be read. */
export const canTake = (data: DataTransfer | null): boolean => TAKEN.some((type) => data?.types.includes(type))

/** Words, which a text field takes by itself. */
export const holdsWordsOnly = (data: DataTransfer): boolean => !OBJECTS.some((type) => data.types.includes(type))

const sizeOf = (kind: string, width: number, height: number) => defaultSizeOfKind(kind) ?? { width, height }

/** What a widget needs besides its place. */
type Arrival = Pick<WidgetDraft, 'kind' | 'title' | 'content' | 'sourceAppId'>

async function addOne(draft: Arrival, taskId: string, at: Spot, fallback: readonly [number, number] = [260, 200]): Promise<Widget> {
  const size = sizeOf(draft.kind, ...fallback)
  return addArrival({ ...draft, taskId, ...spotUnder(at, size), ...size })
}

const labelOf = ({ kind, title }: Arrival) => (title ? `Add “${title}”` : `Add ${findWidgetKind(kind)?.label ?? 'a'} work widget`)

async function addAndRecord(draft: Arrival, taskId: string, at: Spot, fallback?: readonly [number, number]) {
  finishArrival([await addOne(draft, taskId, at, fallback)], labelOf(draft))
}

/** A file of a widget is shown, and stays in Files when that is undone. Other documents get a widget around them. */
async function placeDocument(
  { documentId, docType, title }: Omit<DocumentDragPayload, 'docType'> & { docType: string },
  taskId: string,
  at: Spot,
) {
  if (docType !== 'widget') return addOne({ kind: docType, title, content: documentId }, taskId, at, [520, 400])
  const { load, place } = useWidgetFileStore.getState()
  const file = await load(documentId)
  return file && place(documentId, taskId, spotUnder(at, sizeOf(file.kind, 320, 240)))
}

/** The first line that says something, when it is a web address and nothing else. */
function webAddressIn(text: string): string | null {
  const line = text.split(/\r?\n/).find((one) => one.trim() && !one.startsWith('#'))
  const address = line?.trim() ?? ''
  return /^https?:\/\/\S+$/i.test(address) && toHttpUrl(address) ? address : null
}

async function dropApp(id: string, taskId: string, at: Spot) {
  const { apps, touch } = useConnectedAppStore.getState()
  const app = apps.find((one) => one.id === id)
  if (!app) return
  const isLocal = app.kind === 'local'
  const draft = {
    kind: isLocal ? 'local-app-launcher' : 'webview',
    title: app.title,
    content: isLocal ? '' : (app.url ?? ''),
    sourceAppId: id,
  }
  await addAndRecord(draft, taskId, at, isLocal ? [200, 120] : [560, 400])
  await touch(id)
}

async function dropNewFile(kind: string, taskId: string, at: Spot) {
  const made = await useWidgetFileStore.getState().createAndPlace(kind, taskId, spotUnder(at, sizeOf(kind, 320, 240)))
  if (made) finishArrival([made.widget], labelOf({ kind }))
}

/** Null when the drop holds nothing for the desk. The event must still be under way; what is returned may take its time. */
export function takeDrop(data: DataTransfer, taskId: string, at: Spot): (() => Promise<unknown>) | null {
  const value = (type: string) => data.getData(type)
  const dragged = parseFileDragPayload(value(FILE_DRAG_TYPE))
  if (dragged.ok) {
    const { refs } = dragged.payload
    return async () => (await import('../../../files/index.ts')).addEntriesFromFiles(refs, { taskId, at })
  }
  const { reason } = dragged
  if (reason) return async () => showNotice({ text: reason, icon: 'info' }, 8000)

  const files = [...data.files].map(arrivingFile)
  if (files.length) return () => putFilesOnDesk(files, taskId, at)
  const app = value(CONNECTED_APP_DRAG_TYPE)
  if (app) return () => dropApp(app, taskId, at)
  const newFile = value(WIDGET_FILE_KIND_DRAG_TYPE)
  if (newFile) return () => dropNewFile(newFile, taskId, at)
  const document = readDocumentDragPayload(data)
  if (document) {
    return async () => {
      const widget = await placeDocument(document, taskId, at)
      if (widget) finishArrival([widget], `Add “${document.title}”`, { ownsFiles: false })
    }
  }
  const address = webAddressIn(value('text/uri-list')) ?? webAddressIn(value('text/plain'))
  if (address) return () => addAndRecord({ kind: 'webview', content: address }, taskId, at, [560, 400])
  const desk = value(DESK_LINK_DRAG_TYPE)
  if (desk) return desk === taskId ? null : () => addAndRecord({ kind: 'task-link', content: desk }, taskId, at)
  const kind = value(WIDGET_KIND_DRAG_TYPE)
  if (kind) {
    const entry = findWidgetKind(kind)
    return entry && (() => addObjectAt(entry, at.x, at.y))
  }
  const input = inputOf(data)
  return input.text.trim() || input.html.trim() ? () => placeContent(input, taskId, 'drop', at) : null
}
