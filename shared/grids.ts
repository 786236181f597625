// Grids of texts on their way into a table: their headers, and the column types their values ask for.
import { readDate } from './readDate.ts'
import type { FieldType } from './records/table.ts'

/** Rows keyed by header. A header may be any text, so read a row only by the headers listed. */
export interface Grid {
  headers: string[]
  rows: Record<string, string>[]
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

/** A type that every value fits. Values such as "007" and card numbers stay text, or they would lose digits. */
export function guessColumnType(values: Iterable<string>): FieldType {
  const texts = Array.from(values, (value) => value.trim()).filter(Boolean)
  if (!texts.length) return 'text-short'
  if (texts.every(isNumber)) return 'number'
  if (texts.every((text) => YES_OR_NO.test(text))) return 'checkbox'
  if (texts.every((text) => DAY.test(text) && readDate(text) !== null)) return 'date'
  return texts.some((text) => text.length > LONG_TEXT) ? 'text-long' : 'text-short'
}

/** Every column gets a name of its own: a blank one its number, a repeated one a number behind it. */
export function uniqueHeaders(headers: readonly string[]): string[] {
  const taken = new Set<string>()
  return headers.map((header, index) => {
    const name = header.trim() || `Column ${index + 1}`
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
