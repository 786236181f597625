// Every key of the studio as a row of its dialog: tools, menu commands, keys of the canvas, and those that wait for their action.
import type { DrawCommand } from '../core/commands.ts'
import { allCommands, allMenus } from '../core/registry.ts'
import { listDrawTools } from '../tools/registry.ts'
import { DEFAULT_COMMAND_KEYS, RESERVED_ILLUSTRATOR_KEYS, RESERVED_REASONS } from './defaultKeys.ts'
import { formatKeyCombo, type KeyCombo } from './keyCombo.ts'
import { commandKeys, defaultKeysOf, toolKey } from './keyMap.ts'

export interface ShortcutRow {
  /** The tab that it belongs to. */
  group: 'tools' | 'menu'
  section: string
  kind: 'tool' | 'command' | 'reserved'
  id: string
  label: string
  keys: readonly KeyCombo[]
  /**
   * What the tables give, whatever the user has chosen; `keys` holds what is in force.
   */
  defaultKeys: readonly KeyCombo[]
  remappable: boolean
  /**
   * Why the row cannot be used yet: from the reserved table, or from a command's `pending`.
   */
  reason?: string
}

const LAST = 999
/**
 * Makes one number for sorting by menu, then by submenu: a top menu of order 20 with a submenu of
 * order 3 gives 200003. A submenu's order must stay below 10000 or it runs into the next menu.
 * Commands without a menu come last.
 */
function placeOf({ menu }: DrawCommand): number {
  if (!menu) return Number.POSITIVE_INFINITY
  const menus = allMenus()
  const top = menus.find(({ path }) => path === menu.path.split('/')[0])?.order ?? LAST
  const inner = menu.path.includes('/') ? (menus.find(({ path }) => path === menu.path)?.order ?? 0) : 0
  return top * 10_000 + inner
}
/**
 * Looks up a label for each step of the path: "object/arrange" asks for "object", then for
 * "object/arrange". A step without a label shows its own text.
 */
function sectionOf({ menu }: DrawCommand): string {
  if (!menu) return 'Canvas keys'
  const parts = menu.path.split('/').map((_, at, all) => {
    const path = all.slice(0, at + 1).join('/')
    return allMenus().find((one) => one.path === path)?.label ?? all[at]
  })
  return parts.join(' › ')
}
const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

export function listShortcutRows(): ShortcutRow[] {
  const tools = listDrawTools()
    .filter(({ hidden }) => !hidden)
    .map(({ id, label }): ShortcutRow => {
      const key = toolKey(id)
      const fields = { keys: key ? [key] : [], defaultKeys: defaultKeysOf('tool', id), remappable: true }
      return { group: 'tools', section: 'Tools', kind: 'tool', id, label, ...fields }
    })
  const hasKey = new Set(Object.values(DEFAULT_COMMAND_KEYS).map(([id]) => id))
  // Takes commands with a menu, a default key or a chosen key. Equal places are compared by order
  // first, since subtracting two infinities would give NaN; commands without a menu then keep
  // their registered order.
  const commands = allCommands()
    .filter(({ id, menu }) => menu || hasKey.has(id) || commandKeys(id).length)
    .map((command, at) => ({ command, at, place: placeOf(command) }))
    .sort((a, b) => (a.place === b.place ? (a.command.menu?.order ?? a.at) - (b.command.menu?.order ?? b.at) : a.place - b.place))
    .map(({ command }): ShortcutRow => {
      const { id, label, menu, pending } = command
      // Canvas keys and pending commands are shown but cannot be changed.
      const fields = { keys: commandKeys(id), defaultKeys: defaultKeysOf('command', id), remappable: !!menu && !pending }
      return {
        group: 'menu',
        section: sectionOf(command),
        kind: 'command',
        id,
        label,
        ...fields,
        ...(pending && { reason: capital(pending) }),
      }
    })
  // Tools get the prefix that the reserved table uses, so a reserved entry drops out once its tool
  // or command is listed.
  const listed = new Set([...tools.map(({ id }) => `tool:${id}`), ...commands.map(({ id }) => id)])
  const reserved = new Map<string, ShortcutRow>()
  for (const [combo, [id, label, reason]] of Object.entries(RESERVED_ILLUSTRATOR_KEYS)) {
    if (listed.has(id)) continue
    // Several combos may share one id. They gather in a single row, which keeps its first place in
    // the map.
    const keys = [...(reserved.get(id)?.keys ?? []), combo]
    const group = id.startsWith('tool:') ? 'tools' : 'menu'
    const section = 'From Illustrator, still to come'
    reserved.set(id, {
      group,
      section,
      kind: 'reserved',
      id,
      label,
      keys,
      defaultKeys: keys,
      remappable: false,
      reason: RESERVED_REASONS[reason],
    })
  }
  return [...tools, ...commands, ...reserved.values()]
}

export function filterShortcutRows(rows: readonly ShortcutRow[], given: string, platform?: 'mac' | 'win'): readonly ShortcutRow[] {
  const query = given.trim().toLowerCase()
  if (!query) return rows
  const plain = (text: string) => text.toLowerCase().replace(/\s+/g, '')
  const key = plain(query)
  // A query that is a whole key wins: "f" finds what sits on F, not all names with an f. The raw
  // combo counts too, so "mod+f" works on both platforms.
  const byKey = rows.filter(({ keys }) =>
    keys.some((combo) => [formatKeyCombo(combo, 'mac'), formatKeyCombo(combo, 'win'), combo].some((text) => plain(text) === key)),
  )
  if (byKey.length) return byKey
  const words = query.split(/\s+/)
  return rows.filter(({ keys, label, reason = '', section }) => {
    const text = [label, section, reason, ...keys.map((combo) => formatKeyCombo(combo, platform))].join(' ').toLowerCase()
    // All words must occur, in whatever order, so "front paste" finds Paste in Front.
    return words.every((word) => text.includes(word))
  })
}
