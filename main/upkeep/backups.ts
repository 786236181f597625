// Copies of the workspace database, made beside the core's thread so that it goes on answering meanwhile.
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { BackupInfo, BackupResult, RestoreResult } from '../../bridge/families/backup.ts'
import { dayText } from '../../shared/workItems/localTime.ts'
import { BACKUP_ENDING, type BackupFile, backupTime, checkBackup, listBackups } from '../db/backup.ts'
import { noteDamage } from '../db/damage.ts'
import { getDb } from '../db/database.ts'
import { faultSentence, isDamage, placeSentence } from '../db/faults.ts'
import { bringFilesBack, forgetFilesAside } from '../db/files.ts'
import { restoreBackup } from '../db/restore.ts'
import DatabaseFile from '../db/sqliteFile.ts'
import { sqlValue } from '../db/statements.ts'
import { userDataDir, userDataPath } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { noteRestored } from '../sync/restored.ts'
import { type CopyAnswer, FILES_TABLE, runCopyThread } from './copyThread.ts'

const DUE_AFTER = 12 * 3_600_000
const KEPT = { auto: 7, 'sync-resume': 5, 'pre-restore': 5 } as const
type Kind = keyof typeof KEPT

/** A copy counts from the moment it has its name: complete, checked and on the disk. The files come along when they are asked for. */
export async function writeBackup(target: string, withFiles = false): Promise<CopyAnswer> {
  const from = getDb().name
  const temporary = `${target}.writing`
  mkdirSync(dirname(target), { recursive: true })
  rmSync(temporary, { force: true })
  try {
    // The library would say of a folder that takes no files that the workspace cannot be opened.
    writeFileSync(temporary, '')
    const answer = await runCopyThread({ do: 'copy', from, to: temporary, ...(withFiles && { folder: userDataDir() }) })
    renameSync(temporary, target)
    return answer
  } catch (error) {
    rmSync(temporary, { force: true })
    if (isDamage(error)) noteDamage(from)
    throw error
  }
}

/** A file that was closed well is opened without a look at it, and disks spoil pages that nobody reads for weeks. */
export async function lookThroughWorkspace(): Promise<void> {
  const from = getDb().name
  try {
    await runCopyThread({ do: 'check', from })
  } catch (error) {
    if (isDamage(error)) noteDamage(from)
    else console.warn('[db] the workspace file could not be looked through:', error)
  }
}

const ofKind = (kind: Kind): BackupFile[] => listBackups(userDataDir()).filter(({ path }) => basename(path).startsWith(`${kind}-`))

function dropOld(kind: Kind): void {
  for (const { path } of ofKind(kind).slice(KEPT[kind])) rmSync(path, { force: true })
}

async function backUp(kind: Kind): Promise<string> {
  const path = userDataPath('backups', `${kind}-${backupTime()}${BACKUP_ENDING}`)
  await writeBackup(path)
  dropOld(kind)
  await forgetFilesAside(listBackups(userDataDir()).at(-1)?.time)
  return path
}

/** A user's own file may end in ".writing" too, but never in this way. */
const UNFINISHED = /\.(?:zvbackup|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\.writing$/

/** What was being written when the application was ended is as large as the workspace, and nobody would ever remove it. */
export function removeLeftovers(now = Date.now()): void {
  for (const folder of [userDataPath('backups'), userDataPath('files')]) {
    if (!existsSync(folder)) continue
    for (const name of readdirSync(folder).filter((one) => UNFINISHED.test(one))) {
      const path = join(folder, name)
      // A younger one may still be in the making.
      if (now - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? now) > 3_600_000) rmSync(path, { force: true })
    }
  }
}

/** At most every twelve hours, and never of a workspace that is still empty. */
export async function autoBackupOnLaunch(now = Date.now()): Promise<string | null> {
  const taken = ofKind('auto')
  // One from the future was made with a wrong clock, and says nothing.
  const newest = taken.find(({ time }) => time - now < DUE_AFTER)
  if (newest && now - newest.time < DUE_AFTER) return null
  if (!taken.length && !sqlValue<[], number>('SELECT count(*) FROM (SELECT 1 FROM nodes LIMIT 1)').get()) return null
  return backUp('auto')
}

const refusal = (error: unknown, sentence = faultSentence(error)) => {
  console.error('[backup] failed:', error)
  return { ok: false, error: sentence ?? 'The backup could not be written. Check the free space of the disk.' } as const
}

export async function snapshotBeforeSyncResume(): Promise<BackupResult> {
  try {
    return { ok: true, path: await backUp('sync-resume') }
  } catch (error) {
    return refusal(error)
  }
}

export function backupInfo(): BackupInfo {
  const all = listBackups(userDataDir())
  return { count: all.length, lastBackupMs: all[0]?.time ?? null, dir: userDataPath('backups') }
}

export async function revealBackups(): Promise<{ ok: boolean }> {
  const folder = userDataPath('backups')
  if (!existsSync(folder)) mkdirSync(folder, { recursive: true })
  const { ok } = await platform().system.openPath(folder)
  return { ok }
}

export async function exportBackup(): Promise<BackupResult> {
  const path = await platform().dialogs.saveAs({
    title: 'Export a OmbrixDesk backup',
    startAt: `OmbrixDesk-${dayText(new Date())}${BACKUP_ENDING}`,
    filters: [{ name: 'OmbrixDesk backup', extensions: ['zvbackup'] }],
  })
  if (!path) return { ok: false, canceled: true }
  try {
    const { failed } = await writeBackup(path, true)
    return { ok: true, path, ...(failed && { leftOut: failed }) }
  } catch (error) {
    return refusal(error, placeSentence(error))
  }
}

/** Backups that hold files are taken apart beside the core's thread: what replaces the workspace is its part of them alone. */
function holdsFiles(path: string): boolean {
  try {
    const db = new DatabaseFile(path, { readonly: true, fileMustExist: true })
    try {
      return db.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(FILES_TABLE) !== undefined
    } finally {
      db.close()
    }
  } catch {
    return false
  }
}

export async function chooseAndRestore(): Promise<RestoreResult> {
  const { count, dir } = backupInfo()
  const [path] = await platform().dialogs.pick('file', {
    title: 'Restore from a OmbrixDesk backup',
    // It mostly lies in a hidden folder, to which the dialog shows no way.
    ...(count && { startAt: dir }),
    filters: [{ name: 'OmbrixDesk backup', extensions: ['zvbackup', 'db'] }],
  })
  if (!path) return { ok: false, canceled: true }
  if (!holdsFiles(path)) return askAndRestore(path)
  const workspace = userDataPath('backups', `incoming-${backupTime()}${BACKUP_ENDING}.writing`)
  mkdirSync(dirname(workspace), { recursive: true })
  try {
    await runCopyThread({ do: 'split', from: path, to: workspace })
    return await askAndRestore(workspace, () => runCopyThread({ do: 'unpack', from: path, folder: userDataDir() }))
  } catch (error) {
    console.error('[backup] the backup could not be taken apart:', error)
    return { ok: false, error: (!isDamage(error) && faultSentence(error)) || 'That file is damaged or is not a backup.' }
  } finally {
    rmSync(workspace, { force: true })
  }
}

/** `prepare` runs once the user has agreed, and before anything is replaced. */
async function askAndRestore(path: string, prepare?: () => Promise<unknown>): Promise<RestoreResult> {
  const check = checkBackup(path)
  if (!check.ok) return check
  const answer = await platform().dialogs.ask({
    title: 'Restore from backup',
    text: 'Replace all your current data with this backup?',
    detail:
      'Your current data will be snapshotted first (you can recover it from the backups folder), then replaced. OmbrixDesk will reload when done.',
    warning: true,
    buttons: ['Cancel', 'Replace my data'],
    normal: 0,
    cancel: 0,
  })
  if (answer !== 1) return { ok: false, canceled: true }
  await prepare?.()
  const result = restoreBackup(path)
  if (result.ok) {
    noteRestored()
    await bringFilesBack()
    dropOld('pre-restore')
  }
  return result
}
