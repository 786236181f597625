// Opens a menu from anywhere, for callers that draw nothing themselves.
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { watchLeaving } from '../writingOn.ts'
import type { ContextMenuItem } from './items.ts'

export interface OpenMenu {
  x: number
  y: number
  items: readonly ContextMenuItem[]
  testid?: string
  label?: string
  /** Runs when the menu goes away, whether a row was chosen or not. */
  onClosed?: () => void
  /** Then gives the keyboard to what the menu belongs to. One that came too late has not taken it. */
  refocus?: () => void
  /** Whoever asked for it does something else by now. */
  isLate: () => boolean
}

interface OpenMenuStore {
  menu: OpenMenu | null
  /** Counts the menus, since each starts anew. */
  count: number
}
export const useOpenMenu = createWindowStore<OpenMenuStore>(() => ({ menu: null, count: 0 }))

export function closeMenu() {
  const { menu } = useOpenMenu.getState()
  dropMenu()
  menu?.refocus?.()
}

/** For one that nobody has seen. */
export function dropMenu() {
  const { menu } = useOpenMenu.getState()
  if (!menu) return
  useOpenMenu.setState({ menu: null })
  menu.onClosed?.()
}

/** By the keyboard, and so for what is chosen, whatever lies under it. On a Mac a press with Ctrl asks for a menu too. */
export const isAskedByKey = ({ button, ctrlKey }: { button: number; ctrlKey: boolean }): boolean => button !== 2 && !ctrlKey

type Point = { x: number; y: number } | { clientX: number; clientY: number }

/**
 * Shows a menu at a point of the window or below an element, such as the button that opens it.
 * A menu without rows is not shown.
 */
export function openMenu(
  at: Point | Element,
  items: readonly ContextMenuItem[],
  more: Pick<OpenMenu, 'testid' | 'label' | 'onClosed' | 'refocus'> = {},
) {
  closeMenu()
  if (!items.some((item) => !item.separator)) {
    more.onClosed?.()
    return more.refocus?.()
  }
  useOpenMenu.setState((before) => ({ menu: { ...pointOf(at), items, ...more, isLate: watchLeaving() }, count: before.count + 1 }))
}

function pointOf(at: Point | Element): { x: number; y: number } {
  if (at instanceof Element) {
    const { left, bottom } = at.getBoundingClientRect()
    return { x: left, y: bottom + 4 }
  }
  return 'clientX' in at ? { x: at.clientX, y: at.clientY } : { x: at.x, y: at.y }
}
