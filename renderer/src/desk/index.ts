// What other areas use of the desk.
import type { WidgetKindEntry } from '../lib/widgetKinds.ts'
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
/** A new widget on the desk that is shown, where there is room. What is typed next goes into it, however soon. */
export const addToShownDesk = async (entry: WidgetKindEntry) => (await import('./canvas/addObject.ts')).addObject(entry)
/** A new widget beside another one and wired to it, such as the page that a link leads to. */
export const addBesideWidget = async (spec: LinkedWidget) => (await import('./menus/spawnWidgets.ts')).spawnAndTell(spec)
/** As a press on its frame does; for a press that the frame cannot hear. */
export const activateWidget = async (id: string) => (await import('./canvas/press.ts')).activate(id)
export { isDeskLocked, setArrangeRule } from './menus/arrangeGate.ts'
export { openDeskDialog } from './panels/deskDialog.ts'
export { type DeskViewMode, useDeskViewModeStore } from './stores/viewMode.ts'
