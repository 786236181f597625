// One command of an editor. Menu bar, strips, rail, context menus and the list of shortcuts are all made from it,
// so that a label, a key and the reason why something is off are written once.
import { type CommandId, MENU, type MenuCommand, shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import type { ContextMenuItem, MenuAction } from '../../lib/menu/items.ts'
import { isAtPlace } from '../../lib/shortcuts/keyPlace.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import type { OfficeMenuItem } from './types.ts'

export interface EditorCommand {
  /** The editor's prefix, then words: "doc-find-replace". */
  id: string
  label: string
  /** For menus that give the context already. */
  shortLabel?: string
  barLabel?: string
  icon?: string
  group?: string
  /** Further words under which a search finds it. */
  keywords?: string
  /** Modifiers first, the key last. The editor binds them; here they are shown. */
  keys?: readonly string[]
  otherKeys?: readonly string[]
  checked?: () => boolean
  enabled?: () => boolean
  /** The whole sentence that says why it is off. */
  reason?: () => string | undefined
  danger?: boolean
  run: () => unknown
}

export const READ_ONLY_REASON = 'This is read-only, so it cannot be changed here.'

type Overrides = Partial<Omit<EditorCommand, 'id' | 'run'>>

/** A command whose words, keys and icon are those of the shared catalogue. */
export function verbCommand(id: string, verb: CommandId, run: () => unknown, overrides: Overrides = {}): EditorCommand {
  const { label, keys, otherKeys, icon }: MenuCommand = MENU[verb]
  return { id, label, ...(keys && { keys }), ...(otherKeys && { otherKeys }), ...(icon && { icon }), run, ...overrides }
}

/** Off while read-only; otherwise the condition decides, and without one it is always on. */
export function readOnlyGate(
  readOnly: boolean,
  condition?: { enabled?: () => boolean; reason?: () => string | undefined },
): { enabled: () => boolean; reason: () => string | undefined } {
  if (readOnly) return { enabled: () => false, reason: () => READ_ONLY_REASON }
  return { enabled: condition?.enabled ?? (() => true), reason: condition?.reason ?? (() => undefined) }
}

export const isOn = (command: EditorCommand): boolean => command.enabled?.() ?? true

/** Runs it unless it is off. */
export function runCommand(command: EditorCommand | undefined): boolean {
  if (!command || !isOn(command)) return false
  command.run()
  return true
}

export function commandKeys(command: EditorCommand): readonly string[] | undefined {
  return api.platform === 'darwin' ? command.keys : (command.otherKeys ?? command.keys)
}

export function commandShortcut(command: EditorCommand): string | undefined {
  const keys = commandKeys(command)
  return keys && shortcutLabel(keys, api.platform)
}

/** The registry of an editor, in the order given. A repeated id is a fault of the program. */
export function commandRegistry(name: string, list: readonly EditorCommand[]): ReadonlyMap<string, EditorCommand> {
  const registry = new Map<string, EditorCommand>()
  for (const command of list) {
    if (registry.has(command.id)) throw new Error(`${name}: duplicate id "${command.id}"`)
    registry.set(command.id, command)
  }
  return registry
}

function menuItem(command: EditorCommand, label: string): OfficeMenuItem {
  const off = !isOn(command)
  const shortcut = commandShortcut(command)
  const hint = off ? command.reason?.() : undefined
  return {
    kind: 'item',
    label,
    ...(command.icon && { icon: command.icon }),
    ...(shortcut && { shortcut }),
    ...(command.checked && { active: command.checked() }),
    ...(off && { disabled: true }),
    ...(hint && { hint }),
    ...(command.danger && { danger: true }),
    run: command.run,
  }
}
export const commandMenuItem = (command: EditorCommand) => menuItem(command, command.label)
export const commandShortMenuItem = (command: EditorCommand) => menuItem(command, command.shortLabel ?? command.label)

/** The row of a context menu. Whoever turns a command off says why: a row that is merely grey helps nobody. */
export function buildContextRow(command: EditorCommand, extras: Partial<MenuAction> = {}): MenuAction {
  const off = !isOn(command)
  const hint = off ? command.reason?.() : undefined
  if (off && !hint && import.meta.env.DEV) throw new Error(`ctxRow: "${command.id}" is disabled without a reason`)
  const shortcut = commandShortcut(command)
  return {
    label: command.label,
    ...(shortcut && { shortcut }),
    ...(command.icon && { icon: command.icon }),
    onClick: command.run,
    testid: `ctx-${command.id}`,
    ...(off && { disabled: true }),
    ...(hint && { hint }),
    ...(command.checked && { checked: command.checked() }),
    ...(command.danger && { danger: true }),
    ...extras,
  }
}

const MODIFIERS = new Set(['mod', 'ctrl', 'alt', 'shift'])
const KEY_NAMES: Readonly<Record<string, string>> = {
  left: 'arrowleft',
  right: 'arrowright',
  up: 'arrowup',
  down: 'arrowdown',
  space: ' ',
  plus: '+',
  minus: '-',
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** Whether a key press is that shortcut. Shift and Alt change what a key writes, so the key's place counts as well. */
export function matchesKeys(keys: readonly string[], event: KeyPress): boolean {
  const onMac = api.platform === 'darwin'
  const held = new Set(keys.filter((key) => MODIFIERS.has(key)))
  const key = keys.find((name) => !MODIFIERS.has(name))?.toLowerCase()
  if (!key) return false
  const wantsCtrl = held.has('ctrl') || (!onMac && held.has('mod'))
  const wantsMeta = onMac && held.has('mod')
  if (event.ctrlKey !== wantsCtrl || event.metaKey !== wantsMeta) return false
  if (event.altKey !== held.has('alt') || event.shiftKey !== held.has('shift')) return false
  const places: Readonly<Record<string, string>> = { '[': 'BracketLeft', ']': 'BracketRight', '/': 'Slash', '\\': 'Backslash' }
  const place = places[key] ?? (/^\d$/.test(key) ? `Digit${key}` : key.length > 1 ? key : `Key${key}`)
  return event.key.toLowerCase() === (KEY_NAMES[key] ?? key) || ((held.size > 0 || key.length > 1) && isAtPlace(event, place))
}

/**
 * Runs the command whose keys were pressed; true when there was one. With nothing to undo as well: the browser would take back what was
 * typed last in some field, such as the document's name, and go there.
 */
export function runCommandShortcut(commands: Iterable<EditorCommand>, event: KeyPress): boolean {
  for (const command of commands) {
    const keys = commandKeys(command)
    if (keys && matchesKeys(keys, event)) return runCommand(command) || undoKeyIntent(event) !== null
  }
  return false
}

/** Also for a command that is off now: nothing around the editor, such as a desk, may answer its key instead. */
export function isCommandShortcut(commands: Iterable<EditorCommand>, event: KeyPress): boolean {
  for (const command of commands) {
    const keys = commandKeys(command)
    if (keys && matchesKeys(keys, event)) return true
  }
  return false
}

export { joinMenuGroups } from '../../lib/menu/items.ts'
export type { ContextMenuItem, MenuAction }
