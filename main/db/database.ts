// The one connection to the workspace database: opened on first use, kept for the life of the process.
import { noteCleanClose, type Opening, openWorkspace } from './opening.ts'
import type { Database } from './sqliteFile.ts'
import { userDataDir } from './userData.ts'

let connection: Database | null = null
let lastOpening: Opening | null = null
const forgetters = new Set<() => void>()
let ended = false

/** Throws a whole sentence when the workspace cannot be opened; a later call tries again. */
export function getDb(): Database {
  if (connection) return connection
  if (ended) throw new Error('OmbrixDesk is closing.')
  const { db, opening } = openWorkspace(userDataDir())
  lastOpening = opening
  connection = db
  return db
}

/** For what must not open the workspace by itself, such as the record of a crash. */
export const databaseIsOpen = (): boolean => connection !== null

/** What the last opening had to do; null before the first one. The window tells the user of anything but `ready`. */
export function openingReport(): Opening | null {
  return lastOpening
}

/** For caches that rest on the database's content: they are forgotten whenever it closes. */
export function onDatabaseClose(forget: () => void): () => void {
  forgetters.add(forget)
  return () => forgetters.delete(forget)
}

export function closeDb(): void {
  if (!connection) return
  const db = connection
  connection = null
  for (const forget of forgetters) forget()
  try {
    db.pragma('optimize')
    forgetSmallTables(db)
  } catch (error) {
    console.warn('[db] PRAGMA optimize on close failed:', error)
  }
  const file = db.name
  db.close()
  noteCleanClose(file)
}

/** Closes it for good: work still under way in the background must not open it again while the application ends. */
export function endDb(): void {
  ended = true
  closeDb()
}

/** Figures of a table that is nearly empty make the planner read it whole, still when it has long grown. */
function forgetSmallTables(db: Database): void {
  if (db.prepare("SELECT 1 FROM sqlite_master WHERE name = 'sqlite_stat1'").get())
    db.exec('DELETE FROM sqlite_stat1 WHERE CAST(stat AS INTEGER) < 1000')
}
