// Writes everything the user made as one readable JSON file, row by row: neither the text nor a large table is ever whole in memory,
// and the core stays free for the window. An older file is replaced only by a finished one.
import { open, rename, rm, stat } from 'node:fs/promises'
import { setImmediate as pause } from 'node:timers/promises'
import { newId } from '../../shared/newId.ts'
import { getDb } from '../db/database.ts'
import { filesDir } from '../db/files.ts'
import { getActiveOrgId } from '../db/session.ts'
import Database from '../db/sqliteFile.ts'
import { platform } from '../platform/contract.ts'
import { EXPORTED_TABLES, FORMAT, FORMAT_VERSION, filesNote, OMITTED } from './tables.ts'

const PIECE = 512 * 1024
/** The longest stretch of work between two pauses. */
const SLICE_MS = 10

type Counts = Record<string, number>
const indent = (value: unknown, by: string): string => JSON.stringify(value, null, 2).replaceAll('\n', `\n${by}`)

function* written(db: Database, counts: Counts): Generator<string> {
  const files = db.prepare('SELECT count(*) AS count, coalesce(sum(size_bytes), 0) AS totalBytes FROM zv_files').get() as {
    count: number
    totalBytes: number
  }
  const head = {
    format: FORMAT,
    formatVersion: FORMAT_VERSION,
    exportedAt: new Date().toISOString(),
    app: { name: 'OmbrixDesk', version: platform().host.version, schemaUserVersion: db.pragma('user_version', { simple: true }) },
    orgId: getActiveOrgId(),
    counts,
    omitted: OMITTED,
    files: { ...files, storedAt: filesDir(), note: filesNote(files.totalBytes, files.count) },
  }
  yield `${indent(head, '').slice(0, -2)},\n  "tables": {`
  let before = ''
  for (const table of Object.keys(counts)) {
    yield `${before}\n    ${JSON.stringify(table)}: [`
    before = ','
    let comma = ''
    for (const row of db.prepare(`SELECT * FROM "${table}"`).iterate()) {
      yield `${comma}\n      ${indent(row, '      ')}`
      comma = ','
    }
    yield comma ? '\n    ]' : ']'
  }
  yield '\n  }\n}\n'
}

function countRows(db: Database): Counts {
  const here = new Set(db.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all())
  return Object.fromEntries(
    EXPORTED_TABLES.filter((table) => here.has(table)).map((table) => [
      table,
      db.prepare(`SELECT count(*) FROM "${table}"`).pluck().get() as number,
    ]),
  )
}

export async function exportWorkspaceJson(path: string): Promise<{ path: string; bytes: number; counts: Counts }> {
  // A second connection sees one moment of the workspace, whatever is written meanwhile.
  const db = new Database(getDb().name, { readonly: true })
  const temporary = `${path}.${newId()}.writing`
  try {
    db.exec('BEGIN')
    const counts = countRows(db)
    const file = await open(temporary, 'wx')
    try {
      // Appended, since a plain write may leave the end away when the disk is nearly full, and say nothing.
      let piece = ''
      let since = performance.now()
      for (const text of written(db, counts)) {
        piece += text
        if (piece.length >= PIECE) {
          await file.appendFile(piece)
          piece = ''
        } else if (performance.now() - since > SLICE_MS) await pause()
        else continue
        since = performance.now()
      }
      await file.appendFile(piece)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temporary, path)
    return { path, bytes: (await stat(path)).size, counts }
  } finally {
    db.close()
    await rm(temporary, { force: true })
  }
}
