// Reads a formula in one pass into its shape, the text with every cell, number and quoted text taken out, and those operands.
// Formulas filled down a column have one shape, so that they are parsed once; the operands tell them apart.
import { MAX_COLUMNS, MAX_ROWS } from '../address.ts'

/** Marks in a shape. Elsewhere than between quotes these characters do not parse, so no user text can imitate them. */
const CELL = '\u0001'
const NUMBER = '\u0002'
const TEXT = '\u0003'

/**
 * Operands in the order of the formula: a cell takes two places (row, column), a range four, a number one, and a quoted
 * text one with its place among the texts.
 */
export interface Scan {
  operands: Float64Array
  count: number
  texts: string[]
}
export const newScan = (): Scan => ({ operands: new Float64Array(64), count: 0, texts: [] })

const isDigit = (code: number) => code >= 48 && code <= 57
const isLetter = (code: number) => (code >= 97 && code <= 122) || (code >= 65 && code <= 90)
/** Letters, digits, "_" and "."; what lies beyond ASCII counts as a letter. */
const isNamePart = (code: number) => isLetter(code) || isDigit(code) || code === 95 || code === 46 || code > 127

function push(scan: Scan, value: number): void {
  if (scan.count === scan.operands.length) {
    const larger = new Float64Array(scan.count * 2)
    larger.set(scan.operands)
    scan.operands = larger
  }
  scan.operands[scan.count++] = value
}

/** Past the closing quote; two in a row stand for one. */
function skipQuoted(text: string, at: number, quote: number): number {
  let end = at + 1
  for (; end < text.length; end++) {
    if (text.charCodeAt(end) !== quote) continue
    if (text.charCodeAt(end + 1) !== quote) return end + 1
    end += 1
  }
  return end
}

function skipNumber(text: string, at: number): number {
  let end = at
  while (isDigit(text.charCodeAt(end))) end += 1
  if (text.charCodeAt(end) !== 46 || !isDigit(text.charCodeAt(end + 1))) return end
  end += 1
  while (isDigit(text.charCodeAt(end))) end += 1
  return end
}

let row = 0
let column = 0
/** Reads letters and digits at a place as a cell into `row` and `column`; gives its end, or 0 when it is none. */
function readCell(text: string, at: number): number {
  let end = at
  column = 0
  for (let code = text.charCodeAt(end); isLetter(code); code = text.charCodeAt(++end)) column = column * 26 + (code & 31)
  const letters = end
  if (text.charCodeAt(end) === 36) end += 1
  const digits = end
  row = 0
  for (let code = text.charCodeAt(end); isDigit(code); code = text.charCodeAt(++end)) row = row * 10 + code - 48
  // Before "!" stands the name of a sheet, before "(" a function.
  if (letters === at || digits === end || row === 0 || isNamePart(text.charCodeAt(end)) || text.charCodeAt(end) === 33) return 0
  let next = end
  while (text.charCodeAt(next) <= 32) next += 1
  if (text.charCodeAt(next) === 40) return 0
  // What lies past the last row or column is read as blank anyway.
  row = Math.min(row - 1, MAX_ROWS)
  column = Math.min(column - 1, MAX_COLUMNS)
  return end
}

/** The shape of a formula whose "=" stands just before `start`; the operands are left in `scan`. */
export function readShape(text: string, start: number, scan: Scan): string {
  scan.count = 0
  scan.texts.length = 0
  let shape = ''
  let kept = start
  let at = start
  while (at < text.length) {
    const code = text.charCodeAt(at)
    if (code === 34) {
      const end = skipQuoted(text, at, code)
      if (end <= at + 1 || text.charCodeAt(end - 1) !== code) break
      const inside = text.slice(at + 1, end - 1)
      push(scan, scan.texts.push(inside.includes('"') ? inside.replaceAll('""', '"') : inside) - 1)
      shape += text.slice(kept, at) + TEXT
      kept = at = end
    } else if (code === 39) at = skipQuoted(text, at, code)
    else if (isDigit(code)) {
      const end = skipNumber(text, at)
      push(scan, Number(text.slice(at, end)))
      shape += text.slice(kept, at) + NUMBER
      kept = at = end
    } else if (isNamePart(code)) {
      const end = readCell(text, at)
      if (end) {
        push(scan, row)
        push(scan, column)
        shape += text.slice(kept, at) + CELL
        kept = at = end
      } else {
        at += 1
        while (isNamePart(text.charCodeAt(at)) || text.charCodeAt(at) === 36) at += 1
      }
    } else at += code === 35 && text.startsWith('#DIV/0!', at) ? 7 : 1
  }
  return shape + text.slice(kept)
}
