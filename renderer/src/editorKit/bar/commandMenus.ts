// Menus made of an editor's commands, and the File menu that all editors begin with.
import { commandMenuItem, commandShortMenuItem, type EditorCommand } from './commands.ts'
import type { buildFileMenuItems } from './fileMenu.ts'
import { MENU_LINE } from './menuRows.ts'
import type { OfficeMenuEntry } from './types.ts'

/** By their ids without the prefix of the editor; those that it does not have are left out. */
export function menuItems(commands: ReadonlyMap<string, EditorCommand>, prefix: string) {
  const find = (id: string) => commands.get(`${prefix}-${id}`) ?? []
  return {
    /** `null` is a line. */
    items: (...ids: (string | null)[]): OfficeMenuEntry[] =>
      ids.flatMap((id) => (id === null ? MENU_LINE : [find(id)].flat().map((command) => commandMenuItem(command)))),
    /** With their short names, for inside a menu that says the rest. */
    short: (...ids: string[]) => ids.flatMap(find).map((command) => commandShortMenuItem(command)),
  }
}

export const submenuOf = (label: string, icon: string, items: readonly OfficeMenuEntry[]): OfficeMenuEntry[] =>
  items.length ? [{ kind: 'submenu', label, icon, items }] : []

export const givenItem = (command: EditorCommand | undefined): OfficeMenuEntry[] => (command ? [commandMenuItem(command)] : [])

/** `middle`: what the editor can do with files. A piece without a life of its own, as in a snippet, has that alone. */
export function fileMenu(file: ReturnType<typeof buildFileMenuItems>, middle: readonly OfficeMenuEntry[]): OfficeMenuEntry[] {
  if (!file) return [...middle]
  return [
    ...givenItem(file.newDocument),
    ...givenItem(file.makeCopy),
    MENU_LINE,
    ...givenItem(file.rename),
    ...givenItem(file.versionHistory),
    ...givenItem(file.print),
    ...middle,
    MENU_LINE,
    ...givenItem(file.moveToTrash),
  ]
}
