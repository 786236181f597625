// Tables as plain text. Sites and banks call such texts, and web pages too, ".xls": their amounts and days are as people write them.
import { Parser } from 'htmlparser2'
import { decodeText } from '../../../shared/decodeText.ts'
import { isPartedBySemicolons, parseSeparatedRows } from '../../../shared/delimitedText.ts'
import { MOST_CELLS } from '../../../shared/grids.ts'
import { isBook, refuseNoBook } from '../unpack.ts'

/** Workbooks of 2003 are XML, and some old ones a line for each cell: they hold the values themselves. */
const isTextBook = (text: string): boolean =>
  /<(?:\w+:)?Workbook[\s>]/.test(text.slice(0, 4096)) || (text.startsWith('ID;P') && text.trimEnd().endsWith('\nE'))

/** Undefined for a workbook. `name`: of the file, or its extension. */
export function plainTextOf(bytes: Uint8Array, name: string): string | undefined {
  if (/\.(?:csv|tsv|txt)$/i.test(name)) return decodeText(bytes)
  if (!bytes.length || isBook(bytes)) return undefined
  refuseNoBook(bytes)
  const text = decodeText(bytes)
  return isTextBook(text) ? undefined : text
}

export interface PlainTables {
  /** That of the text, or each of a web page. */
  tables: string[][][]
  /** There "1.250" is twelve hundred and fifty. */
  decimalComma: boolean
}

export function tablesOf(text: string): PlainTables {
  if (/^\s*</.test(text) && /<table[\s>]/i.test(text)) return { tables: tablesOfPage(text), decimalComma: false }
  const rows = parseSeparatedRows(text, MOST_CELLS)
  return { tables: [text.includes('="') ? rows.map((row) => row.map(withoutFormula)) : rows], decimalComma: isPartedBySemicolons(text) }
}

/** Some programs write `="01067"`, so that others leave the code as it is. */
const withoutFormula = (cell: string) => /^="([^"]*)"$/.exec(cell)?.[1] ?? cell

const MOST_SPANNED = 1000
const spanOf = (given = '') => Math.min(MOST_SPANNED, Number.parseInt(given, 10) || 1)

function tablesOfPage(markup: string): string[][][] {
  const tables: string[][][] = []
  let row: string[] = []
  /** How many further rows the cell above takes, by column. */
  let above: number[] = []
  let cell: { text: string; columns: number; rows: number } | null = null
  let count = 0
  /** A few spans can claim any number of cells; whoever reads the tables refuses so many. */
  const put = (text: string, rows: number) => {
    if (count > MOST_CELLS) return
    count++
    above[row.length] = rows
    row.push(text)
  }
  const passTaken = () => {
    for (let left = above[row.length]; left && count <= MOST_CELLS; left = above[row.length]) put('', left - 1)
  }
  const parser = new Parser({
    onopentag(name, { colspan, rowspan }) {
      if (name === 'table') {
        tables.push([])
        above = []
      } else if (name === 'tr') {
        row = []
        tables.at(-1)?.push(row)
      } else if (name === 'td' || name === 'th') cell = { text: '', columns: spanOf(colspan), rows: spanOf(rowspan) }
      else if (name === 'br' && cell) cell.text += '\n'
    },
    ontext(text) {
      if (cell) cell.text += text.replace(/[ \t\r\n]+/g, ' ')
    },
    onclosetag(name) {
      if (name === 'tr') passTaken()
      if (!cell || (name !== 'td' && name !== 'th')) return
      passTaken()
      for (let at = 0; at < cell.columns; at++) put(at ? '' : cell.text.trim(), cell.rows - 1)
      cell = null
    },
  })
  parser.end(markup)
  return tables.filter((rows) => rows.some((cells) => cells.some(Boolean)))
}
