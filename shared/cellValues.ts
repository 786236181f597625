// Values of table cells: read from what people, models and files write, and carried over when a column changes its type.
import { emptyFieldValue } from './fieldTypes.ts'
import { readDate, readLocalDate, ZONED } from './readDate.ts'
import type { Cells, ColumnConfig, TableColumn } from './records/table.ts'
import { readAmount } from './sheets/numbers.ts'
import { type Region, regionsOfRows, settleAmount, withDecimalComma } from './sheets/region.ts'
import { readSureDay, readTime } from './sheets/values.ts'

const TEXT_TYPES: ReadonlySet<string> = new Set(['text-short', 'text-long', 'text-rich'])
/** As banks write days. Other digits are milliseconds only when they are many: "2026" is no moment of 1970. */
const DIGITS = /^(?:((?:19|20)\d\d)(\d\d)(\d\d)|\d{1,8})$/

/** The moment; without a time in the column, one on the day that is written, wherever the clock beside it stands. */
export function readCellDate(text: string, config?: ColumnConfig, region?: Region): number | null {
  const written = text.trim()
  const [digits, year, month, day] = DIGITS.exec(written) ?? []
  if (digits && !year) return null
  const whole = digits ? `${year}-${month}-${day}` : written
  return config?.withTime ? readLocalDate(whole, region?.monthFirst) : readDate(whole.replace(ZONED, ''), region?.monthFirst)
}

const TICKED: ReadonlySet<string> = new Set(['true', 'yes', 'y', '1', '✓', 'done', 'checked'])
const UNTICKED: ReadonlySet<string> = new Set(['false', 'no', 'n', '0', '✗', '☐', 'unchecked'])

/** Undefined for words that are no yes and no no. */
export function readTick(text: string): boolean | undefined {
  const word = text.trim().toLowerCase()
  return TICKED.has(word) || (UNTICKED.has(word) ? false : undefined)
}

/**
 * A whole text as a number, plain or as people write amounts: "1,200", "€89.50", "12,50". Null when it is none. With the region of whoever
 * typed it, "1.200" is what they mean by it.
 */
export function readNumber(text: string, region?: Region): number | null {
  const trimmed = text.trim()
  // It may be meant as 8 or as 0.08.
  if (trimmed.endsWith('%')) return null
  return readAmount(region ? settleAmount(trimmed, region) : trimmed) ?? null
}

/** The numbers of cards and parcels can have more digits than a number holds: their last ones would become others. */
const holdsDigits = (text: string, value: number) =>
  Math.abs(value) <= Number.MAX_SAFE_INTEGER || /\de/i.test(text) || text.replace(/\D/g, '').startsWith(String(BigInt(Math.abs(value))))

function readKeptNumber(text: string, region?: Region): number | null {
  const value = readNumber(text, region)
  return value !== null && holdsDigits(text, value) ? value : null
}

/** With the column's own signs too: "8%" is the 8 of a column of percentages, "500 kr" and "12 kg" are what such columns show. */
export function numberIn(text: string, { prefix, suffix }: ColumnConfig, region?: Region): number | null {
  const [before, after] = [normal(prefix ?? ''), normal(suffix ?? '')]
  let rest = text.trim()
  if (before && normal(rest).startsWith(before)) rest = rest.slice(before.length)
  if (after && normal(rest).endsWith(after)) rest = rest.slice(0, -after.length)
  return readKeptNumber(rest, region)
}

const normal = (text: string) => text.trim().toLowerCase()

function optionId(config: ColumnConfig, text: string): string | null {
  const options = config.options ?? []
  const wanted = normal(text)
  return (options.find((option) => normal(option.label) === wanted) ?? options.find((option) => option.id === text.trim()))?.id ?? null
}

/** Of how many parts the longest of these names is, with commas between them. */
export const partsOfNames = (names: readonly string[]): number => names.reduce((most, name) => Math.max(most, name.split(',').length), 1)

/** The names in a list of names, of which some have commas of their own: the longest that is known is meant. */
export function namesIn(text: string, longest: number, isKnown: (name: string) => boolean): string[] {
  const parts = text.split(',')
  const names: string[] = []
  while (parts.length) {
    let count = Math.min(parts.length, longest)
    while (count > 1 && !isKnown(parts.slice(0, count).join(','))) count--
    names.push(parts.splice(0, count).join(','))
  }
  return names
}

const choicesIn = (config: ColumnConfig = {}, given: unknown): string[] =>
  Array.isArray(given)
    ? given.map(asText)
    : namesIn(asText(given), partsOfNames((config.options ?? []).map(({ label }) => label)), (name) => optionId(config, name) !== null)

function asText(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** The value stored in a column of that type for what somebody wrote, by the ways of the region where people wrote it. */
export function coerceCellValue(type: string, value: unknown, config: ColumnConfig = {}, region?: Region): unknown {
  if (type === 'checkbox' && typeof value === 'boolean') return value
  if (type === 'number' && typeof value === 'number') return Number.isFinite(value) ? value : null
  if (type === 'date' && typeof value === 'number') return Number.isFinite(value) ? value : null
  const text = asText(value).trim()
  switch (type) {
    case 'text-short':
    case 'text-long':
    case 'text-rich':
      return text
    case 'number':
      return numberIn(text, config, region)
    case 'checkbox':
      return readTick(text) === true
    case 'single-select':
      return optionId(config, text)
    case 'multi-select': {
      const parts = choicesIn(config, value)
      const ids = parts.filter((part) => part.trim()).map((part) => optionId(config, part))
      return [...new Set(ids.filter((id) => id !== null))]
    }
    case 'date':
      return readCellDate(text, config, region)
    default:
      return emptyFieldValue(type)
  }
}

const isBlank = (value: unknown) => value == null || value === '' || (Array.isArray(value) && !value.length)
const partsOf = (config: ColumnConfig | undefined, given: unknown) => new Set(choicesIn(config, given).map(normal).filter(Boolean))

export interface ReadCell {
  /** Undefined when nothing of what was written fits: the cell keeps what it has. */
  value?: unknown
  /** Whether it says all that was written. */
  isWhole: boolean
}

/** For whoever must not lose a figure in silence: the value for what was written, and whether something of it has no place there. */
export function readCell(column: Pick<TableColumn, 'type' | 'config'>, given: unknown, region?: Region): ReadCell {
  const { type, config } = column
  const value = coerceCellValue(type, given, config, region)
  const isGiven = !isBlank(typeof given === 'string' ? given.trim() : given)
  if (isGiven && isBlank(value)) return { isWhole: false }
  if (isGiven && type === 'checkbox' && readTick(asText(given)) === undefined) return { isWhole: false }
  return { value, isWhole: type !== 'multi-select' || !isGiven || (value as unknown[]).length >= partsOf(config, given).size }
}

/** Cells by column id from a row written by column ids or labels; keys that name no column are given back. */
export function mapRowSpecToCells(
  columns: readonly TableColumn[],
  row: Readonly<Record<string, unknown>>,
): { cells: Cells; unrecognised: string[] } {
  const byId = new Map(columns.map((column) => [column.id, column]))
  const byLabel = new Map(columns.toReversed().map((column) => [normal(column.label), column]))
  const cells = new Map<string, unknown>()
  const unrecognised: string[] = []
  for (const [key, value] of Object.entries(row)) {
    const column = byId.get(key) ?? byLabel.get(normal(key))
    if (column) cells.set(column.id, coerceCellValue(column.type, value, column.config))
    else unrecognised.push(key)
  }
  return { cells: Object.fromEntries(cells), unrecognised }
}

/** The same for a row whose writer is told what had no place in it: cells that could not be read are left out, and their columns named. */
export function readRow(columns: readonly TableColumn[], row: Readonly<Record<string, unknown>>) {
  const { cells, unrecognised } = mapRowSpecToCells(columns, row)
  const unread: string[] = []
  for (const [key, given] of Object.entries(row)) {
    const column = columns.find(({ id }) => id === key) ?? columns.find(({ label }) => normal(label) === normal(key))
    if (!column) continue
    const { value, isWhole } = readCell(column, given)
    if (!isWhole) unread.push(column.label)
    if (value === undefined) delete cells[column.id]
  }
  return { cells, unrecognised, unread }
}

const two = (value: number) => String(value).padStart(2, '0')

/** The id of a choice that was deleted since: the cell keeps it for whoever brings the choice back, and nothing is shown in its place. */
const GONE_OPTION = /^o-[\da-z]{8,}-[\da-z-]+$/

/** The names of chosen options. What is no id of an option stays as it is. */
export function optionLabels(options: ColumnConfig['options'], value: unknown): unknown[] {
  const labelOf = (id: string) => options?.find((option) => option.id === id)?.label
  return [value].flat().flatMap((id) => labelOf(String(id)) ?? (GONE_OPTION.test(String(id)) ? [] : [id]))
}

/** What a cell says to somebody who only reads: days and the names of options where numbers and ids are kept. Others stay as they are. */
export function readableCellValue({ type, config }: { type?: string; config?: ColumnConfig }, value: unknown): unknown {
  if (type === 'date' && typeof value === 'number' && isDay(value)) {
    const date = new Date(value)
    if (!config?.withTime) return date.toISOString().slice(0, 10)
    const day = `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
    return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`
  }
  if (type !== 'single-select' && type !== 'multi-select') return value
  const labels = optionLabels(config?.options, value)
  return Array.isArray(value) ? labels : labels.length ? labels[0] : ''
}

const isPlainText = (type: string) => type === 'text-short' || type === 'text-long'

/** A cell's value after its column changed from one type to another. The first rule that fits decides. */
export function convertCellValue(from: string, to: string, value: unknown, region?: Region): unknown {
  if (from === to) return value
  if (value == null) return emptyFieldValue(to)
  if (TEXT_TYPES.has(from) && TEXT_TYPES.has(to)) return value
  if (isPlainText(to)) return toPlainText(from, value, region)
  switch (to) {
    case 'number':
      if (isPlainText(from)) return readLeadingNumber(asText(value), region)
      if (from === 'date') return typeof value === 'number' ? value : null
      return from === 'checkbox' ? Number(value === true) : null
    case 'date':
      if (isPlainText(from)) return readCellDate(asText(value), undefined, region)
      return from === 'number' && typeof value === 'number' ? value : null
    case 'checkbox':
      if (from === 'number') return value !== 0
      return isPlainText(from) && asText(value).trim() !== ''
    default:
      return emptyFieldValue(to)
  }
}

/** A number as the region writes it, so that it is read back as the same one. */
export const writeNumber = (value: number, region?: Region): string =>
  region?.decimalComma ? String(value).replace('.', ',') : String(value)

/** Rows in words, with their numbers as the region writes them: whoever reads the texts has the same numbers. */
export function withWrittenNumbers(rows: string[][], columns: readonly Pick<TableColumn, 'type'>[], region: Region): string[][] {
  if (!region.decimalComma) return rows
  const mapNumbers = (from: string[][], write: (text: string, c: number) => string) =>
    from.map((row) => row.map((text, c) => (columns[c]?.type === 'number' ? write(text, c) : text)))
  const written = mapNumbers(rows, withDecimalComma)
  const regions = regionsOfRows(written, region)
  // By a "14.30" beside it "1,125" would be a thousand; with one more digit it can't.
  return mapNumbers(written, (text, c) => (!regions[c]?.decimalComma && /^-?[1-9]\d{0,2},\d{3}$/.test(text) ? `${text}0` : text))
}

function toPlainText(from: string, value: unknown, region?: Region): string {
  if (from === 'number') return typeof value === 'number' ? writeNumber(value, region) : asText(value)
  if (from === 'checkbox') return value === true ? 'true' : ''
  if (from === 'date' && typeof value === 'number') return isDay(value) ? new Date(value).toISOString().slice(0, 10) : ''
  return ''
}

// Beyond this a Date holds no time and toISOString throws; years past 9999 are written in another form.
const isDay = (time: number) => time >= -62_167_219_200_000 && time < 253_402_300_800_000

const LEADING = /^[^\d\p{L}]*\d(?:[\d.,'’]| (?=\d{3}))*/u

/** Of "1,240 pieces" the 1240, though a number ends before the comma. Of "8:30" the 8.5 hours, and of a day nothing. */
export function readLeadingNumber(text: string, region?: Region): number | null {
  const time = readTime(text)
  if (time !== undefined) return Number((time * 24).toFixed(4))
  if (readSureDay(text) !== undefined) return null
  const leading = LEADING.exec(text.trim())?.[0].replace(/\D+$/, '')
  return readKeptNumber(text, region) ?? (leading === undefined ? null : readKeptNumber(leading, region))
}
