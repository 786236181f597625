// The one way to put something new on a desk, whether that desk is open or not: where there is room, as one step to undo.
import { deskObstacles } from '../../../../shared/placement/newWidget.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import { placeOnDesk, REFERENCE_VIEW } from '../../../../shared/placement/zones.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { FALLBACK_START_SIZE, startSizeFor, type WidgetSize } from '../../../../shared/widgetSizes.ts'
import { api } from '../api/index.ts'
import { chooseNewWidgetSpot } from '../deskGeometry/newWidget.ts'
import { showNotice } from '../notice/notices.ts'
import { stepOfAdding } from '../stores/addedWidgets.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetFileStore } from '../stores/widgetFiles.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { recordUndo } from '../undo/undo.ts'
import { showOnDesk } from './showOnDesk.ts'

export interface NewOnDesk extends Partial<WidgetSize> {
  /** Where others may put the same there at the same moment. */
  id?: string | undefined
  kind: string
  title?: string
  content?: string
  color?: string | null
  sourceAppId?: string | null
  /** A widget of Files that is to stand there too; title and content are its own then. */
  fileId?: string
}

/** The bar of the desk floats over its upper edge, where it would lie on the header of a widget. */
const BAR = 40
const BELOW_BAR = { ...REFERENCE_VIEW, top: BAR, height: REFERENCE_VIEW.height - BAR }

const isOpen = (deskId: string) => useWidgetStore.getState().deskId === deskId

/** Where the user is looking; on a desk that is not open, where there is room. */
async function findRoom(deskId: string, kind: string, size: WidgetSize): Promise<Spot> {
  if (isOpen(deskId)) return chooseNewWidgetSpot(size.width, size.height, kind)
  const obstacles = deskObstacles(await api.widgets.listByTask(deskId))
  // How wide the window will be is not known: the first thing on a desk stands where any of them shows it.
  if (!obstacles.length) return { x: 60, y: BAR + 20 }
  const { x, y } = placeOnDesk({ kind, ...size, view: BELOW_BAR, obstacles })
  return { x, y }
}

/** On the open desk it comes into view and is the active widget. Rejects when it could not be kept. */
export async function putOnDesk(deskId: string, { fileId, ...thing }: NewOnDesk): Promise<Widget> {
  const { kind } = thing
  const start = startSizeFor(kind) ?? FALLBACK_START_SIZE
  const size = { width: thing.width ?? start.width, height: thing.height ?? start.height }
  const place = { ...(await findRoom(deskId, kind, size)), ...size }
  if (!fileId) {
    const widget = await useWidgetStore.getState().create({ ...thing, taskId: deskId, ...place })
    if (isOpen(deskId)) useWidgetStore.getState().setActive(widget.id)
    return widget
  }
  const widget = await useWidgetFileStore.getState().place(fileId, deskId, place)
  if (!widget) throw new Error('The widget file is no longer there.')
  recordUndo(stepOfAdding(widget, `Add “${widget.title || 'work widget'}” to a desk`, false))
  return widget
}

const NOTICE_MS = 8000

/** Says where it went, and leads there. `words` begin the sentence: "Email sent to …". */
export function tellPutOnDesk({ id, taskId }: Widget, words: string, icon = 'desk') {
  const desk = useNodeStore.getState().nodes.find((node) => node.id === taskId)
  const action = { label: 'Show', run: () => showOnDesk(taskId, id) }
  showNotice({ text: `${words} ${desk?.title.trim() ? `“${desk.title.trim()}”` : 'the desk'}`, icon, action }, NOTICE_MS)
}
