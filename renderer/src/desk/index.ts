// What other areas use of the desk.
import { showDesk } from '../lib/services/showDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { WidgetKindEntry } from '../lib/widgetKinds.ts'
import { isWrittenIn, keepAhead } from './canvas/earlyKeys.ts'
import { isOfficeKind } from './canvas/officeChoice.ts'
import type { LinkedWidget } from './menus/spawnWidgets.ts'

export {
  CANVAS_NAV_RANGES,
  type CanvasNavPrefs,
  canvasNavPrefs,
  glideDecay,
  resetCanvasNavPrefs,
  updateCanvasNavPrefs,
  useCanvasNavPrefs,
} from './canvas/navPrefs.ts'

/** The screen of the desk that is open. */
export const loadDeskScreen = () => import('./DeskScreen.tsx')
/** Asks for a file and puts it on the open desk. */
export const importFileToDesk = async () => (await import('./canvas/intake/importFile.ts')).importFileToDesk()
/** A new widget on the open desk, where there is room. The desk is shown for it, and what is typed next goes into it, however soon. */
export async function addToShownDesk(entry: WidgetKindEntry) {
  const deskId = useNodeStore.getState().activeTaskId
  if (!deskId) return null
  keepAhead()
  const { view } = useViewStore.getState()
  if (view.kind !== 'task' || view.taskId !== deskId) {
    await showDesk(deskId)
    // The canvas needs a frame to know its own size.
    await new Promise(requestAnimationFrame)
  }
  return (await import('./canvas/addObject.ts')).addObject(entry)
}
/** Asks for a saved piece and puts it on the open desk, which is shown for it. */
export async function insertSnippetOnDesk() {
  const deskId = useNodeStore.getState().activeTaskId
  if (deskId) await showDesk(deskId)
  ;(await import('./canvas/intake/pasteSnippet.ts')).insertSnippetOnDesk()
}
/** A new widget beside another one and wired to it, such as the page that a link leads to. */
export const addBesideWidget = async (spec: LinkedWidget) => (await import('./menus/spawnWidgets.ts')).spawnAndTell(spec)
/** What is typed from now on goes into what `add` makes, a desk's widget or the page of one in Files. */
export async function typeIntoMade<Made extends { id: string }>(kind: string, add: () => Promise<Made | null>) {
  if (isWrittenIn(kind) && !isOfficeKind(kind)) keepAhead()
  return (await import('./canvas/earlyTyping.ts')).typeIntoNew(kind, add)
}
/** As a press on its frame does; for a press that the frame cannot hear. */
export const activateWidget = async (id: string) => (await import('./canvas/press.ts')).activate(id)
export { isDeskLocked, setArrangeRule } from './menus/arrangeGate.ts'
export { openDeskDialog } from './panels/deskDialog.ts'
export { type DeskViewMode, useDeskViewModeStore } from './stores/viewMode.ts'
