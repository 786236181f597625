// Opens the workspace file, whatever state it is in. A damaged file is set aside, never deleted, and the
// newest good backup takes its place; a file that is only locked or unreachable stays where it is.
import { closeSync, copyFileSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { type BackupFile, backupTime, checkBackup, copyDatabase, listBackups } from './backup.ts'
import { damageWasMet, forgetDamage, noteDamage } from './damage.ts'
import { faultSentence, isDamage, speak } from './faults.ts'
import { rescueRows } from './rescue.ts'
import { applySchemaAndMigrations, SCHEMA_VERSION } from './schema/index.ts'
import DatabaseFile, { type Database } from './sqliteFile.ts'
import { writeFileWhole } from './userData.ts'

export const DATABASE_FILE = 'zorvane.db'

export type Opening =
  | { state: 'ready' }
  | {
      state: 'restored'
      /** Where the damaged file is kept; null when the file was missing. */
      setAside: string | null
      /** Null when there was no good one. */
      backup: BackupFile | null
      /** Rows of the damaged file that could still be read and were missing or newer. */
      rescued: number
    }

export function openWorkspace(folder: string): { db: Database; opening: Opening } {
  mkdirSync(folder, { recursive: true })
  const file = join(folder, DATABASE_FILE)
  // A restore that was cut off between its two steps.
  if (!existsSync(file) && existsSync(file + FORMER)) moveDatabase(file + FORMER, file)
  try {
    // To the library a missing or empty file is a new workspace; to a user with backups it is a lost one.
    if (!(existsSync(file) && statSync(file).size) && listBackups(folder).length)
      throw new DamagedFile('The workspace file is missing or empty.')
    const db = open(file)
    removeDatabase(file + FORMER)
    return { db, opening: { state: 'ready' } }
  } catch (error) {
    if (!isDamage(error)) throw error
    console.error(`[db] ${file} is damaged:`, error)
  }
  const setAside = moveAside(file)
  const { db, backup } = openNewestBackup(folder, file)
  const rescued = setAside ? rescueRows(setAside, db) : 0
  console.warn(`[db] opened ${backup?.path ?? 'an empty workspace'}, rescued ${rescued} row(s); the damaged file is kept as ${setAside}`)
  return { db, opening: { state: 'restored', setAside, backup, rescued } }
}

function openNewestBackup(folder: string, file: string): { db: Database; backup: BackupFile | null } {
  for (const backup of listBackups(folder)) {
    if (!checkBackup(backup.path).ok) continue
    try {
      putInPlace(backup.path, file)
      return { db: open(file), backup }
    } catch (error) {
      if (!isDamage(error)) throw error
      removeDatabase(file)
    }
  }
  return { db: open(file), backup: null }
}

class DamagedFile extends Error {
  readonly code = 'SQLITE_CORRUPT'
}

function open(file: string): Database {
  const existed = existsSync(file)
  const isSuspect = existed && damageWasMet(file)
  const closedWell = existed && !isSuspect && wasClosedWell(file)
  let db: Database | null = null
  try {
    db = new DatabaseFile(file, { timeout: 1000 })
    db.pragma('journal_mode = WAL')
    // What we confirm to the user has reached the disk, also when the power fails.
    db.pragma('synchronous = FULL')
    db.pragma('foreign_keys = ON')
    db.pragma('cache_size = -32000')
    db.pragma('temp_store = MEMORY')
    if (isSuspect) checkAll(db)
    else if (existed && !closedWell) checkTables(db)
    forgetDamage(file)
    forgetCleanClose(file)
    const version = Number(db.pragma('user_version', { simple: true }))
    if (version < SCHEMA_VERSION && existed && db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table'").get())
      copyFirst(db, dirname(file))
    applySchemaAndMigrations(db)
    if (version < SCHEMA_VERSION) db.pragma(`user_version = ${SCHEMA_VERSION}`)
    // From here on whoever reads or writes hears of a fault in a sentence instead of the library's code words.
    db.onFault((fault) => {
      speak(fault)
      if (isDamage(fault)) noteDamage(file)
    })
    return db
  } catch (error) {
    db?.close()
    const sentence = faultSentence(error)
    if (sentence && !isDamage(error) && error instanceof Error) error.message = sentence
    throw error
  }
}

/** Reads every row of the ordinary tables; the search indexes are left out, for they can be made anew and take seconds. */
function checkTables(db: Database): void {
  const tables = db
    .prepare<[], string>("SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%'")
    .pluck()
    .all()
  for (const table of tables) {
    const found = db.pragma(`quick_check("${table}")`, { simple: true })
    if (found !== 'ok') throw new DamagedFile(`${table}: ${found}`)
  }
}

/** After a fault was met somewhere: the search indexes and the indexes of the tables too, since it may be theirs. */
function checkAll(db: Database): void {
  const found = db.pragma('integrity_check(1)', { simple: true })
  if (found !== 'ok') throw new DamagedFile(String(found))
}

function copyFirst(db: Database, folder: string): void {
  try {
    copyDatabase(db, join(folder, 'backups', `pre-migrate-${backupTime()}.zvbackup`))
  } catch (error) {
    // The steps are one transaction, so a migration without its copy still loses nothing.
    console.error('[db] the copy before the migration failed:', error)
  }
}

// ── a file that was closed by us and is unchanged since needs no check ─────────
const closingNote = (file: string) => `${file}-closed`
const stamp = (file: string): string => {
  const { size, mtimeMs } = statSync(file)
  return `${size} ${mtimeMs}`
}

export function noteCleanClose(file: string): void {
  try {
    if (!existsSync(`${file}-wal`)) writeFileWhole(closingNote(file), stamp(file))
  } catch {
    // Without the note the next start looks through the file, which is only slower.
  }
}

function forgetCleanClose(file: string): void {
  rmSync(closingNote(file), { force: true })
}

function wasClosedWell(file: string): boolean {
  try {
    return readFileSync(closingNote(file), 'utf8') === stamp(file)
  } catch {
    return false
  }
}

// ── moving database files ────────────────────────────────────────────────────
const ENDINGS = ['', '-wal', '-shm'] as const
/** The workspace that a restored backup replaces, until that one has opened. */
export const FORMER = '.former'

/** With its log, which may hold the newest writes. */
export function moveDatabase(from: string, to: string): void {
  removeDatabase(to)
  // The file itself goes last: as long as it is there, its log belongs to it.
  for (const ending of [...ENDINGS].reverse()) if (existsSync(from + ending)) renameSync(from + ending, to + ending)
}

export function removeDatabase(file: string): void {
  for (const ending of ENDINGS) rmSync(file + ending, { force: true })
}

function moveAside(file: string): string | null {
  forgetCleanClose(file)
  forgetDamage(file)
  if (!existsSync(file)) return null
  const target = join(dirname(file), 'damaged', `zorvane-${backupTime()}.db`)
  mkdirSync(dirname(target), { recursive: true })
  moveDatabase(file, target)
  return target
}

/** Copies beside the target first, so that a stop half-way leaves no half database. */
export function putInPlace(source: string, file: string): void {
  const temporary = `${file}.restoring`
  copyFileSync(source, temporary)
  const handle = openSync(temporary, 'r+')
  fsyncSync(handle)
  closeSync(handle)
  removeDatabase(file)
  renameSync(temporary, file)
}
