// Has CSV, JSON and spreadsheet files read as a grid, and turns a grid into the draft of a table.
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { type Grid, guessColumnType } from '../../shared/grids.ts'
import type { TableSchema } from '../../shared/records/table.ts'
import { askForOffice } from '../export/officeProcess.ts'

export type GridAnswer = { ok: true; grid: Grid } | { ok: false; error: string }
/** A table made from a file: rows hold texts by column label. */
export interface ImportedTable {
  kind: 'table'
  title: string
  schema: TableSchema
  rows: Record<string, string>[]
  sourcePath: string
}

const READABLE: ReadonlySet<string> = new Set(['.csv', '.json', '.xls', '.xlsx'])
const MOST_FILE_BYTES = 64 * 1024 * 1024

export async function parseGridFromFile(path: string): Promise<GridAnswer> {
  const extension = extname(path).toLowerCase()
  if (!READABLE.has(extension)) return { ok: false, error: `Unsupported file type "${extname(path)}". Use CSV, JSON, XLS, or XLSX.` }
  try {
    if ((await stat(path)).size > MOST_FILE_BYTES) {
      return { ok: false, error: 'The file is larger than 64 MB. Split it into smaller files first.' }
    }
    return await askForOffice<GridAnswer>('grid', { kind: 'grid-read', file: path, name: extension })
  } catch (error) {
    return { ok: false, error: `Could not read file: ${error instanceof Error ? error.message : String(error)}` }
  }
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
