// How wide a text is in a cell, told without laying it out. A number must never lose digits at the edge: people would read another one.
import type { CellFormat } from '../../../../shared/sheets/body.ts'
import { textWidth as widthInFont } from '../../lib/textWidth.ts'
import type { CellLook } from './painter.ts'

/** Left and right of the text in a cell. */
export const CELL_PADDING = 12
const BOLD = 650
const WIDEST_DIGIT = 10
const TOO_WIDE = '###'

export function textWidth(text: string, format: CellFormat = {}): number {
  const body = getComputedStyle(document.documentElement).getPropertyValue('--type-body').trim()
  // Weight, size, perhaps a height, family.
  const [, weight = '400', size = '13px', family = 'sans-serif'] = /^(\S+) (\S+)(?: ?\/ ?\S+)? (.+)$/.exec(body) ?? []
  const face = format.fontFamily ? `"${format.fontFamily}", ${family}` : family
  const font = `${format.italic ? 'italic ' : ''}${format.bold ? BOLD : weight} ${size} ${face}`
  // In cells every digit is as wide as a zero.
  return widthInFont(text.replace(/\d/g, '0'), font)
}

/** What is written in a cell of that width: the text, or a sign that its number has no room. */
export function fittingText({ text, isNumber, format, icon, choices }: CellLook, width: number): string {
  if (!isNumber || text.length * WIDEST_DIGIT + CELL_PADDING < width) return text
  const room = width - CELL_PADDING - (choices ? 16 : 0) - (icon ? 16 : 0)
  return textWidth(text, format) > room ? TOO_WIDE : text
}
