// How copied cells look elsewhere: as the table of a text, and as markup for every other program.

import type { CellFormat } from '../../sheets/body.ts'
import { sanitizeCellFormat } from '../../sheets/sanitise.ts'
import { isPlainColour } from '../../writing/headingStyles.ts'
import type { DocNode } from '../forms.ts'
import type { CellsBody } from './block.ts'
import { formatCellValue } from './formatCellValue.ts'

export interface ShownCells {
  /** Under their number formats. */
  rows: readonly (readonly string[])[]
  header: boolean
  body: CellsBody
}

export const shownRows = ({ formats }: CellsBody, values: readonly (readonly string[])[]): string[][] =>
  values.map((row, r) => row.map((text, c) => (formats ? formatCellValue(text, sanitizeCellFormat(formats[`${r},${c}`])?.numFmt) : text)))

/** Without the empty rows and columns behind everything: who selects a whole sheet means what is in it. */
export function filledCells(rows: readonly (readonly string[])[]): string[][] {
  const height = 1 + rows.findLastIndex((row) => row.some((text) => text.trim()))
  const width =
    1 +
    rows.reduce(
      (last, row) =>
        Math.max(
          last,
          row.findLastIndex((text) => text.trim() !== ''),
        ),
      -1,
    )
  return rows.slice(0, height).map((row) => row.slice(0, width))
}

interface Placed {
  text: string
  format: CellFormat | null
  colspan: number
  rowspan: number
}

/** A figure stands on the right, as in a sheet. */
export const isNumeric = (text: string) => /^[-−+(]?\s*[£$€]?\s*\d[\d\s.,']*\)?\s*%?$/.test(text.trim())

/** The cells of each row that are there to be seen; merged ones are one. */
function* placedCells({ rows, body }: ShownCells): Generator<Placed[]> {
  const { formats, merges = [] } = body
  const covered = new Set<string>()
  const spans = new Map<string, { colspan: number; rowspan: number }>()
  for (const { r1, c1, r2, c2 } of merges) {
    if (!(r2 >= r1 && c2 >= c1) || r2 >= rows.length) continue
    spans.set(`${r1},${c1}`, { colspan: c2 - c1 + 1, rowspan: r2 - r1 + 1 })
    for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) if (r > r1 || c > c1) covered.add(`${r},${c}`)
  }
  for (const [r, row] of rows.entries()) {
    yield row.flatMap((text, c): Placed[] => {
      const key = `${r},${c}`
      if (covered.has(key)) return []
      const format = formats ? sanitizeCellFormat(formats[key]) : null
      return [{ text, format, ...(spans.get(key) ?? { colspan: 1, rowspan: 1 }) }]
    })
  }
}

const alignOf = ({ text, format }: Placed) => format?.align ?? (isNumeric(text) ? 'right' : undefined)

function paragraphsOf(cell: Placed): DocNode[] {
  const { format } = cell
  const marks = [
    ...(format?.bold ? [{ type: 'bold' }] : []),
    ...(format?.italic ? [{ type: 'italic' }] : []),
    ...(format?.underline ? [{ type: 'underline' }] : []),
    ...(isPlainColour(format?.color) ? [{ type: 'textStyle', attrs: { color: format?.color } }] : []),
  ]
  const textAlign = alignOf(cell)
  return cell.text.split('\n').map((text) => ({
    type: 'paragraph',
    ...(textAlign && textAlign !== 'left' && { attrs: { textAlign } }),
    ...(text && { content: [{ type: 'text', text, ...(marks.length && { marks }) }] }),
  }))
}

export function cellsTable(cells: ShownCells): DocNode {
  const { colWidths } = cells.body
  const rows = [...placedCells(cells)]
  return {
    type: 'table',
    content: rows.map((row, r) => {
      let column = 0
      return {
        type: 'tableRow',
        content: row.map((cell) => {
          const { colspan, rowspan, format } = cell
          const width = colWidths?.[column]
          column += colspan
          const attrs = {
            ...(colspan > 1 && { colspan }),
            ...(rowspan > 1 && { rowspan }),
            ...(width && colspan === 1 && rows[0]?.length === cells.rows[0]?.length && { colwidth: [Math.round(width)] }),
            ...(isPlainColour(format?.bg) && { background: format?.bg }),
          }
          return {
            type: cells.header && r === 0 ? 'tableHeader' : 'tableCell',
            ...(Object.keys(attrs).length && { attrs }),
            content: paragraphsOf(cell),
          }
        }),
      }
    }),
  }
}

const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
export const escapeMarkup = (text: string): string => text.replace(/[&<>"]/g, (sign) => SIGNS[sign] ?? sign)

/** Texts that spreadsheets would compute, shorten or take for a day: "=1+1", "007", "1-2", the number of an account. */
const isOnlyText = (text: string) => /^(?:0\d+|\d{16,}|\d{1,2}[-/]\d{1,2}|=[\s\S]+|[+@-]\D[\s\S]*)$/.test(text)
/** One program reads the attribute, another the rule. */
const AS_TEXT = { attribute: ' sdnum="1033;0;@"', rule: "mso-number-format:'\\@'" }

/** For mail, documents and spreadsheets of other makers: values and looks, as their own copies bring them. */
export function cellsMarkup(cells: ShownCells): string {
  const lines: string[] = []
  let r = 0
  for (const row of placedCells(cells)) {
    const tag = cells.header && r === 0 ? 'th' : 'td'
    const line = row.map((cell) => {
      const { text, format, colspan, rowspan } = cell
      const align = alignOf(cell)
      // The looks of words are read from the words, not from the cell around them.
      const ofWords = [
        isPlainColour(format?.color) && `color:${format?.color}`,
        format?.bold && 'font-weight:bold',
        format?.italic && 'font-style:italic',
        format?.underline && 'text-decoration:underline',
      ].filter(Boolean)
      const side = align && align !== 'left' ? `text-align:${align}` : ''
      const isText = isOnlyText(text)
      const ofCell = [side, isPlainColour(format?.bg) && `background-color:${format?.bg}`, isText && AS_TEXT.rule].filter(Boolean)
      const spans = (colspan > 1 ? ` colspan="${colspan}"` : '') + (rowspan > 1 ? ` rowspan="${rowspan}"` : '')
      const styleOf = (styles: readonly unknown[]) => (styles.length ? ` style="${styles.join(';')}"` : '')
      const words = escapeMarkup(text).replaceAll('\n', '<br>')
      const inner = ofWords.length && words ? `<span${styleOf(ofWords)}>${words}</span>` : words
      return `<${tag}${spans}${isText ? AS_TEXT.attribute : ''}${styleOf(ofCell)}>${side ? `<p style="${side}">${inner}</p>` : inner}</${tag}>`
    })
    lines.push(`<tr>${line.join('')}</tr>`)
    r++
  }
  return `<table>${lines.join('')}</table>`
}
