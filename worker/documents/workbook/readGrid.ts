// CSV, JSON and spreadsheet files as the grid of a table: texts under one head row.
import { read, SSF, utils, type WorkSheet } from '@e965/xlsx'
import { decodeText, isNoText } from '../../../shared/decodeText.ts'
import { countCells, countText, type Grid, gridFromCells, MOST_CELL_TEXT, MOST_CELLS } from '../../../shared/grids.ts'
import { isObject } from '../../../shared/records/common.ts'
import { plainNumber, readAmount, readNumber } from '../../../shared/sheets/numbers.ts'
import { timeText } from '../../../shared/sheets/values.ts'
import { packAgain, Refusal, reasonUnread, refuseNoBook, unpack } from '../unpack.ts'
import { plainTextOf, tablesOf } from './plainText.ts'
import { isLength } from './read.ts'
import { lacksResults, resultsOf } from './results.ts'

export type GridAnswer = { ok: true; grid: Grid } | { ok: false; error: string }

const MOST_ROWS = 100_000

/** `extension`: as the file is named, in small letters. */
export function readGrid(bytes: Uint8Array, extension: string): GridAnswer {
  try {
    const { cells, ...how } = readCells(bytes, extension)
    refuseLong(cells.length)
    refuseWide(countCells(cells))
    const grid: Grid = { ...gridFromCells(cells), ...how }
    // Each row names its columns.
    const text = countText(cells) + countText([grid.headers]) * grid.rows.length
    if (text > MOST_CELL_TEXT) throw new Refusal('The file holds more than 60 MB of text. Split it into smaller files first.')
    return { ok: true, grid }
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('[tables] a file could not be read', error)
    const reason = reasonUnread(error)
    // Those of this file are sentences; the others say what "it" is.
    return { ok: false, error: reason.startsWith('it ') ? `Could not read file: ${reason}.` : reason }
  }
}

/** Workbooks and JSON hold the numbers themselves. */
function readCells(bytes: Uint8Array, extension: string): Pick<Grid, 'isWritten' | 'decimalComma' | 'sheet'> & { cells: string[][] } {
  if (extension === '.json') return { cells: cellsOfJson(decodeText(bytes)) }
  const text = plainTextOf(bytes, extension)
  if (text === undefined) return cellsOfWorkbook(bytes)
  if (isNoText(text)) throw new Refusal('The file holds no text, whatever its name says.')
  const { tables, decimalComma } = tablesOf(text)
  return { cells: tables[0] ?? [], isWritten: true, ...(decimalComma && { decimalComma }) }
}

function refuseLong(rows: number): void {
  if (rows > MOST_ROWS) throw new Refusal('The file has more than 100,000 rows. Split it into smaller files first.')
}
/** Before the rows are made as long as the longest of them. */
function refuseWide(count: number): void {
  if (count <= MOST_CELLS) return
  const most = MOST_CELLS.toLocaleString('en-GB')
  throw new Refusal(`The file would need more than ${most} cells, since one of its rows is very long. Shorten that row first.`)
}

function cellsOfJson(text: string): string[][] {
  const list: unknown = JSON.parse(text.replace(/^\ufeff/, ''))
  if (!Array.isArray(list)) throw new Refusal('To import as table rows the JSON must be an array of objects.')
  const records = list.filter(isObject)
  if (!records.length) throw new Refusal('No objects found in the JSON array.')
  refuseLong(records.length + 1)
  const keys = new Set<string>()
  for (const record of records) for (const key of Object.keys(record)) keys.add(key)
  refuseWide(keys.size * records.length)
  const columns = [...keys]
  const cellOf = (record: Readonly<Record<string, unknown>>, key: string) => (Object.hasOwn(record, key) ? textOfJson(record[key]) : '')
  return [columns, ...records.map((record) => columns.map((key) => cellOf(record, key)))]
}

function textOfJson(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function cellsOfWorkbook(bytes: Uint8Array): Pick<Grid, 'sheet'> & { cells: string[][] } {
  refuseNoBook(bytes)
  const isArchive = bytes[0] === 0x50 && bytes[1] === 0x4b
  const parts = isArchive ? unpack(bytes, (part) => /\.(xml|rels|bin)$/i.test(part)) : undefined
  const workbook = read(parts ? packAgain(parts) : bytes, { type: 'array', dense: true, cellNF: true })
  const [name = '', ...others] = workbook.SheetNames
  const sheet = workbook.Sheets[name]
  if (!sheet) throw new Refusal('The spreadsheet has no sheets.')
  if (parts && lacksResults(parts)) fillResults(sheet, resultsOf(bytes, name))
  return { cells: cellsOfSheet(sheet, workbook.Workbook?.WBProps?.date1904 === true), ...(others.length && { sheet: name }) }
}

function fillResults(sheet: WorkSheet, results: ReturnType<typeof resultsOf>): void {
  const rows = (sheet['!data'] ?? []) as Cells[]
  sheet['!data'] = rows as WorkSheet['!data']
  const used = utils.decode_range(sheet['!ref'] ?? 'A1')
  for (const { r, c, result } of results) {
    const row = rows[r] ?? []
    const value = readNumber(result)
    row[c] = { ...row[c], ...(value === undefined ? { t: 's', v: result, w: result } : { t: 'n', v: value, w: undefined }) }
    rows[r] = row
    used.s.c = Math.min(used.s.c, c)
  }
  sheet['!ref'] = utils.encode_range(used)
}

type Cells = ({ t: string; v?: unknown; w?: string; z?: unknown } | undefined)[]

/** Rows that hold nothing are not there, and each ends with its last cell: two cells may lie a million rows apart. */
function cellsOfSheet(sheet: WorkSheet, date1904: boolean): string[][] {
  const { s: start } = utils.decode_range(sheet['!ref'] ?? 'A1')
  const rows = ((sheet['!data'] ?? []) as Cells[]).filter((row) => row)
  refuseWide(countCells(rows))
  return rows.map((row) => Array.from(row.slice(start.c), (cell) => textOfCell(cell, date1904)))
}

function textOfCell(cell: Cells[number], date1904: boolean): string {
  if (!cell || cell.v == null) return ''
  if (cell.t !== 'n' || typeof cell.v !== 'number') return cell.w ?? String(cell.v)
  if (typeof cell.z === 'string' && isLength(cell.z)) return timeText(cell.v)
  if (typeof cell.z === 'string' && SSF.is_date(cell.z)) return dateText(cell.v, date1904)
  // Codes such as "00123" exist only as shown.
  return cell.w && /^0\d/.test(cell.w) ? cell.w : withSign(cell.v, typeof cell.z === 'string' ? cell.z : '')
}

/** Without the decoration of its format, but for the sign that says what it counts: 0.19 that shows as 19% is no 0.19 to its reader. */
function withSign(value: number, code: string): string {
  const [format = ''] = code.split(';')
  if (/(?<!\\)%/.test(format.replace(/"[^"]*"/g, ''))) return `${plainNumber(Number((value * 100).toPrecision(15)))}%`
  const sign = /\[\$([^\]-]+)/.exec(format)?.[1] ?? /[\p{Sc}]/u.exec(format.replace(/\[[^\]]*\]/g, ''))?.[0]
  const plain = plainNumber(value)
  const written = sign && (format.indexOf(sign) < format.search(/[0#]/) ? `${sign}${plain}` : `${plain} ${sign}`)
  return written && readAmount(written) !== undefined ? written : plain
}

function dateText(serial: number, date1904: boolean): string {
  const { y, m, d, H, M, S } = SSF.parse_date_code(serial, { date1904 }) ?? { y: 0, m: 0, d: 0, H: 0, M: 0, S: 0 }
  const pad = (value: number, length = 2) => String(value).padStart(length, '0')
  const time = H || M || S ? `${pad(H)}:${pad(M)}:${pad(S)}` : ''
  if (serial < 1) return time || '00:00:00'
  return [`${pad(y, 4)}-${pad(m)}-${pad(d)}`, time].filter(Boolean).join(' ')
}
