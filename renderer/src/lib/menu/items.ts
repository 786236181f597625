// The rows of a menu, and the composer that puts them into the order every menu of the window has.
import { MENU } from '../../../../shared/commands.ts'

export interface MenuAction {
  separator?: never
  label: string
  icon?: string
  /** Shows that object's own picture instead of the icon. */
  entity?: { kind: string; id: string }
  testid?: string
  onClick?: () => unknown
  /** The rows of a further menu. */
  children?: readonly ContextMenuItem[]
  /** As the platform writes it. */
  shortcut?: string
  /** Why the row is disabled. */
  hint?: string
  /** Set for rows that switch something. */
  checked?: boolean
  disabled?: boolean
  /** By default so in the last group: false for what closes or puts away and loses nothing. */
  danger?: boolean
}
export type ContextMenuItem = { separator: true } | MenuAction

export interface MenuGroups {
  object?: readonly MenuAction[]
  clipboard?: readonly MenuAction[]
  arrange?: readonly MenuAction[]
  /** What the assistant offers. */
  ombrix?: readonly MenuAction[]
  more?: readonly MenuAction[]
  destructive?: readonly MenuAction[]
}

/** More rows than this go into "More actions". */
const ROW_LIMIT = 14

export function composeMenuGroups(groups: MenuGroups): ContextMenuItem[] {
  const { clipboard = [], arrange = [], ombrix = [], destructive = [] } = groups
  const object = [...(groups.object ?? [])]
  const more = [...(groups.more ?? [])]
  const fixed = clipboard.length + arrange.length + ombrix.length + destructive.length
  while (object.length > 1 && object.length + fixed + (more.length ? 1 : 0) > ROW_LIMIT) {
    const last = object.pop()
    if (last) more.unshift(last)
  }
  const further: MenuAction[] = more.length
    ? [{ label: MENU.moreActions.label, icon: 'more_horiz', testid: 'ctx-more-actions', children: more }]
    : []
  const last = destructive.map((item) => ({ danger: true, ...item }))
  return joinMenuGroups([object, clipboard, arrange, ombrix, further, last])
}

/** One line between groups, none beside an empty one. */
export function joinMenuGroups(groups: readonly (readonly ContextMenuItem[])[]): ContextMenuItem[] {
  return groups.filter((group) => group.length).flatMap((group, index) => (index ? [{ separator: true } as const, ...group] : group))
}
