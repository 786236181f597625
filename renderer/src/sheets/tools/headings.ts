// Headings that nobody froze: sorting and filtering leave them where they are.
import { headerDisplayName } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { rangesOfRows } from '../../../../shared/sheets/language/rewrite.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { readDay, readTime } from '../../../../shared/sheets/values.ts'
import type { Selection } from '../grid/types.ts'

const SAMPLE = 100
/** Over other figures it is a name, among years a record. */
const YEAR = /^(?:19|20)\d\d$/
/** Two of them in a row head a list of words, in which nothing else tells headings from records. */
const USUAL = new Set(
  (
    'name,first name,last name,full name,surname,title,author,company,task,item,owner,status,category,type,priority,date,due,email,e-mail,' +
    'phone,address,street,city,town,country,notes,description,vorname,nachname,firma,aufgabe,kategorie,datum,telefon,adresse,straße,ort,land'
  ).split(','),
)
/** Telephone numbers, streets and addresses of mail are no figures, and yet no names. */
const CODE = /[\d@]/
/** "Chapter 1", "Chapter 2": what stands above, as "Introduction", is one of them. */
const areNumbered = (texts: readonly string[]) => {
  const words = new Set(texts.map((text) => text.replace(/\d+/g, '')))
  return words.size === 1 && /\p{L}/u.test(texts[0] ?? '')
}
/** "open" and "Open", "Room 1" and "Room 2": records that say the same. */
const withoutDigits = (text: string) => text.replace(/\d+/g, '').trim().toLowerCase()
type Shown = (r: number, c: number) => string
export const isFigure = (text: string) => readAmount(text) !== undefined || readTime(text) !== undefined || readDay(text) !== undefined

/** Names over figures, or a first row that is marked as no other: people write headings without freezing them. */
export function hasHeadings(sheet: Sheet, { r0, c0, r1, c1 }: Selection, shown: Shown): boolean {
  if (r1 === r0) return false
  const columns = Array.from({ length: c1 - c0 + 1 }, (_, index) => c0 + index)
  // A total may stand beside them.
  const filled = columns.filter((c) => shown(r0, c).trim() !== '' && !sheet.rows[r0]?.[c]?.startsWith('='))
  // Columns with names of their own need no others.
  if (r0 === 0 && filled.every((c) => headerDisplayName(sheet.columns[c] ?? '', c))) return false
  const names = new Set(filled.map((c) => shown(r0, c).trim()))
  if (filled.length < 2 || names.size < filled.length) return false
  const isMarked = (r: number) => filled.every((c) => formatAt(sheet, r, c)?.bold || formatAt(sheet, r, c)?.bg)
  if (isMarked(r0) && !isMarked(r0 + 1)) return true
  const below = filled.map((c) =>
    Array.from({ length: Math.min(SAMPLE, r1 - r0) }, (_, index) => shown(r0 + 1 + index, c)).filter((text) => text !== ''),
  )
  const isName = (c: number, index: number) =>
    !isFigure(shown(r0, c)) || (YEAR.test(shown(r0, c)) && below[index]?.some((text) => !YEAR.test(text)))
  if (!filled.every(isName)) return false
  if (filled.filter((c) => USUAL.has(shown(r0, c).trim().toLowerCase())).length > 1) return true
  const areCodes = (texts: readonly string[], index: number) =>
    texts.length > 2 && !CODE.test(shown(r0, filled[index] ?? c0)) && texts.every((text) => CODE.test(text)) && !areNumbered(texts)
  /** Among amounts may stand a word, as "open" does; but one like the first row's makes that a record too. */
  const areAmounts = (texts: readonly string[], index: number) => {
    const c = filled[index] ?? c0
    const words = texts.filter((text) => !isFigure(text))
    if (!words.length) return texts.length > 1
    const head = withoutDigits(shown(r0, c))
    if (words.some((word) => withoutDigits(word) === head)) return false
    const isTotal = (row: readonly string[]) => rangesOfRows(row[c] ?? '', c).some(([first]) => first === r0 + 1)
    return words.length * 2 < texts.length || sheet.rows.slice(r0 + 2, Math.min(r1, r0 + SAMPLE) + 1).some(isTotal)
  }
  return below.some((texts, index) => areAmounts(texts, index) || areCodes(texts, index))
}

/** Words alone above a table, as above the headings of an offer. What stands far beside them, such as a tax rate, is none of it. */
export const isTitle = ({ rows, columns }: Sheet, r: number, { c0, c1 }: Pick<Selection, 'c0' | 'c1'>): boolean =>
  r + 2 < rows.length &&
  !columns.some(headerDisplayName) &&
  rows[r]?.slice(Math.max(0, c0), c1 + 1).filter((text) => text !== '').length === 1

/** How many rows at the top of a column its filter leaves alone. */
export function rowsAboveRecords(sheet: Sheet, column: number, shown: Shown): number {
  const frozen = sheet.freeze?.rows ?? 0
  if (frozen) return frozen
  const first = sheet.rows.findIndex((_, r) => shown(r, column) !== '')
  if (first < 0) return 0
  const areHeadings = (r0: number) => {
    let [c0, c1] = [column, column]
    while (c0 > 0 && shown(r0, c0 - 1) !== '') c0 -= 1
    while (c1 + 1 < sheet.columns.length && shown(r0, c1 + 1) !== '') c1 += 1
    return hasHeadings(sheet, { r0, c0, r1: sheet.rows.length - 1, c1 }, shown)
  }
  if (areHeadings(first)) return first + 1
  return isTitle(sheet, first, { c0: column - 1, c1: column + 1 }) && areHeadings(first + 1) ? first + 2 : 0
}

/** The row that names the columns because somebody typed their names there; -1 without one. */
export function headingRow(sheet: Sheet, shown: Shown = (r, c) => sheet.rows[r]?.[c] ?? ''): number {
  const column = sheet.columns.findIndex((_, c) => sheet.rows.some((_, r) => shown(r, c) !== ''))
  return column < 0 || sheet.columns.some(headerDisplayName) ? -1 : rowsAboveRecords(sheet, column, shown) - 1
}
