// Has CSV, JSON and spreadsheet files read as a grid.
import { extname } from 'node:path'
import type { ReadyJson } from '../../bridge/wire.ts'
import { readForPage } from '../export/officeProcess.ts'

export interface GridFailure {
  ok: false
  error: string
}

const READABLE: ReadonlySet<string> = new Set(['.csv', '.json', '.xls', '.xlsx'])

export async function parseGridFromFile(path: string): Promise<ReadyJson | GridFailure> {
  const extension = extname(path).toLowerCase()
  if (!READABLE.has(extension)) return { ok: false, error: `Unsupported file type "${extname(path)}". Use CSV, JSON, XLS, or XLSX.` }
  try {
    return await readForPage({ kind: 'grid-read', file: path, name: extension })
  } catch (error) {
    return { ok: false, error: `Could not read file: ${error instanceof Error ? error.message : String(error)}` }
  }
}
