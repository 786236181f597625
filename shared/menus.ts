// What a menu is made of, in the menu bar and in the page.
export type MenuEntry = 'separator' | MenuItem | Submenu
export interface MenuItem {
  id: string
  label: string
  icon?: string
  enabled: boolean
  /** Written like "CommandOrControl+Z". In the menu bar it also acts, also while the item is hidden. */
  shortcut?: string
  /** The browser itself acts on the shortcut: it is only shown. */
  shownOnly?: boolean
  /** Why the item is disabled. */
  hint?: string
  hidden?: boolean
}
export interface Submenu {
  label: string
  icon?: string
  entries: readonly MenuEntry[]
}
