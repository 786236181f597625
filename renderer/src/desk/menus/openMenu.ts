// Opens the menus of the desk. Frames, sections, the canvas and widget bodies call these with the point that was pressed.
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { addObject, addObjectAt } from '../canvas/addObject.ts'
import { arrangeByType, groupInSection } from '../canvas/arrange/arrange.ts'
import { pasteOntoDesk } from '../canvas/intake/intake.ts'
import { insertSnippetOnDesk } from '../canvas/intake/pasteSnippet.ts'
import { selectableWidgets } from '../canvas/panAndSelect.ts'
import { fitAllToView, resetDeskView } from '../canvas/views.ts'
import { duplicateWidgets } from '../frame/frameActions.ts'
import { tellNotSaved } from '../frame/moveWidgets.ts'
import { removeWidget } from '../frame/removeWidget.ts'
import { removeSection } from '../frame/sectionActions.ts'
import { openDeskDialog } from '../panels/deskDialog.ts'
import { buildSelectionMenuContext, buildWidgetMenuContext, type MenuContext } from './actions.ts'
import { buildAddObjectMenu, buildCanvasMenu, buildQuickAddMenu } from './canvasMenu.ts'
import { composeDeskMenu } from './composeMenu.ts'
import { copyWidgets } from './copyWidgets.ts'
import { cutFromDesk, removeSelection } from './objectActions.ts'
import type { FrameMenuHooks, MenuDetail, PressedPoint } from './types.ts'

/** Shows the menu of a request; `onClosed` runs however it ends. */
export function showDeskMenu(context: MenuContext, onClosed?: () => void) {
  openMenu(context.clientPoint, guarded(composeDeskMenu(context)), { testid: 'desk-menu', onClosed })
}

/** A row whose work fails says so. */
const guarded = (items: readonly ContextMenuItem[]): ContextMenuItem[] =>
  items.map((item) => {
    if (item.separator) return item
    const { onClick, children } = item
    return {
      ...item,
      ...(children && { children: guarded(children) }),
      ...(onClick && { onClick: () => void Promise.resolve().then(onClick).catch(tellNotSaved) }),
    }
  })

export function openWidgetMenu(widget: Widget, at: PressedPoint, frame: FrameMenuHooks = {}, detail: MenuDetail = {}): void {
  const { contributions = [], ...more } = detail
  showDeskMenu(buildWidgetMenuContext(widget, at, { ...more, frame, headerExtras: contributions }))
}

/** For several selected widgets. */
export const openSelectionMenu = (widgets: readonly Widget[], at: PressedPoint): void =>
  showDeskMenu(buildSelectionMenuContext(widgets, at))

/** On the empty desk; `x` and `y` are the same point on the desk. */
export function openCanvasMenu(at: PressedPoint & { x: number; y: number }): void {
  const deskId = useNodeStore.getState().activeTaskId
  if (!deskId) return
  const { customLayout, setDeskCustomLayout, setSelection } = useWidgetStore.getState()
  const ids = selectableWidgets().map(({ id }) => id)
  const items = buildCanvasMenu(
    {
      addObject: buildAddObjectMenu((entry) => addObjectAt(entry, at.x, at.y)),
      onPaste: () => pasteOntoDesk({ x: at.x, y: at.y }),
      onInsertSnippet: () => insertSnippetOnDesk({ x: at.x, y: at.y }),
      onSelectAll: ids.length ? () => setSelection(ids) : undefined,
      onFitAll: fitAllToView,
      onResetView: resetDeskView,
      onGroupByType: () => arrangeByType('grid'),
      onStackByType: () => arrangeByType('stacks'),
      customLayout,
      onToggleCustomLayout: () => setDeskCustomLayout(!customLayout),
      onBringCopy: () => openDeskDialog('synced-copy', deskId),
    },
    api.platform,
  )
  openMenu(at, guarded(items), { testid: 'canvas-menu', label: 'Desk' })
}

/** Below the "+" of the desk's bar. */
export const openAddMenu = (button: Element): void =>
  openMenu(button, guarded(buildQuickAddMenu(addObject)), { testid: 'desk-add-menu', label: 'Add to this desk' })

/** The same where the desk itself was pressed twice. */
export const openAddMenuAt = (at: PressedPoint & Spot): void =>
  openMenu(at, guarded(buildQuickAddMenu((entry) => addObjectAt(entry, at.x, at.y))), {
    testid: 'desk-add-menu',
    label: 'Add to this desk',
  })

export type DeskCommand = 'copy' | 'cut' | 'paste' | 'duplicate' | 'remove' | 'group' | 'ungroup'

function chosen(): Widget[] {
  const { selectedIds, activeWidgetId } = useWidgetStore.getState()
  const ids = selectedIds.length ? selectedIds : activeWidgetId ? [activeWidgetId] : []
  return ids.flatMap((id) => widgetById(id) ?? [])
}

async function duplicateAll(widgets: readonly Widget[]) {
  const copies = await duplicateWidgets(widgets.map(({ id }) => id))
  // The next key is for the copies, not for what was selected before.
  useWidgetStore.getState().setSelection(copies.length > 1 ? copies.map(({ id }) => id) : [])
  useWidgetStore.getState().setActive(copies[0]?.id ?? null)
}

async function ungroup(widgets: readonly Widget[]) {
  const sections = widgets.flatMap(({ id, kind, parentSectionId }) => (kind === 'section' ? id : (parentSectionId ?? [])))
  for (const id of new Set(sections)) await removeSection(id)
}

/**
 * The menu's commands by their keys: for the selection, else for the active widget.
 * False leaves the key to the browser: its own paste brings files and private forms, which no command can read.
 */
export function runDeskCommand(command: DeskCommand): Promise<void> | false {
  const widgets = chosen()
  if (command === 'paste' || !widgets.length) return false
  if (command === 'copy') return copyWidgets(widgets)
  if (command === 'cut') return copyWidgets(widgets).then(() => cutFromDesk(widgets))
  if (command === 'duplicate') return duplicateAll(widgets)
  if (command === 'group') return groupInSection(widgets)
  if (command === 'ungroup') return ungroup(widgets)
  const [only] = widgets
  return widgets.length === 1 && only ? removeWidget(only.id) : removeSelection(widgets)
}
