// Keystrokes for the program that the user worked in before.
import type { TapBoardModifier } from '../../shared/records/tapBoard.ts'
import { focusPreviousApp } from './frontProgram.ts'
import { runScript } from './script.ts'

// biome-ignore format: one row a group of keys
const KEY_CODES: Readonly<Record<string, number>> = {
  enter: 36, return: 36, tab: 48, space: 49, delete: 51, backspace: 51, escape: 53,
  'arrow-left': 123, 'arrow-right': 124, 'arrow-down': 125, 'arrow-up': 126,
  home: 115, end: 119, 'page-up': 116, 'page-down': 121,
  f1: 122, f2: 120, f3: 99, f4: 118, f5: 96, f6: 97, f7: 98, f8: 100, f9: 101, f10: 109, f11: 103, f12: 111,
}
const MODIFIERS: Readonly<Record<TapBoardModifier, string>> = {
  cmd: 'command down',
  shift: 'shift down',
  option: 'option down',
  control: 'control down',
  fn: 'function down',
}

/**
 * ['cmd', 'shift'] gives " using {command down, shift down}". Unknown names are dropped, and with
 * none left the clause is empty, because empty braces are not wanted in the script.
 */
export function modifiersClause(modifiers: readonly string[]): string {
  const known = modifiers.flatMap((name) => (Object.hasOwn(MODIFIERS, name) ? [MODIFIERS[name as TapBoardModifier]] : []))
  return known.length ? ` using {${known.join(', ')}}` : ''
}

/** The script and its one word. */
export function keyScript(key: string, modifiers: readonly string[]): [script: string, word: string] {
  const name = key.toLowerCase()
  const code = Object.hasOwn(KEY_CODES, name) ? KEY_CODES[name] : undefined
  // "Enter" is found as enter and sent as code 36. A key outside the table is sent as its first
  // character in its original case; spreading splits by code point, so an emoji is not cut in
  // half.
  const [what, word] =
    code === undefined ? ['keystroke (item 1 of argv)', [...key][0] ?? ''] : ['key code (item 1 of argv as integer)', String(code)]
  return [`tell application "System Events" to ${what}${modifiersClause(modifiers)}`, word]
}

export async function pressKey(key: string, modifiers: readonly string[]): Promise<void> {
  if (!key) throw new Error('Key is empty.')
  // Has to finish before the key is sent. It throws when no other program came to the front, and
  // then nothing is pressed.
  await focusPreviousApp()
  const [script, word] = keyScript(key, modifiers)
  await runScript(script, [word])
}

export async function typeText(text: string): Promise<void> {
  if (!text) return
  await focusPreviousApp()
  // Return is pressed between lines, not after the last: "a\n\nb" types a, Return, Return, b. The
  // program is brought forward once, before the first line.
  for (const [k, line] of text.split('\n').entries()) {
    if (k) await runScript('tell application "System Events" to key code 36')
    if (line) await runScript('tell application "System Events" to keystroke (item 1 of argv)', [line])
  }
}
