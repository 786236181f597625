// Replaces the whole workspace by a backup, in one go and with a way back.
import { copyFileSync, existsSync, renameSync, rmSync } from 'node:fs'
import { backupTime, checkBackup, copyDatabase } from './backup.ts'
import { forgetDamage } from './damage.ts'
import { closeDb, getDb } from './database.ts'
import { faultSentence, isDamage } from './faults.ts'
import { DATABASE_FILE, FORMER, moveDatabase } from './opening.ts'
import DatabaseFile from './sqliteFile.ts'
import { userDataPath } from './userData.ts'

/** Waits for nothing, so that no background work opens the database half-way. */
export function restoreBackup(source: string): { ok: true; safetyBackupPath: string } | { ok: false; error: string } {
  const check = checkBackup(source)
  if (!check.ok) return check
  const file = userDataPath(DATABASE_FILE)
  const safetyBackupPath = userDataPath('backups', `pre-restore-${backupTime()}.zvbackup`)
  const incoming = `${file}.restoring`
  const former = file + FORMER
  const failed = (error: unknown) => {
    console.error('[backup] the restore failed:', error)
    rmSync(incoming, { force: true })
    return { ok: false, error: faultSentence(error) ?? 'The backup could not be restored. Your current data is unchanged.' } as const
  }
  let isDamaged = false
  try {
    copyDatabase(getDb(), safetyBackupPath)
  } catch (error) {
    // Whoever restores may do so because of it. The file is then kept as it is.
    if (!isDamage(error)) return failed(error)
    isDamaged = true
  }
  try {
    copySource(source, incoming)
  } catch (error) {
    return failed(error)
  }
  closeDb()
  try {
    if (isDamaged) copyFileSync(file, safetyBackupPath)
    forgetDamage(file)
    moveDatabase(file, former)
    renameSync(incoming, file)
    getDb()
  } catch (error) {
    closeDb()
    if (existsSync(former)) moveDatabase(former, file)
    getDb()
    return failed(error)
  }
  return { ok: true, safetyBackupPath }
}

/** Through the library: the newest writes of a workspace that was not closed well stand in the log beside it. */
function copySource(source: string, target: string): void {
  const db = new DatabaseFile(source, { readonly: true, fileMustExist: true })
  try {
    copyDatabase(db, target)
  } finally {
    db.close()
  }
}
