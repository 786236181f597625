// The cells of a tab as a workbook file has them. The library that writes the rest makes an object of each cell, which takes several
// times as long; it only says under which number the file knows each look.
import { columnLetters } from '../../../shared/sheets/address.ts'
import type { CellFormat, Sheet } from '../../../shared/sheets/body.ts'
import { TWO_LINES } from '../../../shared/sheets/figureRoom.ts'
import { collapsed } from '../../../shared/sheets/structure.ts'
import { type CellContent, contentOf, momentOf, serialOf } from './values.ts'

const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }
export const escaped = (text: string): string => (/[&<>"']/.test(text) ? text.replace(/[&<>"']/g, (sign) => ESCAPES[sign] ?? sign) : text)

/** A look is what the cell brings with its format, and the code that its content asks for. */
export class Looks {
  readonly all: { format: CellFormat | undefined; code: string | undefined; wraps: boolean }[] = []
  readonly #numbers = new Map<CellFormat | undefined, Map<string | undefined, number>>()

  /** Counted from 1; 0 is how every cell looks. */
  numberOf(format: CellFormat | undefined, code: string | undefined, wraps = false): number {
    if (!format && !code && !wraps) return 0
    let byCode = this.#numbers.get(format)
    if (!byCode) {
      byCode = new Map()
      this.#numbers.set(format, byCode)
    }
    // A text has no code of its own.
    const key = wraps ? '\n' : code
    const known = byCode.get(key)
    if (known) return known
    const number = this.all.push({ format, code, wraps })
    byCode.set(key, number)
    return number
  }
}

const codeOf = (content: CellContent): string | undefined => (content && 'code' in content ? content.code : undefined)

function valueXml(content: CellContent, text: string): { type: string; inside: string } {
  if (!content) return { type: '', inside: '' }
  if ('formula' in content) return { type: '', inside: `<f>${escaped(content.formula)}</f>` }
  if ('number' in content) return { type: '', inside: `<v>${content.number}</v>` }
  if ('date' in content) return { type: '', inside: `<v>${serialOf(content.date)}</v>` }
  if ('flag' in content) return { type: ' t="b"', inside: `<v>${content.flag ? 1 : 0}</v>` }
  return {
    type: ' t="inlineStr"',
    inside: `<is><t${/^\s|\s$|\n/.test(text) ? ' xml:space="preserve"' : ''}>${escaped(content.text).replace(/_(?=x[\da-f]{4}_)/gi, '_x005F_')}</t></is>`,
  }
}

/** Where a look will stand in the file is known later: `styleOf` gives it by its number. */
export type WriteRows = (styleOf: (look: number) => number) => string

/** `resultOf` tells what a formula gives: a day or a time would show as a bare number elsewhere. */
export function readyRows(
  { rows, columns, formats = {}, rowHeights = {}, rowGroups }: Sheet,
  looks: Looks,
  resultOf: (r: number, c: number) => string,
): WriteRows {
  const letters = Array.from({ length: Math.max(columns.length, ...rows.slice(0, 1).map((row) => row.length)) }, (_, c) => columnLetters(c))
  const byRow = new Map<number, Map<number, CellFormat>>()
  for (const [key, format] of Object.entries(formats)) {
    const [r = -1, c = -1] = key.split(',').map(Number)
    const row = byRow.get(r) ?? new Map<number, CellFormat>()
    byRow.set(r, row.set(c, format))
  }
  // Pieces of text, with the numbers of looks between them.
  const pieces: (string | number)[] = []
  // Row by row: one text that grows cell by cell is kept as a million ends that belong together.
  let text: string[] = []
  const endPiece = () => {
    pieces.push(text.join(''))
    text = []
  }
  const add = (look: number) => {
    if (!look) return
    text.push(' s="')
    endPiece()
    pieces.push(look)
    text.push('"')
  }
  const hidden = collapsed(rowGroups)
  const height = Math.max(rows.length, ...byRow.keys(), -1) + (byRow.size && Math.max(...byRow.keys()) >= rows.length ? 1 : 0)
  for (let r = 0; r < height; r++) {
    const row = rows[r] ?? []
    const own = byRow.get(r)
    const size = rowHeights[r]
    const isEmpty = !own && !size && !hidden.has(r) && row.every((cell) => cell === '')
    if (isEmpty) continue
    text.push(
      `<row r="${r + 1}"${size ? ` ht="${Math.round((size * 72) / 96)}" customHeight="1"` : ''}${hidden.has(r) ? ' hidden="1"' : ''}>`,
    )
    const width = own ? Math.max(row.length, ...[...own.keys()].map((c) => c + 1)) : row.length
    for (let c = 0; c < width; c++) {
      const cell = row[c] ?? ''
      const format = own?.get(c)
      if (cell === '' && !format) continue
      const content = contentOf(cell, format)
      if (!content && !format) continue
      const { type, inside } = valueXml(content, cell)
      text.push(`<c r="${letters[c] ?? columnLetters(c)}${r + 1}"`)
      const result = content && 'formula' in content && (!format?.numFmt || format.numFmt.kind === 'date') ? resultOf(r, c) : undefined
      const told = result === undefined ? content : format?.numFmt ? contentOf(result, format) : momentOf(result)
      const wraps = !!content && 'text' in content && ((size ?? 0) >= TWO_LINES || cell.includes('\n'))
      add(looks.numberOf(format, codeOf(told), wraps))
      text.push(inside ? `${type}>${inside}</c>` : '/>')
    }
    text.push('</row>')
    endPiece()
  }
  return (styleOf) => pieces.map((piece) => (typeof piece === 'number' ? styleOf(piece) : piece)).join('')
}
