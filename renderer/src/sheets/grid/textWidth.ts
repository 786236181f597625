// How wide a text is in a cell, told without laying it out. A number must never lose digits at the edge: people would read another one.
import type { CellFormat } from '../../../../shared/sheets/body.ts'
import { plainNumber, roundDecimals } from '../../../../shared/sheets/numbers.ts'
import { textWidth as widthInFont } from '../../lib/textWidth.ts'
import type { CellLook } from './painter.ts'

/** Left and right of the text in a cell. */
export const CELL_PADDING = 12
const BOLD = 650
const WIDEST_DIGIT = 10
/** Stands for a figure that has no room. */
export const TOO_WIDE = '###'
/** No text is wider; most that could run on need not be looked at. */
const WIDEST_LETTER = 15
/** Days and times: without its end, one reads as another. */
const MOMENT = /^\d{1,4}[-/.:]\d{1,2}(?:[-/.: ]\d{1,4})*$/

export function textWidth(text: string, format: CellFormat = {}): number {
  const body = getComputedStyle(document.documentElement).getPropertyValue('--type-body').trim()
  // Weight, size, perhaps a height, family.
  const [, weight = '400', size = '13px', family = 'sans-serif'] = /^(\S+) (\S+)(?: ?\/ ?\S+)? (.+)$/.exec(body) ?? []
  const face = format.fontFamily ? `"${format.fontFamily}", ${family}` : family
  const font = `${format.italic ? 'italic ' : ''}${format.bold ? BOLD : weight} ${size} ${face}`
  // In cells every digit and the hyphen of a date are as wide as the widest digit.
  return widthInFont(text.replace(/[\d-]/g, '4'), font)
}

/** Only what nobody gave a format: who asked for four decimals wants to see them. Nothing becomes zero that is none. */
function withFewerDecimals({ text, format }: CellLook, room: number): string | undefined {
  const decimals = /^-?\d{1,15}\.(\d+)$/.exec(text)?.[1]
  if (!decimals || format?.numFmt) return undefined
  for (let kept = decimals.length - 1; kept >= 0; kept--) {
    const rounded = roundDecimals(Number(text), kept)
    if (!rounded) return undefined
    const shorter = plainNumber(rounded)
    if (textWidth(shorter, format) <= room) return shorter
  }
  return undefined
}

/** What is written in a cell of that width: the text, a number with fewer decimals, or a sign that there is no room for it. */
export function fittingText(look: CellLook, width: number): string {
  const { text, isNumber, format, icon, choices } = look
  if (text.length * WIDEST_DIGIT + CELL_PADDING < width || !(isNumber || MOMENT.test(text))) return text
  // A date may reach to the edge: it stays whole there.
  const room = width - (isNumber ? CELL_PADDING : CELL_PADDING / 2) - (choices ? 16 : 0) - (icon ? 16 : 0)
  return textWidth(text, format) > room ? (withFewerDecimals(look, room) ?? TOO_WIDE) : text
}

/** Without measuring: nothing of it would be cut off. */
export const surelyFits = ({ text, isNumber }: CellLook, width: number): boolean =>
  isNumber || text.length * WIDEST_LETTER + CELL_PADDING <= width

/** A long text runs on over the empty cells at its right, as a title does. `freeAt`: how wide the next cell is, 0 when it is taken. */
export function roomFor({ text, align, format, sparkline, bg }: CellLook, width: number, freeAt: (step: number) => number): number {
  if (align !== 'left' || sparkline || bg || format?.align || text.length * WIDEST_LETTER < width || text.includes('\n')) return width
  let room = width
  for (let step = 1; room < text.length * WIDEST_LETTER; step++) {
    const more = freeAt(step)
    if (!more) break
    room += more
  }
  return room
}
