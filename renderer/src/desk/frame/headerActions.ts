// Which buttons the header of a widget shows, and which wait in its "More actions" menu when there is no room.

export const HEADER_ACTIONS = ['ai', 'rename', 'link', 'pin', 'shrink', 'grow', 'expand', 'remove'] as const
export type HeaderAction = (typeof HEADER_ACTIONS)[number]

/** The first to be shown when room is short comes first. */
export const HEADER_ACTION_PRIORITY: readonly HeaderAction[] = ['ai', 'expand', 'pin', 'link', 'remove', 'grow', 'shrink', 'rename']
export const HEADER_ACTIONS_ALWAYS: ReadonlySet<HeaderAction> = new Set()
export const HEADER_BUTTON = 24

export const widthOfButtons = (count: number) => count * HEADER_BUTTON

export function splitHeaderActions(ids: readonly HeaderAction[], availableWidth: number | null) {
  const inOrder = (wanted: readonly HeaderAction[]) => HEADER_ACTIONS.filter((id) => wanted.includes(id))
  const present = inOrder(ids)
  if (availableWidth === null || widthOfButtons(present.length) <= availableWidth) return { visible: present, overflow: [] }
  const ranked = HEADER_ACTION_PRIORITY.filter((id) => present.includes(id))
  let count = ranked.filter((id) => HEADER_ACTIONS_ALWAYS.has(id)).length
  while (count < ranked.length && widthOfButtons(count + 2) <= availableWidth) count++
  return { visible: inOrder(ranked.slice(0, count)), overflow: inOrder(ranked.slice(count)) }
}
