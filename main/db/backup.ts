// Copies of the workspace database in the folder `backups/`: making, finding and checking them.
import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { SCHEMA_VERSION } from './schema/index.ts'
import DatabaseFile, { type Database } from './sqliteFile.ts'

export const BACKUP_ENDING = '.zvbackup'

/** The time as it stands in file names. */
export function backupTime(at: Date = new Date()): string {
  return at.toISOString().replace(/[:.]/g, '-')
}

/** A stop half-way leaves no file that looks like a backup. */
export function copyDatabase(db: Database, target: string): void {
  mkdirSync(dirname(target), { recursive: true })
  const temporary = `${target}.writing`
  rmSync(temporary, { force: true })
  try {
    db.prepare('VACUUM INTO ?').run(temporary)
    const handle = openSync(temporary, 'r+')
    fsyncSync(handle)
    closeSync(handle)
    renameSync(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

export interface BackupFile {
  path: string
  time: number
}

/** Newest first. */
export function listBackups(folder: string): BackupFile[] {
  const backups = join(folder, 'backups')
  if (!existsSync(backups)) return []
  return readdirSync(backups)
    .filter((name) => name.endsWith(BACKUP_ENDING))
    .map((name) => ({ path: join(backups, name), time: statSync(join(backups, name)).mtimeMs }))
    .sort((a, b) => b.time - a.time)
}

export function checkBackup(path: string): { ok: true } | { ok: false; error: string } {
  const damaged = { ok: false, error: 'That file is damaged or is not a backup.' } as const
  let db: Database
  try {
    db = new DatabaseFile(path, { readonly: true, fileMustExist: true })
  } catch {
    return damaged
  }
  try {
    if (db.pragma('integrity_check(1)', { simple: true }) !== 'ok') return damaged
    const tables = db
      .prepare("SELECT count(*) FROM sqlite_master WHERE type = 'table' AND name IN ('nodes', 'widgets', 'documents')")
      .pluck()
      .get()
    if (tables !== 3) return { ok: false, error: 'That file is not an OmbrixDesk backup.' }
    if (Number(db.pragma('user_version', { simple: true })) > SCHEMA_VERSION)
      return { ok: false, error: 'That backup was made by a newer version. Update first, then restore it.' }
    return { ok: true }
  } catch {
    return damaged
  } finally {
    db.close()
  }
}
