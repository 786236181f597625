// The rows of the desk's menus before they are put in order, and what a menu was opened on.
import type { Widget } from '../../../../shared/records/widget.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import type { FrameMenuHooks, MenuDetail, PressedPoint } from './types.ts'

export const MENU_GROUPS = ['object', 'clipboard', 'arrange', 'ombrix', 'more', 'destructive'] as const
export type MenuGroup = (typeof MENU_GROUPS)[number]

export interface DeskAction {
  id: string
  label: string
  icon?: string
  /** Rows of a submenu need none. */
  group?: MenuGroup
  /** Lower comes first in its group. */
  priority?: number
  /** When there are too many rows, the one with the highest value leaves the first list first. */
  fold?: number
  /** It opens the object: such a row has a fixed place and stays in the first list. */
  opens?: boolean
  shortcut?: string
  /** By default so in the last group: false for what brings nothing into the trash. */
  danger?: boolean
  checked?: boolean
  testid?: string
  separatorBefore?: boolean
  /** Why it cannot be chosen now. */
  disabledReason?: string
  children?: readonly DeskAction[]
  onSelect?: () => unknown
}

export interface MenuContext {
  object: { type: 'widget'; widget: Widget } | { type: 'multi'; widgets: readonly Widget[] }
  /** The part of the widget that was pressed. */
  sub?: { granularity: string; payload: Record<string, unknown> }
  /** Selected text, when there is more than blanks in it. */
  selection?: { text: string; sourceWidgetId: string; sourceKind: string }
  taskId: string
  clientPoint: { x: number; y: number }
  frame: FrameMenuHooks
  /** Rows that the widget's own header shows. */
  headerExtras: readonly ContextMenuItem[]
  /** Rows of the caller. */
  contributions: readonly DeskAction[]
  renameFirst: boolean
}

export interface WidgetMenuOptions extends Omit<MenuDetail, 'contributions'> {
  frame?: FrameMenuHooks
  headerExtras?: readonly ContextMenuItem[]
  contributions?: readonly DeskAction[]
}

export function buildWidgetMenuContext(widget: Widget, at: PressedPoint, options: WidgetMenuOptions = {}): MenuContext {
  const { selectionText = '', granularity, payload = {}, frame = {}, headerExtras = [], contributions = [], renameFirst = false } = options
  return {
    object: { type: 'widget', widget },
    ...(granularity && { sub: { granularity, payload } }),
    ...(selectionText.trim() && { selection: { text: selectionText, sourceWidgetId: widget.id, sourceKind: widget.kind } }),
    taskId: widget.taskId,
    clientPoint: { x: at.clientX, y: at.clientY },
    frame,
    headerExtras,
    contributions,
    renameFirst,
  }
}

export function buildSelectionMenuContext(widgets: readonly Widget[], at: PressedPoint): MenuContext {
  return {
    object: { type: 'multi', widgets },
    taskId: widgets[0]?.taskId ?? '',
    clientPoint: { x: at.clientX, y: at.clientY },
    frame: {},
    headerExtras: [],
    contributions: [],
    renameFirst: false,
  }
}

interface ColumnItemHandlers {
  onOpen: () => unknown
  onReveal?: () => unknown
  moveTo?: readonly { title: string; onMove: () => unknown }[]
}

/** For lists that show the desk's widgets outside the canvas. */
export function buildColumnItemMenuContext(widget: Widget, at: PressedPoint, { onOpen, onReveal, moveTo = [] }: ColumnItemHandlers) {
  const contributions: DeskAction[] = [
    { id: 'columns/open', group: 'object', priority: -50, opens: true, icon: 'open_in_full', label: 'Open', onSelect: onOpen },
  ]
  if (onReveal) {
    const reveal = { icon: 'my_location', label: 'Show on the canvas', onSelect: onReveal }
    contributions.push({ id: 'columns/reveal', group: 'object', priority: -49, fold: 6, ...reveal })
  }
  if (moveTo.length) {
    const children = moveTo.map(({ title, onMove }, index) => ({ id: `columns/move/${index}`, label: title, onSelect: onMove }))
    contributions.push({ id: 'columns/move', group: 'object', priority: -48, fold: 5, label: 'Move to', icon: 'drive_file_move', children })
  }
  return buildWidgetMenuContext(widget, at, { contributions })
}

export const widgetOf = ({ object }: MenuContext): Widget | null => (object.type === 'widget' ? object.widget : null)
export const widgetsOf = ({ object }: MenuContext): readonly Widget[] => (object.type === 'widget' ? [object.widget] : object.widgets)
