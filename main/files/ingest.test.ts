import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { closeDb } from '../db/database.ts'
import { exportOmbrixFile } from '../db/envelope.ts'
import { createFolder, listFileEntries, purgeFileEntry, trashFileEntry } from '../db/fileManager.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { createWidgetFile } from '../db/widgetFiles.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { takeInOutsideChanges } from '../sync/fileVersions.ts'
import { noteImportBegun, takeCutOffImports } from './begunImports.ts'
import { ingestFromPath, openExternalUrl, openLocalFile, pickAndIngestFile } from './ingest.ts'
import { importFolderTree, pickEntriesIntoFolder, pickFilesIntoFolder, takePathsIn } from './takeIn.ts'
import { thumbnailForFile } from './thumbnails.ts'

let workspace: TestDatabase
let desktop: StandIn
beforeEach(() => {
  workspace = openTestDatabase()
  desktop = createStandInPlatform()
  setPlatform(desktop)
})
afterEach(() => workspace.end())

const onDisk = (name: string, text = 'twelve cards') => {
  const path = join(workspace.folder, name)
  writeFileSync(path, text)
  return path
}

test('a chosen file is copied into the store; a folder, nothing or a lost path stores nothing', async () => {
  const path = onDisk('Plan for May.TXT')
  desktop.answers.pick.push([path], [workspace.folder], [], [join(workspace.folder, 'gone.txt')])
  const file = await pickAndIngestFile({ title: 'Attach' })
  expect(file).toMatchObject({ originalName: 'Plan for May.TXT', ext: '.txt', sizeBytes: 12 })
  expect(readFileSync(file?.storedPath ?? '', 'utf8')).toBe('twelve cards')
  for (let k = 0; k < 3; k++) expect(await pickAndIngestFile()).toBeNull()
  await expect(ingestFromPath('/no/such file')).rejects.toThrow('File not found: /no/such file')
  expect(readdirSync(join(workspace.folder, 'files'))).toHaveLength(1)
  expect(existsSync(path)).toBe(true)
})

test('what another program saves into a stored file is in its record when somebody comes back', async () => {
  const { id, storedPath } = await ingestFromPath(onDisk('guests.txt'))
  await openLocalFile(id)
  writeFileSync(storedPath, 'twelve cards and a letter')
  await takeInOutsideChanges()
  const [entry] = listFileEntries(null)
  expect(entry).toMatchObject({ id, sizeBytes: 25 })
  expect(entry?.updatedAt).toBeGreaterThan(Date.now() - 60_000)
})

test('a stored program starts only after a yes', async () => {
  const text = await ingestFromPath(onDisk('notes.txt'))
  const program = await ingestFromPath(onDisk('tidy.sh'))
  const opened = () => desktop.asked.filter(([name]) => name === 'system.openPath').length
  expect(await openLocalFile(text.id)).toEqual({ ok: true })
  expect(opened()).toBe(1)
  await openLocalFile(program.id)
  expect(opened()).toBe(1)
  desktop.answers.ask.push(1)
  await openLocalFile(program.id)
  expect(opened()).toBe(2)
  expect(await openLocalFile('unknown')).toEqual({ ok: false, error: 'Unknown file id: unknown' })
})

test('a folder comes in as a tree, without hidden things, links and what is too large', async () => {
  const source = join(workspace.folder, 'Kiln')
  for (const path of ['.git', 'node_modules', 'plans/deep']) mkdirSync(join(source, path), { recursive: true })
  const inside = { 'notes.txt': 'a', '.env': 'b', 'node_modules/x.js': 'c', 'plans/one.txt': 'd', 'plans/deep/two.key': 'e' }
  for (const [name, text] of Object.entries(inside)) writeFileSync(join(source, name), text)
  symlinkSync(source, join(source, 'loop'))
  const done = await importFolderTree(source, null)
  expect(done).toMatchObject({ files: 3, folders: 3, skipped: 4, stopped: false })
  const namesIn = (folder: string | null) => listFileEntries(folder).map(({ name }) => name)
  expect(namesIn(null)).toEqual(['Kiln'])
  expect(namesIn(done.rootId).sort()).toEqual(['notes.txt', 'plans'])
  expect(await importFolderTree(join(source, 'gone'), null)).toMatchObject({ files: 0, folders: 0, rootId: null })
})

test('a folder that came only in part, since the program ended, is told once', async () => {
  const source = join(workspace.folder, 'Kiln')
  mkdirSync(source)
  writeFileSync(join(source, 'notes.txt'), 'a')
  await importFolderTree(source, null)
  noteImportBegun(createFolder(null, 'Glazes').id)
  expect(takeCutOffImports()).toEqual([])
  closeDb()
  expect([takeCutOffImports(), takeCutOffImports()]).toEqual([['Glazes'], []])
})

test('dropped paths: files, folders, and a work widget that becomes one again; a lost one is named', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue()
  const widget = createWidgetFile({ kind: 'note', title: 'Glazes', content: '{}' })
  const file = await exportOmbrixFile(widget.id)
  mkdirSync(join(workspace.folder, 'Box'))
  const paths = [onDisk('a.txt'), join(workspace.folder, 'Box'), onDisk('glazes.ombrix-note', file?.text), '/gone/b.txt']
  const taken = await takePathsIn(paths, null)
  expect(taken).toMatchObject({ files: 2, folders: 1, failed: [{ name: 'b.txt' }] })
  expect(taken.entryIds).toHaveLength(3)
  desktop.answers.pick.push([onDisk('broken.ombrix-note', '{'), onDisk('ok.ombrix-note', file?.text), '/gone'])
  expect((await pickFilesIntoFolder(null)).map(({ originalName }) => originalName)).toEqual(['broken.ombrix-note'])
  desktop.answers.pick.push([onDisk('b.txt'), onDisk('again.ombrix-note', file?.text)])
  const added = await pickEntriesIntoFolder(null)
  expect(listFileEntries(null).flatMap(({ id, name }) => (added.includes(id) ? name : []))).toEqual(['b.txt', 'Glazes'])
  expect(told).toHaveBeenCalled()
  told.mockRestore()
})

test('a picture that goes along with something is waited for', async () => {
  const { id } = await ingestFromPath(onDisk('slow.svg', '<svg xmlns="http://www.w3.org/2000/svg"/>'))
  vi.useFakeTimers()
  try {
    const finishers: ((png: Uint8Array<ArrayBuffer>) => void)[] = []
    desktop.system.thumbnail = () => new Promise((done) => void finishers.push(done))
    const [shown, needed] = [thumbnailForFile(id), thumbnailForFile(id, { isNeeded: true })]
    await vi.waitFor(() => expect(finishers.length).toBe(2))
    await vi.advanceTimersByTimeAsync(5000)
    expect(await shown).toBeNull()
    for (const finish of finishers) finish(new Uint8Array([7]))
    expect((await needed)?.base64).toBe('Bw==')
  } finally {
    vi.useRealTimers()
  }
})

test('a thumbnail is kept until its file changes or goes for good', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"><rect width="64" height="32"/></svg>'
  const { id, storedPath } = await ingestFromPath(onDisk('mark.svg', svg))
  let drawn = 0
  desktop.system.thumbnail = async () => new Uint8Array([++drawn])
  const draw = async (force?: boolean) => Buffer.from((await thumbnailForFile(id, { size: 64, force }))?.base64 ?? '', 'base64')[0]
  expect([await draw(), await draw(), await draw(true)]).toEqual([1, 1, 2])
  const later = Date.now() / 1000 + 60
  utimesSync(storedPath, later, later)
  expect(await draw()).toBe(3)
  expect(readdirSync(join(workspace.folder, 'thumbnails'))).toEqual([`${id}-64.png`])
  trashFileEntry(id)
  purgeFileEntry(id)
  await expect.poll(() => readdirSync(join(workspace.folder, 'thumbnails'))).toEqual([])
  expect(await thumbnailForFile(id)).toBeNull()
})

test.each([
  ['', 'Empty URL'],
  ['no address', 'Not a valid URL'],
  ['mailto:ada@example.org', 'Refused non-http protocol: mailto:'],
])('the address "%s" is refused', async (address, error) => expect(await openExternalUrl(address)).toEqual({ ok: false, error }))
