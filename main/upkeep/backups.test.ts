import { existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getDb } from '../db/database.ts'
import { deleteFile, ingestFromBuffer, readFileBytes } from '../db/files.ts'
import { createNode, listNodes } from '../db/nodes.ts'
import DatabaseFile from '../db/sqliteFile.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { autoBackupOnLaunch, chooseAndRestore, exportBackup, removeLeftovers } from './backups.ts'

let database: TestDatabase
let platform: StandIn
beforeEach(() => {
  database = openTestDatabase()
  platform = createStandInPlatform({ folder: database.folder })
  setPlatform(platform)
})
afterEach(() => database.end())

test('a launch backup is due every twelve hours, never of an empty workspace, and seven are kept', async () => {
  expect(await autoBackupOnLaunch()).toBeNull()
  createNode({ kind: 'task', title: 'Desk' })
  expect(await autoBackupOnLaunch()).not.toBeNull()
  expect(await autoBackupOnLaunch()).toBeNull()
  const folder = join(database.folder, 'backups')
  for (let k = 1; k <= 8; k++) {
    for (const name of readdirSync(folder)) utimesSync(join(folder, name), k, k)
    await new Promise((done) => setTimeout(done, 2))
    expect(await autoBackupOnLaunch()).not.toBeNull()
  }
  expect(readdirSync(folder)).toHaveLength(7)
  expect(await autoBackupOnLaunch(Date.now() - 1e9)).not.toBeNull()
})

test('a copy that was cut off is cleared away, one that is being made is not', async () => {
  createNode({ kind: 'task', title: 'Desk' })
  await autoBackupOnLaunch()
  const folder = join(database.folder, 'backups')
  const [backup] = readdirSync(folder)
  for (const name of ['old', 'new']) writeFileSync(join(folder, `${name}.zvbackup.writing`), 'half')
  utimesSync(join(folder, 'old.zvbackup.writing'), 1, 1)
  const own = await ingestFromBuffer({ buffer: Buffer.from('mine'), originalName: 'novel.writing' })
  utimesSync(own.storedPath, 1, 1)
  writeFileSync(`${own.storedPath}.${own.id}.writing`, 'half')
  utimesSync(`${own.storedPath}.${own.id}.writing`, 1, 1)
  removeLeftovers()
  expect(readdirSync(folder).sort()).toEqual([backup, 'new.zvbackup.writing'])
  expect(readdirSync(join(database.folder, 'files'))).toEqual([basename(own.storedPath)])
})

test('a backup for a place that takes no files says nothing of the workspace', async () => {
  writeFileSync(join(database.folder, 'letter.txt'), '')
  platform.answers.saveAs.push(join(database.folder, 'letter.txt', 'own.zvbackup'))
  expect(await exportBackup()).toEqual({ ok: false, error: expect.stringMatching(/^The file could not be saved there/) })
})

test('an exported backup holds the stored files, and a restore on another computer brings them along', async () => {
  const { storedPath } = await ingestFromBuffer({ buffer: Buffer.alloc(9 * 1024 * 1024, 'letter '), originalName: 'letter.txt' })
  const empty = await ingestFromBuffer({ buffer: Buffer.alloc(0), originalName: 'empty.txt' })
  const before = readFileSync(storedPath)
  const taken = join(tmpdir(), `taken-${process.pid}.zvbackup`)
  platform.answers.saveAs.push(taken)
  expect(await exportBackup()).toEqual({ ok: true, path: taken })
  database.end()

  database = openTestDatabase()
  const foreign = new DatabaseFile(taken)
  foreign.prepare('INSERT INTO backup_files VALUES (?, 0, ?)').run('files/../../outside.txt', Buffer.from('no'))
  foreign.close()
  platform = createStandInPlatform({ folder: database.folder })
  setPlatform(platform)
  platform.answers.pick.push([taken])
  platform.answers.ask.push(1)
  expect(await chooseAndRestore()).toMatchObject({ ok: true })
  rmSync(taken)
  const stored = join(database.folder, 'files', basename(storedPath))
  expect(readFileSync(stored).equals(before)).toBe(true)
  expect(readFileSync(join(database.folder, 'files', basename(empty.storedPath)))).toHaveLength(0)
  expect(existsSync(join(database.folder, '..', 'outside.txt'))).toBe(false)
  expect(getDb().prepare("SELECT name FROM sqlite_master WHERE name = 'backup_files'").all()).toEqual([])
})

test('a restore brings the workspace back, keeps the present one, and refuses what is no backup', async () => {
  createNode({ kind: 'task', title: 'Before' })
  const file = join(database.folder, 'mine.zvbackup')
  platform.answers.saveAs.push(file)
  expect(await exportBackup()).toEqual({ ok: true, path: file })
  createNode({ kind: 'task', title: 'After' })
  const titles = () => listNodes().map(({ title }) => title)

  const text = join(database.folder, 'x.zvbackup')
  writeFileSync(text, 'only text')
  platform.answers.pick.push([text], [file], [file])
  expect(await chooseAndRestore()).toEqual({ ok: false, error: 'That file is damaged or is not a backup.' })
  expect(await chooseAndRestore()).toEqual({ ok: false, canceled: true })
  expect(titles()).toContain('After')

  platform.answers.ask.push(1)
  const restored = await chooseAndRestore()
  expect(titles()).toEqual(['Before'])
  platform.answers.pick.push([restored.ok ? restored.safetyBackupPath : ''])
  platform.answers.ask.push(1)
  await chooseAndRestore()
  expect(titles().sort()).toEqual(['After', 'Before'])
})

test('an automatic backup brings back files that were deleted for good since then, contents and all', async () => {
  createNode({ kind: 'task', title: 'Desk' })
  const { id } = await ingestFromBuffer({ buffer: Buffer.from('signed'), originalName: 'contract.txt' })
  const backup = await autoBackupOnLaunch()
  await deleteFile(id)
  expect(await readFileBytes(id)).toBeNull()
  platform.answers.pick.push([backup ?? ''])
  platform.answers.ask.push(1)
  expect(await chooseAndRestore()).toMatchObject({ ok: true })
  expect(Buffer.from((await readFileBytes(id))?.bytes ?? []).toString()).toBe('signed')
})
