// A key with what is held beside it, as a text: "shift+mod+k". Equal keys always give equal texts, and stored ones stay readable.
import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'

export type KeyCombo = string
export interface DrawKeyEvent {
  key: string
  code: string
  metaKey: boolean
  ctrlKey: boolean
  shiftKey: boolean
  altKey: boolean
  /** Typed into a field, and whether that is one of the studio's own. */
  inField: boolean
  inStudioField: boolean
  preventDefault(): void
}
type KeyPress = Pick<DrawKeyEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>

// Shift and Alt make other characters of a key, so digits and signs go by their place.
const PLACES: Readonly<Record<string, string>> = {
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Minus: '-',
  Equal: '=',
  Backquote: '`',
  NumpadAdd: '=',
  NumpadSubtract: '-',
}
const NAMES: Readonly<Record<string, string>> = {
  ' ': 'space',
  arrowleft: 'left',
  arrowright: 'right',
  arrowup: 'up',
  arrowdown: 'down',
  '+': '=',
}

function keyNameOf({ altKey, code, key, shiftKey }: KeyPress): string {
  const name = key.toLowerCase()
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1]
  if (digit !== undefined) return digit
  if (PLACES[code] && (shiftKey || altKey || code.startsWith('Numpad'))) return PLACES[code]
  // With Alt a letter may write another sign.
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  if (letter && altKey && !/^[a-z]$/.test(name)) return letter.toLowerCase()
  return NAMES[name] ?? name
}

const ORDER = ['alt', 'shift', 'mod'] as const
export interface ParsedCombo {
  key: string
  mod: boolean
  alt: boolean
  shift: boolean
}
const comboText = (parsed: ParsedCombo): KeyCombo => [...ORDER.filter((name) => parsed[name]), parsed.key].join('+')

export function keyComboOf(event: KeyPress, as: { shift?: false; alt?: false } = {}): KeyCombo {
  const mod = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
  return comboText({ key: keyNameOf(event), mod, alt: as.alt ?? event.altKey, shift: as.shift ?? event.shiftKey })
}
export function parseKeyCombo(combo: KeyCombo): ParsedCombo {
  const parts = combo.split('+')
  const key = parts.pop() ?? ''
  return { key, mod: parts.includes('mod'), alt: parts.includes('alt'), shift: parts.includes('shift') }
}
/** As the platform writes it. */
export function formatKeyCombo(combo: KeyCombo, platform?: 'mac' | 'win'): string {
  const { alt, key, mod, shift } = parseKeyCombo(combo)
  const held = [alt && 'alt', shift && 'shift', mod && 'mod'].filter((name) => name !== false)
  return shortcutLabel([...held, key === '=' && !mod ? 'plus' : key], platform ?? api.platform)
}
/** The default key of a tool: one character, or "Shift+" and one. */
export function toolKeyCombo(text: string | undefined): KeyCombo | undefined {
  const match = /^(Shift\+)?(\S)$/i.exec(text ?? '')
  if (!match?.[2]) return undefined
  const key = match[2].toLowerCase()
  return comboText({ key: NAMES[key] ?? key, mod: false, alt: false, shift: !!match[1] })
}
