// The menu bar and the menu at the pointer, both made from the commands alone.
import { buildContextRow, commandMenuItem, MENU_LINE, type OfficeMenu, type OfficeMenuEntry } from '../../editorKit/index.ts'
import { type ContextMenuItem, joinMenuGroups } from '../../lib/menu/items.ts'
import type { DrawCommand } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { allCommands, allMenus, commandById } from '../core/registry.ts'
import { editorCommandOf } from './editorCommand.ts'

/**
 * Keeps the order beside the entry, so that commands and submenus can be sorted as one list.
 */
interface Ordered {
  order: number
  entry: OfficeMenuEntry
}
/**
 * Takes only commands whose path is exactly this one; those of "object/arrange" are not among the
 * items of "object".
 */
const itemsOf = (editor: DrawEditor, path: string): Ordered[] =>
  allCommands()
    .filter((command): command is DrawCommand & { menu: { path: string; order: number } } => command.menu?.path === path)
    .map((command) => ({ order: command.menu.order, entry: commandMenuItem(editorCommandOf(editor, command)) }))
    .sort((a, b) => a.order - b.order)

/** Where the hundreds of two neighbours differ, a line stands between them. */
export function buildDrawMenu(editor: DrawEditor, path: string): OfficeMenuEntry[] {
  // The test for a slash is needed: without one, `lastIndexOf` gives -1 and "edit" would be cut to
  // "edi" and compared as if that were its parent.
  const submenus = allMenus()
    .filter((menu) => menu.path.slice(0, menu.path.lastIndexOf('/')) === path && menu.path.includes('/'))
    .map(({ icon, label, order, path: own }): Ordered => {
      // A submenu holds commands alone, sorted but without lines and without submenus of its own.
      const items = itemsOf(editor, own).map(({ entry }) => entry)
      return { order, entry: { kind: 'submenu', label, ...(icon && { icon }), items } }
    })
  // Sorting is stable, so at the same order a command stands before a submenu.
  const all = [...itemsOf(editor, path), ...submenus].sort((a, b) => a.order - b.order)
  return all.flatMap(({ entry, order }, at) => {
    const before = all[at - 1]
    // Orders 110 and 190 both give 1 and stay together; 190 and 210 give 1 and 2, so a line goes
    // between. The first entry has none before it.
    return before && Math.floor(before.order / 100) !== Math.floor(order / 100) ? [MENU_LINE, entry] : [entry]
  })
}

/**
 * Entries are made when `build` is called, so labels that depend on the editor are worked out
 * then.
 */
export const drawMenus = (editor: DrawEditor): OfficeMenu[] =>
  allMenus()
    .filter(({ path }) => !path.includes('/'))
    .toSorted((a, b) => a.order - b.order)
    .map(({ label, path }) => ({ id: path, label, build: () => buildDrawMenu(editor, path) }))

/** Ids without a command are left out. */
export const CONTEXT_MENU_GROUPS: readonly (readonly string[])[] = [
  ['edit.cut', 'edit.copy', 'edit.paste', 'edit.pasteInPlace', 'edit.duplicate'],
  ['edit.copySvgCode', 'edit.saveAsSnippet'],
  ['object.isolate', 'object.exitIsolation', 'object.group', 'object.ungroup'],
  ['object.arrange.front', 'object.arrange.forward', 'object.arrange.backward', 'object.arrange.back'],
  ['object.clip.make', 'object.clip.release', 'object.compound.make', 'object.compound.release'],
  ['object.lock.selection', 'object.unlockAll', 'object.hide.selection', 'object.showAll'],
  ['edit.selectAll', 'view.fit'],
  ['edit.delete'],
]
/** Away from the menu they stand in, these would not say what they do. */
const CONTEXT_LABELS: Readonly<Record<string, string>> = {
  'edit.copySvgCode': 'Copy As SVG Code',
  'object.clip.make': 'Make clipping mask',
  'object.clip.release': 'Release clipping mask',
  'object.compound.make': 'Make compound path',
  'object.compound.release': 'Release compound path',
  'object.lock.selection': 'Lock selection',
  'object.hide.selection': 'Hide selection',
}
/**
 * Goes by the fixed groups and not by menu order; the groups stay separate until `joinMenuGroups`
 * puts them together.
 */
export function contextMenuEntries(editor: DrawEditor): ContextMenuItem[] {
  const groups = CONTEXT_MENU_GROUPS.map((ids) =>
    ids.flatMap((id) => {
      const command = commandById(id)
      if (!command) return []
      // `menuLabel` has to go, as `editorCommandOf` prefers it to `label` and would undo the label
      // chosen here. Without `checked` the row carries no check state.
      const { menuLabel: _, checked: __, ...plain } = command
      const label = CONTEXT_LABELS[id] ?? plain.label
      return [buildContextRow({ reason: () => 'Not possible just now.', ...editorCommandOf(editor, { ...plain, label }) })]
    }),
  )
  return joinMenuGroups(groups)
}
