// Copies of the workspace database, made beside the core's thread so that it goes on answering meanwhile.
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { BackupInfo, BackupResult, RestoreResult } from '../../bridge/families/backup.ts'
import { BACKUP_ENDING, type BackupFile, backupTime, checkBackup, listBackups } from '../db/backup.ts'
import { getDb } from '../db/database.ts'
import { faultSentence } from '../db/faults.ts'
import { restoreBackup } from '../db/restore.ts'
import { sqlValue } from '../db/statements.ts'
import { userDataDir, userDataPath } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'

const DUE_AFTER = 12 * 3_600_000
const KEPT = { auto: 7, 'sync-resume': 5, 'pre-restore': 5 } as const
type Kind = keyof typeof KEPT

// Plain script, because a thread is given text and not a built file: the same holds in tests and in the built core.
const COPY = `
const { workerData } = require('node:worker_threads')
const { closeSync, fsyncSync, openSync } = require('node:fs')
const { DatabaseSync } = require('node:sqlite')
const db = new DatabaseSync(workerData.from, { timeout: 10000 })
db.prepare('VACUUM INTO ?').run(workerData.to)
db.close()
const copy = new DatabaseSync(workerData.to, { readOnly: true })
const state = copy.prepare('PRAGMA quick_check(1)').get().quick_check
copy.close()
if (state !== 'ok') throw new Error('The copy is damaged: ' + state)
const file = openSync(workerData.to, 'r+')
fsyncSync(file)
closeSync(file)`

/** A copy counts from the moment it has its name: complete, checked and on the disk. */
export async function writeBackup(target: string): Promise<void> {
  const from = getDb().name
  const temporary = `${target}.writing`
  mkdirSync(dirname(target), { recursive: true })
  rmSync(temporary, { force: true })
  try {
    await new Promise<void>((done, fail) => {
      const thread = new Worker(COPY, { eval: true, workerData: { from, to: temporary } })
      thread.once('error', fail)
      thread.once('exit', (code) => (code === 0 ? done() : fail(new Error(`The copy ended with ${code}.`))))
    })
    renameSync(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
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

const refusal = (error: unknown) => {
  console.error('[backup] failed:', error)
  return { ok: false, error: faultSentence(error) ?? 'The backup could not be written. Check the free space of the disk.' } as const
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
    startAt: `OmbrixDesk-${new Date().toISOString().slice(0, 10)}${BACKUP_ENDING}`,
    filters: [{ name: 'OmbrixDesk backup', extensions: ['zvbackup'] }],
  })
  if (!path) return { ok: false, canceled: true }
  try {
    await writeBackup(path)
    return { ok: true, path }
  } catch (error) {
    return refusal(error)
  }
}

export async function chooseAndRestore(): Promise<RestoreResult> {
  const { dialogs } = platform()
  const [path] = await dialogs.pick('file', {
    title: 'Restore from a OmbrixDesk backup',
    filters: [{ name: 'OmbrixDesk backup', extensions: ['zvbackup', 'db'] }],
  })
  if (!path) return { ok: false, canceled: true }
  const check = checkBackup(path)
  if (!check.ok) return check
  const answer = await dialogs.ask({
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
  const result = restoreBackup(path)
  if (result.ok) dropOld('pre-restore')
  return result
}
