// The cells of a tab, read from its markup in one walk: a workbook may hold hundreds of thousands of them.

import type { CellObject, RowInfo } from '@e965/xlsx'
import { decodeXML } from 'entities'
import { columnIndexFromLetters, columnLetters, MAX_COLUMNS, MAX_ROWS } from '../../../shared/sheets/address.ts'
import { childOf, childrenOf, type OfficeParts, type Xml } from '../package.ts'
import { shiftedFigures } from '../shiftedFigures.ts'

export interface TabCells {
  cells: (CellObject | undefined)[][]
  rows: RowInfo[]
  /** The number of each cell's style, also of cells that hold nothing. */
  styles: (number[] | undefined)[]
}

/** What all cells of a file share. */
export interface CellParts {
  strings: readonly string[]
  /** The number format of each style. */
  codes: readonly (string | undefined)[]
}

const isDateCode = (id: number): boolean => (id >= 27 && id <= 36) || (id >= 50 && id <= 58)
const DATE = 'yyyy-mm-dd'
/** Files use these without saying what they are. */
const KNOWN_CODES: Readonly<Record<number, string>> = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  5: '"$"#,##0',
  6: '"$"#,##0',
  7: '"$"#,##0.00',
  8: '"$"#,##0.00',
  9: '0%',
  10: '0.00%',
  11: '0.00E+00',
  12: '# ?/?',
  13: '# ??/??',
  14: DATE,
  15: DATE,
  16: DATE,
  17: DATE,
  18: 'h:mm',
  19: 'h:mm:ss',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: `${DATE} h:mm`,
  37: '#,##0',
  38: '#,##0',
  39: '#,##0.00',
  40: '#,##0.00',
  41: '#,##0',
  42: '"$"#,##0',
  43: '#,##0.00',
  44: '"$"#,##0.00',
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss',
  48: '##0.0E+0',
  49: '@',
}

function readCodes(styles: Xml | undefined): (string | undefined)[] {
  const own = new Map(childrenOf(childOf(styles, 'numFmts')).map(({ attribs }) => [Number(attribs.numFmtId), attribs.formatCode]))
  return childrenOf(childOf(styles, 'cellXfs')).map(({ attribs }) => {
    const id = Number(attribs.numFmtId ?? 0)
    return own.get(id) ?? KNOWN_CODES[id] ?? (isDateCode(id) ? DATE : undefined)
  })
}

function plainText(text: string): string {
  const plain = text.includes('&') ? decodeXML(text) : text
  const lines = plain.includes('\r') ? plain.replaceAll('\r\n', '\n') : plain
  // Characters that markup has no other way to hold.
  return lines.includes('_x')
    ? lines.replace(/_x([\dA-Fa-f]{4})_/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    : lines
}

const SHIFTS: Readonly<Record<string, number>> = { sup: 1, sub: -1 }
/** The words between two places, without how they are to be spoken. */
function wordsBetween(text: string, from: number, to: number): string {
  let words = ''
  let shift = 0
  for (let at = from; at < to; ) {
    const open = text.indexOf('<', at)
    if (open < 0 || open >= to) break
    const end = text.indexOf('>', open)
    if (text.startsWith('<rPh', open)) {
      const after = text.indexOf('</rPh>', open)
      at = after < 0 ? to : after
      continue
    }
    at = end + 1
    if (text.startsWith('<vertAlign', open)) shift = SHIFTS[/su[bp]/.exec(text.slice(open, end))?.[0] ?? ''] ?? 0
    const next = text.charCodeAt(open + 2)
    // "<t>" or "<t xml:space=…>"
    if (text.charCodeAt(open + 1) !== 116 || (next !== 62 && next !== 32) || text.charCodeAt(end - 1) === 47) continue
    const close = text.indexOf('<', at)
    words += shiftedFigures(text.slice(at, close), shift)
    shift = 0
    at = close
  }
  return plainText(words)
}

function readStrings(text: string): string[] {
  const strings: string[] = []
  for (let at = text.indexOf('<si'); at >= 0; ) {
    const end = text.indexOf('>', at)
    // "<si/>"
    const close = text.charCodeAt(end - 1) === 47 ? end : text.indexOf('</si>', end)
    if (close < 0) break
    strings.push(wordsBetween(text, end + 1, close))
    at = text.indexOf('<si', close)
  }
  return strings
}

export const STRINGS = 'xl/sharedStrings.xml'

/** Undefined when the file writes its texts in a way that only the general reader knows. */
export function readCellParts(parts: OfficeParts): CellParts | undefined {
  const strings = new TextDecoder().decode(parts.bytes(STRINGS))
  if (!isPlain(strings) || (strings && !strings.includes('<sst'))) return undefined
  return { strings: readStrings(strings), codes: readCodes(parts.root('xl/styles.xml')) }
}

/** Markup may also stand behind a prefix or keep its texts in sections of their own: few programs write it so. */
export const isPlain = (text: string): boolean => !text.includes('<![CDATA[') && !text.includes('<!--')

/** Quoted texts and names of sheets stay as they are; the rest are cells, whole columns and whole rows. */
const PLACES =
  /"(?:[^"]|"")*"|'(?:[^']|'')*'|(?<![\w.])(?:\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d+:\$?\d+|\$?[A-Z]{1,3}\$?[1-9]\d{0,6})(?![\w.(!])/g
const PLACE = /^(\$?)([A-Z]*)(\$?)(\d*)$/

function movedPlace(place: string, down: number, right: number): string {
  const [, first = '', letters = '', second = '', digits = ''] = PLACE.exec(place) ?? []
  const isFixedRow = letters ? second : first
  const c = letters ? columnIndexFromLetters(letters) + (first ? 0 : right) : 0
  const r = digits ? Number(digits) + (isFixedRow ? 0 : down) : 1
  if (c < 0 || r < 1 || c >= MAX_COLUMNS || r > MAX_ROWS) return '#REF!'
  return first + (letters && columnLetters(c)) + second + (digits && r)
}

/** A formula that several cells share is written for the first of them. */
export function movedFormula(formula: string, down: number, right: number): string {
  return formula.replace(PLACES, (whole) => {
    const sign = whole.charCodeAt(0)
    if (sign === 34 || sign === 39) return whole
    const moved = whole.split(':').map((place) => movedPlace(place, down, right))
    return moved.includes('#REF!') ? '#REF!' : moved.join(':')
  })
}

interface Shared {
  formula: string
  r: number
  c: number
}

/** In points, what a row has here that nobody changed. */
const USUAL_HEIGHT = 18
const [NUMBER, HEIGHT, CHOSEN, HIDDEN, SHARED] = ['r', 'ht', 'customHeight', 'hidden', 'si'].map(
  (name) => new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)`),
) as [RegExp, RegExp, RegExp, RegExp, RegExp]
const isOn = (value = '') => /^(?:1|true)$/.test(value)

const SPACE = 32
const SLASH = 47
const [LETTER_C, LETTER_F, LETTER_I, LETTER_R, LETTER_S, LETTER_T, LETTER_V] = [99, 102, 105, 114, 115, 116, 118]

class CellReader {
  readonly found: TabCells = { cells: [], rows: [], styles: [] }
  readonly #text: string
  readonly #parts: CellParts
  readonly #shared = new Map<string, Shared>()
  #r = -1
  #c = -1
  // Of the cell that is being read.
  #style = 0
  #type = ''
  #value: string | undefined
  #formula: string | undefined

  constructor(text: string, parts: CellParts) {
    this.#text = text
    this.#parts = parts
  }

  read(): TabCells {
    const text = this.#text
    for (let open = text.indexOf('<'); open >= 0; ) {
      const end = text.indexOf('>', open)
      if (end < 0) break
      const isClosed = text.charCodeAt(end - 1) === SLASH
      let next = end
      const second = text.charCodeAt(open + 2)
      const isBare = second <= SPACE || second === 62 || second === SLASH
      switch (text.charCodeAt(open + 1)) {
        case LETTER_C:
          if (!isBare) break
          this.#begin(open + 2, end)
          if (isClosed) this.#keep()
          break
        case SLASH:
          if (second === LETTER_C && text.charCodeAt(open + 3) === 62) this.#keep()
          break
        case LETTER_V:
          if (!isBare || isClosed) break
          next = text.indexOf('<', end) - 1
          if (next < 0) return this.found
          this.#value = text.slice(end + 1, next + 1)
          break
        case LETTER_F:
          if (!isBare) break
          next = isClosed ? end : text.indexOf('<', end) - 1
          if (next < 0) return this.found
          this.#readFormula(text.slice(open, end), isClosed ? '' : text.slice(end + 1, next + 1))
          break
        case LETTER_I:
          if (second !== LETTER_S || isClosed) break
          next = text.indexOf('</is>', end)
          if (next < 0) return this.found
          this.#value = wordsBetween(text, end + 1, next)
          break
        case LETTER_R:
          if (text.startsWith('<row', open)) this.#beginRow(text.slice(open, end))
      }
      open = text.indexOf('<', next + 1)
    }
    return this.found
  }

  #beginRow(tag: string): void {
    const r = NUMBER.exec(tag)?.[1]
    this.#r = r ? Number(r) - 1 : this.#r + 1
    this.#c = -1
    const given = Number(HEIGHT.exec(tag)?.[1] ?? 0)
    // Some programs write for each row what their own letters need. Ours would be cut.
    const height = given < USUAL_HEIGHT && !isOn(CHOSEN.exec(tag)?.[1]) ? 0 : given
    const isHidden = isOn(HIDDEN.exec(tag)?.[1])
    if ((height > 0 || isHidden) && this.#r < MAX_ROWS)
      this.found.rows[this.#r] = { ...(height > 0 && { hpt: height }), ...(isHidden && { hidden: true }) }
  }

  /** Its attributes: where it stands, its style and its type; others have names of two letters. */
  #begin(from: number, to: number): void {
    const text = this.#text
    this.#c += 1
    this.#style = 0
    this.#type = ''
    this.#value = undefined
    this.#formula = undefined
    for (let equals = text.indexOf('=', from); equals > 0 && equals < to; ) {
      const close = text.indexOf(text.charAt(equals + 1), equals + 2)
      if (close < 0 || close > to) return
      if (text.charCodeAt(equals - 2) <= SPACE) {
        const name = text.charCodeAt(equals - 1)
        if (name === LETTER_R) this.#place(equals + 2, close)
        else if (name === LETTER_S) this.#style = Number(text.slice(equals + 2, close)) || 0
        else if (name === LETTER_T) this.#type = text.slice(equals + 2, close)
      }
      equals = text.indexOf('=', close)
    }
  }

  #place(from: number, to: number): void {
    let column = 0
    let row = 0
    for (let at = from; at < to; at++) {
      const code = this.#text.charCodeAt(at)
      if (code > 64) column = column * 26 + (code & 31)
      else row = row * 10 + code - 48
    }
    if (!column || !(row > 0)) return
    this.#c = column - 1
    this.#r = row - 1
  }

  #readFormula(tag: string, text: string): void {
    const index = tag.includes('shared') ? SHARED.exec(tag)?.[1] : undefined
    if (text) {
      this.#formula = plainText(text)
      if (index !== undefined) this.#shared.set(index, { formula: this.#formula, r: this.#r, c: this.#c })
      return
    }
    const shared = index === undefined ? undefined : this.#shared.get(index)
    if (shared) this.#formula = movedFormula(shared.formula, this.#r - shared.r, this.#c - shared.c)
  }

  #keep(): void {
    const { cells, styles } = this.found
    const [r, c] = [this.#r, this.#c]
    if (r < 0 || r >= MAX_ROWS || c >= MAX_COLUMNS) return
    if (this.#style) {
      const row = styles[r] ?? []
      row[c] = this.#style
      styles[r] = row
    }
    const cell = this.#cell()
    if (!cell) return
    const row = cells[r] ?? []
    row[c] = cell
    cells[r] = row
  }

  #cell(): CellObject | undefined {
    const value = this.#value
    const formula = this.#formula
    if (value === undefined && formula === undefined) return undefined
    const cell = this.#content(value)
    if (!cell) return undefined
    const code = this.#parts.codes[this.#style]
    if (code !== undefined) cell.z = code
    if (formula !== undefined) cell.f = formula
    return cell
  }

  #content(value: string | undefined): CellObject | undefined {
    switch (this.#type) {
      case 's':
        return value ? { t: 's', v: this.#parts.strings[Number(value)] ?? '' } : undefined
      case 'str':
        return { t: 's', v: plainText(value ?? '') }
      case 'inlineStr':
        return { t: 's', v: value ?? '' }
      case 'b':
        return { t: 'b', v: /^\s*(?:1|true)\s*$/.test(value ?? '') }
      case 'e':
        return { t: 'e', w: plainText(value ?? ''), v: 0 }
      case 'd':
        return { t: 's', v: (value ?? '').replace(/T00:00(?::00(?:\.0+)?)?Z?$/, '').replace(/T(\d\d:\d\d(?::\d\d)?).*$/, ' $1') }
    }
    // A formula that nobody has computed yet: its result is unknown, not 0.
    if (!value?.trim()) return this.#formula === undefined ? undefined : { t: 'z' }
    return { t: 'n', v: Number.parseFloat(value) }
  }
}

export const readCells = (text: string, parts: CellParts): TabCells => new CellReader(text, parts).read()
