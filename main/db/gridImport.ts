// Reads CSV, JSON and spreadsheet files as a grid, and turns a grid into the draft of a table.
import { readFile, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { read as readWorkbook, SSF, utils, type WorkSheet } from '@e965/xlsx'
import { zipSync } from 'fflate'
import { decodeText } from '../../shared/decodeText.ts'
import { parseDelimitedText } from '../../shared/delimitedText.ts'
import { type Grid, gridFromCells, guessColumnType } from '../../shared/grids.ts'
import { isObject } from '../../shared/records/common.ts'
import type { TableSchema } from '../../shared/records/table.ts'
import { readZip } from '../zip.ts'

export type GridAnswer = { ok: true; grid: Grid } | { ok: false; error: string }
/** A table made from a file: rows hold texts by column label. */
export interface ImportedTable {
  kind: 'table'
  title: string
  schema: TableSchema
  rows: Record<string, string>[]
  sourcePath: string
}

const MB = 1024 * 1024
const MAX_FILE_BYTES = 64 * MB
const MAX_ROWS = 100_000

class Refusal extends Error {}

export async function parseGridFromFile(path: string): Promise<GridAnswer> {
  const read = READERS.get(extname(path).toLowerCase())
  if (!read) return { ok: false, error: `Unsupported file type "${extname(path)}". Use CSV, JSON, XLS, or XLSX.` }
  try {
    if ((await stat(path)).size > MAX_FILE_BYTES) throw new Refusal('The file is larger than 64 MB. Split it into smaller files first.')
    const cells = await read(await readFile(path))
    if (cells.length > MAX_ROWS) throw new Refusal('The file has more than 100,000 rows. Split it into smaller files first.')
    return { ok: true, grid: gridFromCells(cells) }
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.message }
    return { ok: false, error: `Could not read file: ${error instanceof Error ? error.message : String(error)}` }
  }
}

const READERS = new Map<string, (bytes: Uint8Array) => string[][] | Promise<string[][]>>([
  ['.csv', (bytes) => parseDelimitedText(decodeText(bytes))],
  ['.json', (bytes) => cellsOfJson(decodeText(bytes))],
  ['.xls', cellsOfWorkbook],
  ['.xlsx', cellsOfWorkbook],
])

function cellsOfJson(text: string): string[][] {
  const list: unknown = JSON.parse(text.replace(/^\ufeff/, ''))
  if (!Array.isArray(list)) throw new Refusal('To import as table rows the JSON must be an array of objects.')
  const records = list.filter(isObject).map((record) => new Map(Object.entries(record)))
  if (!records.length) throw new Refusal('No objects found in the JSON array.')
  const keys = [...new Set(records.flatMap((record) => [...record.keys()]))]
  return [keys, ...records.map((record) => keys.map((key) => textOfJson(record.get(key))))]
}

function textOfJson(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

async function cellsOfWorkbook(bytes: Uint8Array): Promise<string[][]> {
  const workbook = readWorkbook(await withinLimits(bytes), { type: 'array', dense: true, cellNF: true, sheetRows: MAX_ROWS + 2 })
  const sheet = workbook.Sheets[workbook.SheetNames[0] ?? '']
  if (!sheet) throw new Refusal('The spreadsheet has no sheets.')
  return cellsOfSheet(sheet, workbook.Workbook?.WBProps?.date1904 === true)
}

/** The library unpacks whatever a file claims to hold, so only what our own reader has admitted is handed to it. */
async function withinLimits(bytes: Uint8Array): Promise<Uint8Array> {
  const isArchive = bytes[0] === 0x50 && bytes[1] === 0x4b
  if (!isArchive) return bytes
  const archive = await readZip(bytes, (name) => /\.(xml|rels|bin)$/i.test(name), { entryBytes: 256 * MB, totalBytes: 384 * MB })
  if (!archive.ok) throw new Refusal(archive.error)
  return zipSync(Object.fromEntries(archive.files), { level: 0 })
}

function cellsOfSheet(sheet: WorkSheet, date1904: boolean): string[][] {
  const range = utils.decode_range(sheet['!ref'] ?? 'A1')
  const rows: ({ t: string; v?: unknown; w?: string; z?: unknown } | undefined)[][] = sheet['!data'] ?? []
  return rows.slice(range.s.r).map((row) =>
    Array.from({ length: range.e.c - range.s.c + 1 }, (_, index) => {
      const cell = row?.[range.s.c + index]
      if (!cell || cell.v == null) return ''
      if (cell.t !== 'n' || typeof cell.v !== 'number') return cell.w ?? String(cell.v)
      if (typeof cell.z === 'string' && SSF.is_date(cell.z)) return dateText(cell.v, date1904)
      // Codes such as "00123" exist only as shown; any other number is worth more without its decoration.
      return cell.w && /^0\d/.test(cell.w) ? cell.w : String(cell.v)
    }),
  )
}

function dateText(serial: number, date1904: boolean): string {
  const { y, m, d, H, M, S } = SSF.parse_date_code(serial, { date1904 }) ?? { y: 0, m: 0, d: 0, H: 0, M: 0, S: 0 }
  const pad = (value: number, length = 2) => String(value).padStart(length, '0')
  const time = H || M || S ? `${pad(H)}:${pad(M)}:${pad(S)}` : ''
  if (serial < 1) return time || '00:00:00'
  return [`${pad(y, 4)}-${pad(m)}-${pad(d)}`, time].filter(Boolean).join(' ')
}

export function gridToTableDraft(grid: Grid, title: string, sourcePath: string): ImportedTable {
  const made = Date.now().toString(36)
  const columns = grid.headers.map((label, index) => ({
    id: `c-${made}-${index}`,
    type: guessColumnType(grid.rows.map((row) => row[label] ?? '')),
    label,
    config: {},
  }))
  const rows = grid.rows.filter((row) => grid.headers.some((header) => row[header]?.trim()))
  return { kind: 'table', title, schema: { columns }, rows, sourcePath }
}
