// What each key means in the studio: the default keys, and over them those that the user chose.
import { isObject } from '../../../../shared/records/common.ts'
import { commandById } from '../core/registry.ts'
import { type DrawTool, drawToolById, listDrawTools } from '../tools/registry.ts'
import { APP_KEPT_KEYS, DEFAULT_COMMAND_KEYS, RESERVED_ILLUSTRATOR_KEYS } from './defaultKeys.ts'
import { type DrawKeyEvent, formatKeyCombo, type KeyCombo, keyComboOf, parseKeyCombo, toolKeyCombo } from './keyCombo.ts'

/**
 * Only a command carries `prevent`: a default has it true when its table entry holds a second
 * element, a chosen key has it true at once.
 */
export type KeyBinding = { kind: 'command'; id: string; prevent: boolean } | { kind: 'tool'; id: string }
/**
 * The answer for a combo known only to the reserved table. `key` is the combo that matched, which
 * may hold fewer modifiers than were pressed.
 */
export interface ReservedKey {
  kind: 'reserved'
  key: KeyCombo
  id: string
  label: string
}
type Chosen = Readonly<Record<string, KeyCombo | null>>
/** An entry takes the place of all default keys; null leaves none. */
export interface KeyOverrides {
  commands: Chosen
  tools: Chosen
}

const STORED = 'ombrix.draw.keys'
const listeners = new Set<() => void>()
/**
 * Both are caches, filled at first use. `saveKeyOverrides` replaces the first and drops the
 * second, so a change that goes round it leaves old bindings in use.
 */
let overrides: KeyOverrides | undefined
let bindings: ReadonlyMap<KeyCombo, KeyBinding> | undefined

/**
 * Drops bad entries one by one, so a number, an empty text or one of 40 characters or more does
 * not cost the user the other keys. Null stays, since it means that the key was taken away.
 */
const readChosen = (raw: unknown): Chosen =>
  Object.fromEntries(
    Object.entries(isObject(raw) ? raw : {}).filter((entry): entry is [string, KeyCombo | null] => {
      const [, key] = entry
      return key === null || (typeof key === 'string' && key !== '' && key.length < 40)
    }),
  )
export function readKeyOverrides(): KeyOverrides {
  if (overrides) return overrides
  let raw: unknown
  // Reading the storage and parsing the text can both throw. Either failure ends as no overrides,
  // just as a missing entry does through the text 'null'.
  try {
    raw = JSON.parse(localStorage.getItem(STORED) ?? 'null')
  } catch {
    raw = null
  }
  const stored = isObject(raw) ? raw : {}
  overrides = { commands: readChosen(stored.commands), tools: readChosen(stored.tools) }
  return overrides
}
export function saveKeyOverrides(next: KeyOverrides): void {
  // Memory goes first and the listeners last: they read the overrides again and must find the new
  // ones. If storing fails, the choice still holds until the page is loaded anew.
  overrides = next
  bindings = undefined
  try {
    localStorage.setItem(STORED, JSON.stringify(next))
  } catch (error) {
    console.warn('[draw] the chosen keys could not be stored', error)
  }
  for (const listener of listeners) listener()
}
export function onKeyMapChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/**
 * Later steps win over earlier ones: default commands, default tools on keys still free, chosen
 * commands, chosen tools. Setting a combo that is already in the map keeps its old place, which
 * decides what `commandKeys` lists first.
 */
function buildBindings(tools: readonly DrawTool[], { commands, tools: chosen }: KeyOverrides): ReadonlyMap<KeyCombo, KeyBinding> {
  const made = new Map<KeyCombo, KeyBinding>()
  // Asks whether an entry exists, not what it holds: null must also remove the defaults. The key
  // that this frees can then go to a tool in the next loop.
  for (const [combo, [id, prevent]] of Object.entries(DEFAULT_COMMAND_KEYS))
    if (!Object.hasOwn(commands, id)) made.set(combo, { kind: 'command', id, prevent: prevent !== undefined })
  for (const { id, key } of tools) {
    const combo = toolKeyCombo(key)
    if (combo && !Object.hasOwn(chosen, id) && !made.has(combo)) made.set(combo, { kind: 'tool', id })
  }
  for (const [id, combo] of Object.entries(commands)) if (combo) made.set(combo, { kind: 'command', id, prevent: true })
  for (const [id, combo] of Object.entries(chosen)) if (combo) made.set(combo, { kind: 'tool', id })
  return made
}
/**
 * With either argument the map is built afresh and the cache is neither read nor written.
 */
export function drawKeyBindings(tools?: readonly DrawTool[], given?: KeyOverrides): ReadonlyMap<KeyCombo, KeyBinding> {
  if (tools || given) return buildBindings(tools ?? listDrawTools(), given ?? readKeyOverrides())
  bindings ??= buildBindings(listDrawTools(), readKeyOverrides())
  return bindings
}

/** Keys that also act while Alt is held, as arrows and tools do. */
const ALSO_WITH_ALT = /^(?:left|right|up|down|delete|backspace|escape|[a-z])$/

/**
 * Tries the exact combo first, then ones with fewer modifiers: Shift and the left arrow give
 * "shift+left", then "left". `mod` is not dropped. A reserved exact combo wins over a binding of a
 * shorter one, as both tables are asked before the next candidate.
 */
export function resolveDrawKey(event: DrawKeyEvent): KeyBinding | ReservedKey | undefined {
  const candidates = [keyComboOf(event)]
  if (event.shiftKey) candidates.push(keyComboOf(event, { shift: false }))
  if (event.altKey && ALSO_WITH_ALT.test(parseKeyCombo(candidates[0] as string).key)) {
    candidates.push(keyComboOf(event, { alt: false }))
    if (event.shiftKey) candidates.push(keyComboOf(event, { alt: false, shift: false }))
  }
  for (const combo of candidates) {
    const binding = drawKeyBindings().get(combo)
    if (binding) return binding
    const reserved = Object.hasOwn(RESERVED_ILLUSTRATOR_KEYS, combo) ? RESERVED_ILLUSTRATOR_KEYS[combo] : undefined
    if (!reserved) continue
    const [id, label] = reserved
    const toolId = id.startsWith('tool:') ? id.slice(5) : ''
    // A reserved key whose tool is registered works as that tool's key, unless the user has an
    // entry for the tool, even null.
    if (toolId && drawToolById(toolId) && !Object.hasOwn(readKeyOverrides().tools, toolId)) return { kind: 'tool', id: toolId }
    return { kind: 'reserved', key: combo, id, label }
  }
  return undefined
}

const NO_KEYS = new Set(['', 'meta', 'control', 'alt', 'shift', 'os', 'capslock', 'dead', 'process', 'unidentified'])
export function checkKeyAssignment(
  kind: 'tool' | 'command',
  id: string,
  combo: KeyCombo,
  describe: (binding: KeyBinding) => string,
): { error?: string; note?: string } {
  const { alt, key, mod } = parseKeyCombo(combo)
  const shown = formatKeyCombo(combo)
  if (NO_KEYS.has(key)) return { error: 'Press a key together with any modifiers.' }
  if (APP_KEPT_KEYS.has(combo)) return { error: `${shown} is kept for the app and cannot be remapped.` }
  if (kind === 'tool' && (mod || alt)) return { error: 'Tool keys are a single key, or Shift with a key, as in Illustrator.' }
  const holder = drawKeyBindings().get(combo)
  // A holder that is this same action is no clash, so its present key may be pressed again.
  if (holder && (holder.kind !== kind || holder.id !== id)) return { error: `${shown} is already used by ${describe(holder)}.` }
  const reserved = Object.hasOwn(RESERVED_ILLUSTRATOR_KEYS, combo) ? RESERVED_ILLUSTRATOR_KEYS[combo] : undefined
  return reserved ? { note: `Illustrator uses ${shown} for ${reserved[1]}, which OmbrixDraw does not have yet.` } : {}
}
export function describeBinding(binding: KeyBinding): string {
  const known = binding.kind === 'tool' ? drawToolById(binding.id) : commandById(binding.id)
  return known?.label ?? binding.id
}

/**
 * Lists several combos when a command has several defaults, but at most one once the user has
 * chosen.
 */
export const commandKeys = (id: string): KeyCombo[] =>
  [...drawKeyBindings()].flatMap(([combo, binding]) => (binding.kind === 'command' && binding.id === id ? [combo] : []))
/** For menus, strips and tooltips. */
export function commandKeyLabel(id: string): string | undefined {
  const [first] = commandKeys(id)
  return first && formatKeyCombo(first)
}
export function toolKey(id: string): KeyCombo | undefined {
  for (const [combo, binding] of drawKeyBindings()) if (binding.kind === 'tool' && binding.id === id) return combo
  return undefined
}
/** Assigns a key or none. One that is the only default needs no entry. */
export function assignKey(kind: 'tool' | 'command', id: string, combo: KeyCombo | null): void {
  const now = readKeyOverrides()
  const field = kind === 'tool' ? 'tools' : 'commands'
  const usual = defaultKeysOf(kind, id)
  const { [id]: _, ...others } = now[field]
  // With one default, choosing it again removes the entry; with none, null does. With two
  // defaults, choosing one of them is stored, because that takes the other away.
  const isUsual = usual.length <= 1 && combo === (usual[0] ?? null)
  saveKeyOverrides({ ...now, [field]: isUsual ? others : { ...others, [id]: combo } })
}
/**
 * Looks at the defaults alone, whatever the user has chosen.
 */
export function defaultKeysOf(kind: 'tool' | 'command', id: string): KeyCombo[] {
  if (kind === 'command') return Object.entries(DEFAULT_COMMAND_KEYS).flatMap(([combo, [own]]) => (own === id ? [combo] : []))
  const combo = toolKeyCombo(drawToolById(id)?.key)
  return combo ? [combo] : []
}
/** Back to what the studio begins with. */
export function resetKey(kind: 'tool' | 'command', id: string): void {
  const now = readKeyOverrides()
  const field = kind === 'tool' ? 'tools' : 'commands'
  const { [id]: _, ...others } = now[field]
  saveKeyOverrides({ ...now, [field]: others })
}
