// Reads an export back. Rows are only added: one that exists is never touched, and when anything at all goes wrong, nothing was done.
import type { WorkspaceImport } from '../../bridge/families/workspaceExport.ts'
import { isObject } from '../../shared/records/common.ts'
import { getDb } from '../db/database.ts'
import { faultSentence } from '../db/faults.ts'
import { sql } from '../db/statements.ts'
import { type JsonPiece, jsonPieces } from './jsonPieces.ts'
import { EXPORTED_TABLES, FORMAT, FORMAT_VERSION } from './tables.ts'

class Refusal extends Error {}

/** Other devices of whoever imports have none of these rows. */
const UNSYNCED: Readonly<Record<string, unknown>> = { sync_rev: 0, needs_sync: 1 }

/** Whether the row was added; null for what cannot be one here: another table, or nothing that the table knows. */
function writer() {
  const db = getDb()
  const known = new Set<string>(EXPORTED_TABLES)
  const columnsOf = new Map<string, ReadonlySet<string>>()
  return (table: string, row: unknown): boolean | null => {
    if (!known.has(table)) return null
    let columns = columnsOf.get(table)
    if (!columns) {
      columns = new Set((db.pragma(`table_info("${table}")`) as { name: string }[]).map(({ name }) => name))
      columnsOf.set(table, columns)
    }
    if (!isObject(row)) return null
    const names = Object.keys(row).filter((name) => columns.has(name))
    if (!names.length) return null
    for (const name of Object.keys(UNSYNCED)) if (columns.has(name) && !names.includes(name)) names.push(name)
    const list = names.map((name) => `"${name}"`).join()
    const values = names.map((name) => (Object.hasOwn(UNSYNCED, name) ? UNSYNCED[name] : row[name]))
    try {
      return sql(`INSERT OR IGNORE INTO "${table}" (${list}) VALUES (${names.map(() => '?').join()})`).run(...values).changes > 0
    } catch {
      return false
    }
  }
}

function checkHead({ name, value }: { name: string; value: unknown }): void {
  if (name === 'format' && value !== FORMAT) throw new Refusal('not a Ombrix workspace export')
  if (name === 'formatVersion' && value !== FORMAT_VERSION)
    throw new Refusal(`unsupported export version ${String(value)}; this build reads version ${FORMAT_VERSION}`)
}

export function importWorkspaceJson(path: string): WorkspaceImport {
  const byTable: Record<string, { imported: number; skipped: number }> = {}
  const failed = (reason: string): WorkspaceImport => ({ ok: false, imported: 0, skipped: 0, byTable: {}, reason })
  const head: Record<string, unknown> = {}
  const pieces = function* (): Generator<JsonPiece> {
    try {
      yield* jsonPieces(path, 'tables')
    } catch (error) {
      console.error('[workspace-export] a file could not be read:', error)
      throw new Refusal('could not read the file: it is damaged or incomplete, or no workspace export')
    }
  }
  const check = () => {
    if (head.format === undefined) throw new Refusal('not a Ombrix workspace export')
    if (head.formatVersion === undefined) checkHead({ name: 'formatVersion', value: undefined })
  }
  const db = getDb()
  try {
    db.transaction(() => {
      db.pragma('defer_foreign_keys = ON')
      const insert = writer()
      let isChecked = false
      for (const piece of pieces()) {
        if ('name' in piece) {
          checkHead(piece)
          head[piece.name] = piece.value
          continue
        }
        if (!isChecked) check()
        isChecked = true
        const added = insert(piece.list, piece.item)
        if (added === null) continue
        const count = byTable[piece.list] ?? { imported: 0, skipped: 0 }
        byTable[piece.list] = count
        if (added) count.imported++
        else count.skipped++
      }
      check()
    })()
  } catch (error) {
    if (error instanceof Refusal) return failed(error.message)
    console.error('[workspace-export] the import failed:', error)
    return failed(`import failed and was rolled back: ${faultSentence(error) ?? 'its records do not fit together'}`)
  }
  const total = (of: 'imported' | 'skipped') => Object.values(byTable).reduce((sum, count) => sum + count[of], 0)
  const fromVersion = isObject(head.app) && typeof head.app.version === 'string' ? head.app.version : null
  const exportedAt = typeof head.exportedAt === 'string' ? head.exportedAt : null
  return { ok: true, imported: total('imported'), skipped: total('skipped'), byTable, exportedAt, fromVersion }
}
