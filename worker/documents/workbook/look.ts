// How the cells of a workbook file look: the reader of values leaves fonts, fills and alignment out.

import { SSF } from '@e965/xlsx'
import type { CellFormat, NumberFormat } from '../../../shared/sheets/body.ts'
import { at, childOf, childrenOf, isOn, type OfficeParts, type Xml } from '../package.ts'
import { colorReader } from './colors.ts'
import { isPlain, readCellParts, readCells, type TabCells } from './readCells.ts'

const decimalsOf = (code: string): number => /\.(0+)/.exec(code)?.[1]?.length ?? 0

/** Hours or seconds, outside of words and the names of languages and colours. */
const hasTime = (code: string): boolean => /[hs]/i.test(code.replace(/"[^"]*"|\\.|\[\$[^\]]*\]|\[[a-z]{3,}\d*\]/gi, ''))

/** Currencies that are written with letters. */
const IN_LETTERS =
  /"\s*((?:AUD|BRL|CAD|CHF|CNY|CZK|DKK|EUR|GBP|HUF|INR|JPY|NOK|NZD|PLN|RON|SEK|TRY|USD|ZAR)|S?Fr\.?|kr\.?|zł|Kč|Ft|lei)\s*"/u

/** "kg" of `0.0" kg"`: there is no such format here. */
export const hidesWords = (code: unknown): boolean =>
  typeof code === 'string' && /"[^"]*\p{L}[^"]*"/u.test(code) && !SSF.is_date(code) && mapNumFmt(code)?.kind !== 'currency'

/** Of a code with several parts, the first one is that of ordinary numbers. */
export function mapNumFmt(code: string | undefined): NumberFormat | undefined {
  if (!code || /^general$/i.test(code)) return undefined
  // A time is written out in its cell, and the format of days would hide it.
  if (SSF.is_date(code)) return hasTime(code) ? undefined : { kind: 'date', pattern: 'YYYY-MM-DD' }
  const [part = ''] = code.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/)
  const signs = part.replace(/"[^"]*"|\\./g, '')
  if (signs.includes('%')) return { kind: 'percent', decimals: decimalsOf(signs) }
  // "[$€-407]", a quoted sign, or one that stands by itself.
  const symbol =
    /\[\$([^\]-]+)[^\]]*\]/.exec(part)?.[1] ??
    /"([^"]*\p{Sc}[^"]*)"/u.exec(part)?.[1]?.trim() ??
    IN_LETTERS.exec(part)?.[1] ??
    /\p{Sc}/u.exec(part)?.[0] ??
    (/\bUSD\b/i.test(part) ? '$' : undefined)
  if (symbol) {
    const apart = /^[\p{L}.]+$/u.test(symbol) ? `${symbol} ` : symbol
    return { kind: 'currency', decimals: decimalsOf(signs.replace(/\[[^\]]*\]/g, '')), symbol: apart }
  }
  if (/#,##0|0\.0|^0+$/.test(signs.trim())) return { kind: 'number', decimals: decimalsOf(signs), thousands: signs.includes(',') }
  return undefined
}

/** Each style of the file by its number. Black words on white are how everything looks already. */
export function readCellStyles(parts: OfficeParts): CellFormat[] {
  const styles = parts.root('xl/styles.xml')
  const colorOf = colorReader(parts)
  const list = (name: string) => childrenOf(childOf(styles, name))
  const fonts = list('fonts').map((font): CellFormat => {
    const color = colorOf(childOf(font, 'color'))
    const on = (name: string) => {
      const element = childOf(font, name)
      return !!element && (element.attribs.val === undefined || isOn(element, 'val') || (name === 'u' && element.attribs.val !== 'none'))
    }
    return {
      ...(on('b') && { bold: true }),
      ...(on('i') && { italic: true }),
      ...(on('u') && { underline: true }),
      ...(color && color !== '#000000' && { color }),
    }
  })
  const fills = list('fills').map((fill): CellFormat => {
    const pattern = childOf(fill, 'patternFill')
    const bg = pattern?.attribs.patternType === 'solid' ? colorOf(childOf(pattern, 'fgColor')) : undefined
    return bg && bg !== '#ffffff' ? { bg } : {}
  })
  return list('cellXfs').map((style): CellFormat => {
    const side = childOf(style, 'alignment')?.attribs.horizontal ?? ''
    const align = side.startsWith('center') ? 'center' : side === 'left' || side === 'right' ? side : undefined
    return { ...fonts[Number(style.attribs.fontId)], ...fills[Number(style.attribs.fillId)], ...(align && { align }) }
  })
}

/** The numbers of the styles in which a text goes on below where it does not fit, and of those that strike it out. */
export function readTextStyles(parts: OfficeParts): { wrapping: ReadonlySet<number>; struck: ReadonlySet<number> } {
  const styles = parts.root('xl/styles.xml')
  const fonts = childrenOf(childOf(styles, 'fonts')).map((font) => childOf(font, 'strike'))
  const numbersOf = (isMeant: (style: Xml) => boolean) =>
    new Set(childrenOf(childOf(styles, 'cellXfs')).flatMap((style, number) => (isMeant(style) ? [number] : [])))
  return {
    wrapping: numbersOf((style) => isOn(childOf(style, 'alignment'), 'wrapText')),
    struck: numbersOf(({ attribs }) => {
      const strike = fonts[Number(attribs.fontId)]
      return !!strike && (strike.attribs.val === undefined || isOn(strike, 'val'))
    }),
  }
}

export interface TabPart {
  name: string
  /** Where it lies in the file. */
  place: string
  /** All but its cells, which may be many. */
  root: Xml | undefined
  /** The same as text. */
  frame: string
  /** Undefined where only the general reader understands them. */
  cells: TabCells | undefined
}

const CELLS = '<sheetData>'
const CELLS_END = '</sheetData>'

/** The tabs of the file in their order, or the first of them. */
export function readTabParts(parts: OfficeParts, most = Number.POSITIVE_INFINITY): TabPart[] {
  const book = 'xl/workbook.xml'
  const targets = new Map(parts.relations(book).map(({ id, target }) => [id, target]))
  const shared = readCellParts(parts)
  return childrenOf(at(parts.root(book), 'sheets'))
    .slice(0, most)
    .flatMap(({ attribs }) => {
      const place = targets.get(attribs['r:id'] ?? '') ?? ''
      const bytes = parts.bytes(place)
      if (!bytes) return []
      const text = new TextDecoder().decode(bytes)
      const start = text.indexOf(CELLS)
      const end = text.lastIndexOf(CELLS_END)
      const hasCells = end > start && start >= 0
      const frame = hasCells ? text.slice(0, start) + text.slice(end + CELLS_END.length) : text
      const inside = hasCells ? text.slice(start + CELLS.length, end) : ''
      const cells = shared && inside && isPlain(inside) ? readCells(inside, shared) : undefined
      return [{ name: attribs.name ?? '', place, root: parts.parse(frame), frame, cells }]
    })
}
