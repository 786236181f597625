// Warns when a button would press keys that the system uses itself, or that another button presses already.
import type { TapBoardAction } from '../records/tapBoard.ts'
import type { TapBoardConfig } from './deck.ts'

type Combo = Extract<TapBoardAction, { type: 'key-combo' }>
type Tier = 'reserved' | 'standard'
/**
 * The message is empty exactly when the tier is ok.
 */
export interface SystemCheck {
  tier: Tier | 'ok'
  message: string
}
/**
 * The fields about the other button exist on a duplicate alone, so the tier has to be checked
 * before they are read.
 */
export type DuplicateCheck =
  { tier: 'ok'; message: '' } | { tier: 'duplicate'; message: string; collidesWithButtonId: string; collidesWithLabel: string }

/**
 * The last word is the key and those before it are modifiers: "cmd shift 4" gives cmd and shift
 * with the key 4. As the row is split at blanks, the space bar has to be written out as "space".
 */
const shortcuts = (tier: Tier, rows: readonly (readonly [keys: string, name: string])[]) =>
  rows.map(([keys, name]) => {
    const parts = keys.split(' ')
    return { modifiers: parts.slice(0, -1), key: parts.at(-1) ?? '', name, tier }
  })

/**
 * Rows may name modifiers in whatever order, but a combination should stand here once: in the
 * lookup below, a later row replaces an earlier one with the same keys.
 */
export const SYSTEM_SHORTCUTS = [
  ...shortcuts('reserved', [
    ['cmd q', 'Quit application'],
    ['cmd w', 'Close window'],
    ['cmd m', 'Minimize window'],
    ['cmd h', 'Hide application'],
    ['cmd tab', 'App switcher'],
    ['cmd space', 'Spotlight search'],
    ['cmd option esc', 'Force Quit'],
    ['cmd control q', 'Lock screen'],
    ['cmd control f', 'Toggle fullscreen'],
    ['cmd shift q', 'Log out'],
  ]),
  ...shortcuts('standard', [
    ['cmd c', 'Copy'],
    ['cmd v', 'Paste'],
    ['cmd x', 'Cut'],
    ['cmd z', 'Undo'],
    ['cmd shift z', 'Redo'],
    ['cmd a', 'Select all'],
    ['cmd s', 'Save'],
    ['cmd f', 'Find'],
    ['cmd p', 'Print'],
    ['cmd n', 'New window'],
    ['cmd t', 'New tab'],
    ['cmd shift t', 'Reopen closed tab'],
    ['cmd shift 3', 'Screenshot full screen'],
    ['cmd shift 4', 'Screenshot region'],
    ['cmd shift 5', 'Screenshot toolbar'],
    ['control arrow-up', 'Mission Control'],
    ['control arrow-down', 'App windows'],
    ['control arrow-left', 'Previous space'],
    ['control arrow-right', 'Next space'],
    ['cmd r', 'Reload page'],
    ['cmd l', 'Focus address bar'],
    ['cmd shift r', 'Hard reload'],
  ]),
]

/**
 * Looked up after lowercasing, so the names on the left must be in lower case.
 */
const OTHER_NAMES: Readonly<Record<string, string>> = { esc: 'escape', return: 'enter', backspace: 'delete', ' ': 'space' }
/**
 * Gives one text for equal combinations, whatever the order, doubles or case: shift, cmd and T
 * become cmd+shift::t. A lone blank is kept from trim, which would leave an empty key instead of
 * the space bar.
 */
function shortcutKey({ modifiers, key }: { modifiers: readonly string[]; key: string }): string {
  const name = key === ' ' ? key : key.trim().toLowerCase()
  return `${[...new Set(modifiers)].sort().join('+')}::${Object.hasOwn(OTHER_NAMES, name) ? OTHER_NAMES[name] : name}`
}
/**
 * Built with the same function that the lookups use, so the row with "esc" also matches a button
 * whose key is "Escape".
 */
const bySystem = new Map(SYSTEM_SHORTCUTS.map((shortcut) => [shortcutKey(shortcut), shortcut]))

export function checkSystemShortcut(combo: Combo): SystemCheck {
  const known = bySystem.get(shortcutKey(combo))
  if (!known) return { tier: 'ok', message: '' }
  const { name, tier } = known
  const message =
    tier === 'reserved'
      ? `${name} is a critical macOS shortcut. Putting this on your deck will trigger ${name} every time you press it — you usually want that to live on the keyboard.`
      : `${name} — this is a widely-used standard shortcut. Putting it on the deck means one tap fires it; that's exactly what most users want.`
  return { tier, message }
}

/**
 * A macro counts with each of its shortcuts; an action of another kind gives an empty list, and so
 * no warnings.
 */
function combosOf(action: TapBoardAction): Combo[] {
  const steps = action.type === 'multi-step' ? action.steps : [action]
  return steps.filter((step) => step.type === 'key-combo')
}

/**
 * Stops at the first button that matches. Pass the id of the button being edited, or its own
 * stored version is reported as the duplicate.
 */
export function findDuplicateShortcut(combo: Combo, { pages }: TapBoardConfig, skipButtonId?: string): DuplicateCheck {
  const wanted = shortcutKey(combo)
  for (const { buttons } of Object.values(pages))
    for (const button of Object.values(buttons)) {
      if (button.id === skipButtonId || button.kind !== 'action') continue
      if (!combosOf(button.action).some((other) => shortcutKey(other) === wanted)) continue
      const label = button.label || '(unnamed)'
      const message = `"${label}" already uses this shortcut. Two buttons firing the same keys is usually a sign one was a mistake.`
      return { tier: 'duplicate', message, collidesWithButtonId: button.id, collidesWithLabel: label }
    }
  return { tier: 'ok', message: '' }
}

/**
 * Despite its name, reserved can also hold a check of the standard tier, so read its tier before
 * choosing how to warn.
 */
export interface ShortcutConflicts {
  reserved: SystemCheck | null
  duplicate: DuplicateCheck | null
}
export function shortcutConflicts(action: TapBoardAction, deck: TapBoardConfig, skipButtonId?: string): ShortcutConflicts {
  const found: ShortcutConflicts = { reserved: null, duplicate: null }
  for (const combo of combosOf(action)) {
    const system = checkSystemShortcut(combo)
    // The first reserved hit stays, and it displaces a standard one; a standard hit is taken just
    // while nothing is there. For a macro of cmd+c, cmd+q and cmd+w, Copy is noted first, Quit
    // replaces it, and Close window changes nothing.
    if (system.tier === 'reserved' ? found.reserved?.tier !== 'reserved' : system.tier !== 'ok' && !found.reserved) found.reserved = system
    const duplicate = findDuplicateShortcut(combo, deck, skipButtonId)
    // Here the last one found stays, unlike the system check above.
    if (duplicate.tier === 'duplicate') found.duplicate = duplicate
  }
  return found
}
