// What a button of a TapBoard can do: the kinds with their words, their first form, and the check of anything that claims to be one.
import { isObject } from '../records/common.ts'
import type { TapBoardAction, TapBoardModifier, TapBoardStep } from '../records/tapBoard.ts'

/**
 * Taken from the union itself, so a kind added there is accepted here without a second list to
 * keep up.
 */
export type TapBoardActionType = TapBoardAction['type']
export interface ActionKind {
  value: TapBoardActionType
  label: string
  hint: string
  icon: string
}

/**
 * deck.ts looks here for a stored action that readAction refused: a type in this list begins anew
 * with its default, and a type missing from it is kept as it was stored. A new kind therefore
 * needs its row here as well as its case in readStep.
 */
export const ACTION_KINDS: readonly ActionKind[] = [
  { value: 'open-app', label: 'Open app', hint: 'Launch any app installed on this machine', icon: 'launch' },
  { value: 'open-url', label: 'Open URL', hint: 'Open a website in your default browser', icon: 'language' },
  { value: 'key-combo', label: 'Keyboard shortcut', hint: 'Send a hotkey like ⌘⇧T', icon: 'keyboard' },
  { value: 'type-text', label: 'Type text', hint: 'Type a string at the cursor', icon: 'text_fields' },
  { value: 'media-key', label: 'Media control', hint: 'Play, pause, next, previous, volume', icon: 'music_note' },
  { value: 'set-volume', label: 'Set volume', hint: 'Set system volume to a specific level', icon: 'volume_up' },
  { value: 'run-shell', label: 'Shell command', hint: 'Run a command in your shell (advanced)', icon: 'terminal' },
  { value: 'delay', label: 'Delay', hint: 'Pause before the next step (multi-step only)', icon: 'hourglass_empty' },
  { value: 'multi-step', label: 'Multi-step macro', hint: 'Chain several actions in sequence', icon: 'auto_awesome' },
]

/**
 * Also the list of modifiers that readStep lets through; a value without a row here is dropped
 * from a shortcut.
 */
export const MODIFIER_KEYS: readonly { value: TapBoardModifier; glyph: string }[] = [
  { value: 'cmd', glyph: '⌘' },
  { value: 'shift', glyph: '⇧' },
  { value: 'option', glyph: '⌥' },
  { value: 'control', glyph: '⌃' },
  { value: 'fn', glyph: 'fn' },
]

export const MEDIA_KEYS = ['play-pause', 'next', 'previous', 'volume-up', 'volume-down', 'mute'] as const
export const USUAL_COMMAND_MS = 10_000
/**
 * The upper bound holds for both a command's time limit and a delay; the lower one is for commands
 * alone, since a delay may be 0.
 */
export const [LEAST_COMMAND_MS, MOST_MS] = [500, 60_000]

/**
 * Builds a new object on each call, so two buttons do not share one modifiers or steps array. Deck
 * reading falls back to it too, when an action of a known kind has unusable fields.
 */
export function defaultActionFor(type: TapBoardActionType): TapBoardAction {
  switch (type) {
    case 'open-app':
      return { type, target: '' }
    case 'open-url':
      return { type, url: 'https://' }
    case 'key-combo':
      return { type, key: '', modifiers: [] }
    case 'type-text':
      return { type, text: '' }
    case 'media-key':
      return { type, key: 'play-pause' }
    case 'set-volume':
      return { type, level: 50 }
    case 'run-shell':
      return { type, command: '', timeoutMs: USUAL_COMMAND_MS }
    case 'delay':
      return { type, ms: 200 }
    case 'multi-step':
      return { type, steps: [] }
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'
/**
 * Rounds first and then clamps: with bounds 0 and 100, 49.6 gives 50 and 130 gives 100. Null means
 * that it was no finite number at all, so the text "50" is refused and not converted.
 */
const within = (value: unknown, least: number, most: number): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(least, Math.round(value))) : null

/**
 * Copies the checked fields into a new object, so further fields of the input are lost. A
 * multi-step falls to the default and gives null, which keeps macros from nesting.
 */
function readStep(value: unknown): TapBoardStep | null {
  if (!isObject(value)) return null
  const { type, target, url, key, modifiers, text, level, command, timeoutMs, ms } = value
  switch (type) {
    case 'open-app':
      return isText(target) ? { type, target } : null
    case 'open-url':
      return isText(url) ? { type, url } : null
    case 'key-combo': {
      // Filtering the known list, not the input, drops unknown names and doubles at once; the sort
      // then brings back the input's order. From shift, cmd, shift, hyper the filter gives cmd,
      // shift, and the sort by first position gives shift, cmd. Without an array the list is
      // empty, and the sort has nothing to compare.
      const known = Array.isArray(modifiers) ? MODIFIER_KEYS.filter((one) => modifiers.includes(one.value)).map((one) => one.value) : []
      // The order in which they were chosen is shown again.
      known.sort((a, b) => (modifiers as unknown[]).indexOf(a) - (modifiers as unknown[]).indexOf(b))
      return isText(key) ? { type, key, modifiers: known } : null
    }
    case 'type-text':
      return isText(text) ? { type, text } : null
    case 'media-key': {
      const known = MEDIA_KEYS.find((one) => one === key)
      return known ? { type, key: known } : null
    }
    case 'set-volume': {
      const loud = within(level, 0, 100)
      return loud === null ? null : { type, level: loud }
    }
    case 'run-shell':
      // A bad time limit does not cost the action, unlike a bad level or delay: a missing one
      // becomes 10000, while 100 is raised to 500.
      return isText(command) ? { type, command, timeoutMs: within(timeoutMs, LEAST_COMMAND_MS, MOST_MS) ?? USUAL_COMMAND_MS } : null
    case 'delay': {
      const pause = within(ms, 0, MOST_MS)
      return pause === null ? null : { type, ms: pause }
    }
    default:
      return null
  }
}

/** Null when it is none that this version can do; steps that it cannot do make the whole impossible. */
export function readAction(value: unknown): TapBoardAction | null {
  if (!isObject(value) || value.type !== 'multi-step') return readStep(value)
  if (!Array.isArray(value.steps)) return null
  const steps = value.steps.map(readStep)
  // The check for null decides; the filter after it removes nothing and just narrows the type. An
  // empty list passes as a macro without steps, so callers that need steps must look for
  // themselves.
  return steps.includes(null) ? null : { type: 'multi-step', steps: steps.filter((step) => step !== null) }
}

/**
 * With always set, the ellipsis follows even a text that fits, as in type "hi…"; otherwise it
 * marks a cut.
 */
const typed = (text: string, most: number, always: boolean) => `type "${text.slice(0, most)}${always || text.length > most ? '…' : ''}"`

/** For lists of buttons. */
export function shortSummary(action: TapBoardAction): string {
  switch (action.type) {
    case 'open-app':
      return `open ${action.target || '?'}`
    case 'open-url':
      return action.url
    case 'type-text':
      return typed(action.text, 20, true)
    case 'media-key':
      return action.key
    case 'set-volume':
      return `vol ${action.level}%`
    case 'run-shell':
      return 'shell'
    case 'multi-step':
      return `${action.steps.length}-step`
    default:
      return summary(action)
  }
}

export function summary(action: TapBoardAction): string {
  switch (action.type) {
    case 'open-app':
      return `open ${action.target || '(app)'}`
    case 'open-url':
      return `open ${action.url}`
    case 'key-combo':
      return [...action.modifiers, action.key].join('+')
    case 'type-text':
      return typed(action.text, 30, false)
    case 'media-key':
      return `media: ${action.key}`
    case 'set-volume':
      return `volume → ${action.level}%`
    case 'run-shell':
      return `shell: ${action.command.slice(0, 30)}…`
    case 'delay':
      return `wait ${action.ms}ms`
    case 'multi-step':
      // Each step is described by this same method, so copy, pause and paste reads "3-step: cmd+c
      // → wait 50ms → cmd+v".
      return `${action.steps.length}-step: ${action.steps.map(summary).join(' → ')}`
  }
}
