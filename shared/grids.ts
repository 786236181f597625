// Grids of texts on their way into a table: their headers, and the column types their values ask for.
import { readDate } from './readDate.ts'
import type { ColumnConfig, FieldType } from './records/table.ts'
import { readAmount } from './sheets/numbers.ts'
import { type Region, regionsOfRows } from './sheets/region.ts'

/** Rows keyed by header. A header may be any text, so read a row only by the headers listed. */
export interface Grid {
  headers: string[]
  rows: Record<string, string>[]
  /** Its amounts and days are as people write them: the region tells what "1.250" is. Else they are as programs write them. */
  isWritten?: boolean
  /** So its file writes amounts that can be read in two ways, whatever the region. */
  decimalComma?: true
  /** The name of the sheet it is, where the file has others beside it. */
  sheet?: string
}

const LONG_TEXT = 80
const NUMBER = /^-?\d+(?:\.\d+)?$/
const CODE = /^-?0\d/
/** Of the whole part: a long fraction is the result of a division, a long whole number that of a card. */
const MOST_WHOLE_DIGITS = 15
const YES_OR_NO = /^(?:true|false|yes|no)$/i
const DAY = /^(?:\d{4}-\d{1,2}-\d{1,2}(?:[T ].*)?|\d{1,2}[/.]\d{1,2}[/.](?:\d{4}|\d{2}))$/

/** Rows times the widest of them: a grid has a field for each column in every row, and the core and the page hold them all. */
export const MOST_CELLS = 2_000_000
export const countCells = (rows: readonly (readonly unknown[])[]): number =>
  rows.length * rows.reduce((widest, row) => Math.max(widest, row.length), 0)

/** Characters of all its cells: a document of more cannot be kept. */
export const MOST_CELL_TEXT = 60 * 1024 * 1024
/** Many cells may hold one and the same long text, which takes no room until they travel. */
export function countText(rows: readonly (readonly string[])[]): number {
  let count = 0
  for (const row of rows) for (const text of row) count += text.length
  return count
}

const isNumber = (text: string) => NUMBER.test(text) && !CODE.test(text) && text.replace(/^-|\..*$/g, '').length <= MOST_WHOLE_DIGITS

/** What no telephone number has: a column without it keeps "(555)" and "555 123" as texts. */
export const IS_AMOUNT = /[\p{Sc}%.,]|^[A-Z]{3} |[\d ][A-Z]{3}$/u
const isWrittenAmount = (text: string) => readAmount(text) !== undefined && !CODE.test(text)

/** What stands beside all amounts of a column: "€" of "€980", "kg" of "12.5 kg". Null when they are not of one kind. */
export function signsOf(texts: readonly string[]): Pick<ColumnConfig, 'prefix' | 'suffix'> | null {
  const found = new Set<string>()
  for (const text of texts) {
    const [, before = '', after = ''] = /^(\D*).*?(\D*)$/su.exec(text.trim()) ?? []
    const signs = [before, after].map((part) => part.replace(/[-+\u2212\u2013\u2014().,]/g, '').trim())
    // Nothing is as good in every currency.
    if (signs.join('') || readAmount(text) !== 0) found.add(JSON.stringify(signs))
  }
  if (found.size > 1) return null
  const [prefix, suffix] = JSON.parse([...found][0] ?? '["",""]') as [string, string]
  return { ...(prefix && { prefix }), ...(suffix && { suffix }) }
}

/** Many programs write midnight beside every day. */
export const hasTime = (text: string): boolean => /\d:\d\d/.test(text) && !/\b0?0:00(?::00)?(?:\.0+)?\b/.test(text)

/** A type that every value fits. Values such as "007" and card numbers stay text, or they would lose digits. */
export function guessColumn(values: Iterable<string>): { type: FieldType; config?: ColumnConfig } {
  const texts = Array.from(values, (value) => value.trim()).filter(Boolean)
  const isOfAmounts = texts.some((text) => IS_AMOUNT.test(text)) && texts.every(isWrittenAmount)
  const signs = isOfAmounts && !texts.every(isNumber) && signsOf(texts)
  if (signs) return { type: 'number', config: signs }
  const type = typeOf(texts)
  return type === 'date' ? { type, config: { withTime: texts.some(hasTime) } } : { type }
}
export const guessColumnType = (values: Iterable<string>): FieldType => guessColumn(values).type

function typeOf(texts: readonly string[]): FieldType {
  if (!texts.length) return 'text-short'
  if (texts.every(isNumber)) return 'number'
  if (texts.every((text) => YES_OR_NO.test(text))) return 'checkbox'
  if (texts.every((text) => DAY.test(text) && readDate(text) !== null)) return 'date'
  return texts.some((text) => text.length > LONG_TEXT) ? 'text-long' : 'text-short'
}

/** Every column gets a name of its own, in one line: a blank one its number, a repeated one a number behind it. */
export function uniqueHeaders(headers: readonly string[]): string[] {
  const taken = new Set<string>()
  return headers.map((header, index) => {
    const name = header.trim().replace(/\s*\n\s*/g, ' ') || `Column ${index + 1}`
    let unique = name
    for (let count = 2; taken.has(unique); count++) unique = `${name} ${count}`
    taken.add(unique)
    return unique
  })
}

/** The first row that holds anything is the header; blank rows are left out, longer rows add columns. */
export function gridFromCells(cells: readonly (readonly string[])[]): Grid {
  const [first = [], ...rest] = cells.filter((row) => row.some((cell) => cell.trim()))
  const width = rest.reduce((longest, row) => Math.max(longest, row.length), first.length)
  const headers = uniqueHeaders(Array.from({ length: width }, (_, index) => first[index] ?? ''))
  return { headers, rows: rest.map((row) => Object.fromEntries(headers.map((header, index) => [header, row[index] ?? '']))) }
}

/** How the texts under each header are to be read, in their order; none for those of programs. */
export const regionsOf = ({ headers, rows, isWritten, decimalComma }: Grid, own: Region): Region[] =>
  isWritten
    ? regionsOfRows(
        rows.map((row) => headers.map((header) => row[header] ?? '')),
        { ...own, decimalComma: decimalComma ?? own.decimalComma },
      )
    : []
