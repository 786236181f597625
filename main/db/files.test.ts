import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { collides } from '../../shared/placement/overlaps.ts'
import { fromWidgetFileRef } from '../../shared/widgetFiles.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { changeDocument } from './documentSnapshots.ts'
import { createDocument, getDocument, listDocuments, purgeDocument, restoreDocument, trashDocument } from './documents.ts'
import {
  createFolder,
  fileDocument,
  filesShown,
  folderPath,
  getFileEntry,
  isEntryStillShown,
  listFileEntries,
  listTrashedFileEntries,
  locateDocument,
  moveFileEntry,
  purgeFileEntry,
  purgeTrashedFileEntries,
  renameFileEntry,
  restoreFileEntries,
  restoreFileEntryDeep,
  searchFileEntries,
  trashFileEntry,
  unfiledDocuments,
} from './fileManager.ts'
import { deleteFile, fileBlobs, filesMissingBytes, getFile, hasFileBytes, ingestFromBuffer, readFileBytes } from './files.ts'
import { addEntryTags, createSmartFolder, entriesByTag, listAllTags, smartFolderEntries, untaggedEntries } from './fileTags.ts'
import { createNode } from './nodes.ts'
import { setActiveOrgId } from './session.ts'
import { createTemplate } from './templates.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { trashNode } from './trash.ts'
import { createWidgetFile } from './widgetFiles.ts'
import { getWidget } from './widgetRecords.ts'
import { createWidget } from './widgets.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  const pictures = {
    measure: async (bytes: Uint8Array) => {
      const { width, height } = await sharp(bytes).metadata()
      return { width, height }
    },
    convert: async (bytes: Uint8Array, to: { size?: { width: number; height: number }; format: 'png' | 'jpeg' }) =>
      sharp(bytes).resize(to.size?.width, to.size?.height).toFormat(to.format).toBuffer(),
  }
  setPlatform({ ...createStandInPlatform(), pictures })
})
afterAll(() => {
  setPlatform(null)
  workspace.end()
})
beforeEach(() => {
  for (const table of ['zv_files', 'zv_file_tags', 'documents']) workspace.db.exec(`DELETE FROM ${table}`)
})

const ingest = (originalName: string, buffer: Uint8Array = Buffer.from('abc'), parentId: string | null = null) =>
  ingestFromBuffer({ buffer, originalName, parentId })

test('bytes are stored, read and deleted with their row', async () => {
  const file = await ingest('../Plan.TXT')
  expect(file).toMatchObject({ originalName: '../Plan.TXT', ext: '.txt', mimeType: 'text/plain', sizeBytes: 3 })
  expect(Buffer.from((await readFileBytes(file.id))?.bytes ?? []).toString()).toBe('abc')
  expect(readdirSync(join(workspace.folder, 'files'))).toEqual([`${file.id}.txt`])
  renameFileEntry(file.id, 'Guests')
  expect(getFile(file.id)?.originalName).toBe('Guests.txt')
  expect([await deleteFile(file.id), await deleteFile(file.id), existsSync(file.storedPath)]).toEqual([true, false, false])
})

test.each([
  ['a', '/../../outside'],
  ['../outside', ''],
  ['a/b', '.txt'],
  ['', '.txt'],
  ['a', '.\0'],
  ['a', 'b'],
])('a row named %j with the extension %j reaches nothing outside the folder', async (id, ext) => {
  writeFileSync(join(workspace.folder, 'outside'), 'private')
  workspace.db.prepare('INSERT INTO zv_files (id, ext, created_at) VALUES (?, ?, 0)').run(id, ext)
  expect([await readFileBytes(id), hasFileBytes(id), filesMissingBytes()]).toEqual([null, false, []])
  await expect(fileBlobs.write(id, ext, Buffer.from('x'))).rejects.toThrow('could not be stored')
  await fileBlobs.remove(id, ext)
  expect(existsSync(join(workspace.folder, 'outside'))).toBe(true)
})

test('missing bytes are asked for, but not of huge files', () => {
  const insert = workspace.db.prepare("INSERT INTO zv_files (id, ext, size_bytes, created_at) VALUES (?, '.mp4', ?, 0)")
  insert.run('small', 10)
  insert.run('huge', 60 * 1024 * 1024)
  expect(filesMissingBytes()).toEqual(['small'])
})

test('only large pictures that stay what they are become smaller', async () => {
  const noise = (width: number, height: number, channels: 3 | 4) =>
    sharp({ create: { width, height, channels, background: '#88888888', noise: { type: 'gaussian', mean: 128, sigma: 40 } } })
  const photo = await noise(3200, 2400, 3).jpeg({ quality: 50 }).toBuffer()
  const stored = await ingest('photo.jpg', photo)
  const { width, height } = await sharp(stored.storedPath).metadata()
  expect([width, height, stored.sizeBytes < photo.length]).toEqual([2560, 1920, true])
  const clear = await noise(700, 700, 4).ensureAlpha(0.5).webp({ lossless: true }).toBuffer()
  const small = await noise(300, 300, 3).png().toBuffer()
  for (const [name, bytes] of [
    ['clear.webp', clear],
    ['small.png', small],
    ['photo.gif', photo],
  ] as const) {
    expect((await ingest(name, bytes)).sizeBytes).toBe(bytes.length)
  }
})

test('a folder goes to the trash as a whole and comes back without what was there before', async () => {
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] })
  const folder = createFolder(null, ' Work ')
  const inner = createFolder(folder.id, '')
  const [early, late] = [await ingest('early.txt', undefined, inner.id), await ingest('late.txt', undefined, inner.id)]
  expect([folder.name, inner.name, folderPath(inner.id).map(({ name }) => name)]).toEqual(['Work', 'New folder', ['Work', 'New folder']])
  expect([moveFileEntry(folder.id, inner.id), moveFileEntry(folder.id, folder.id), moveFileEntry(folder.id, 'gone')]).toEqual([
    false,
    false,
    false,
  ])
  trashFileEntry(early.id)
  vi.setSystemTime(2000)
  const ids = trashFileEntry(folder.id)
  expect(ids).toEqual([folder.id, inner.id, late.id])
  expect(listTrashedFileEntries().map(({ id }) => id)).toEqual([folder.id])
  // What comes back without its folder is found at the top.
  restoreFileEntries([late.id])
  expect(listFileEntries(null).map(({ id }) => id)).toEqual([late.id])
  restoreFileEntries(ids)
  expect([getFileEntry(early.id), getFileEntry(inner.id)]).toMatchObject([null, { kind: 'folder', childCount: 0 }])
  trashFileEntry(folder.id)
  expect([purgeFileEntry(folder.id), purgeFileEntry(folder.id), getFile(early.id)]).toEqual([true, false, null])
  await vi.waitFor(() => expect(existsSync(early.storedPath)).toBe(false))
  vi.useRealTimers()
})

test('emptying the trash leaves the pictures that a letter, an earlier version of it or a template still shows', async () => {
  const names = ['now', 'before', 'template', 'its letter', 'trashed', 'nowhere']
  const files = await Promise.all(names.map((name) => ingest(`${name}.txt`)))
  const [now, before, ofTemplate, ofItsLetter, ofTrashed] = files.map(({ id }) => id)
  const picture = (id = '') => ({ type: 'image', attrs: { src: `zv-file://${id}` } })
  const letter = createDocument({ docType: 'doc', title: 'Letter', body: picture(before) })
  changeDocument(letter.id, { body: picture(now) })
  const content = JSON.stringify({ fileIds: [ofTemplate] })
  const itsLetter = createDocument({ docType: 'doc', body: picture(ofItsLetter) }).id
  const widget = { kind: 'gallery', title: '', content, x: 0, y: 0, width: 300, height: 200, color: null }
  createTemplate({ name: 'Weekly', widgets: [widget, { ...widget, kind: 'doc', content: itsLetter }] })
  purgeDocument(itsLetter)
  trashDocument(createDocument({ docType: 'doc', title: 'Old', body: picture(ofTrashed) }).id)
  for (const { id } of files) trashFileEntry(id)
  // Whoever deletes one by hand is told.
  expect(files.map(({ id }) => isEntryStillShown(id))).toEqual([true, false, false, false, false, false])
  expect(filesShown(files.map(({ id }) => id))).toEqual([now])
  expect(await purgeTrashedFileEntries(Date.now() + 1)).toBe(2)
  const left = files.filter(({ id }) => getFile(id)).map(({ originalName }) => originalName)
  expect(left).toEqual(['now.txt', 'before.txt', 'template.txt', 'its letter.txt'])
  expect(await readFileBytes(now ?? '')).not.toBeNull()
})

test('whoever deletes a folder for good is told when a desk shows it', () => {
  const { id } = createFolder(null, 'Summer')
  const taskId = createNode({ kind: 'task', parentId: null, title: 'Fair' }).id
  trashFileEntry(id)
  expect(isEntryStillShown(id)).toBe(false)
  createWidget({ taskId, kind: 'drive', content: id })
  expect(isEntryStillShown(id)).toBe(true)
})

test('a folder is found by its name among more files than a search gives', async () => {
  const { id } = createFolder(null, 'Invoices')
  const exact = createFolder(null, 'Invoice')
  for (let at = 0; at < 201; at++) await ingest(`invoice ${at}.txt`)
  expect(searchFileEntries('invoice')).toHaveLength(200)
  expect(searchFileEntries('invoice')[0]?.id).toBe(exact.id)
  expect(searchFileEntries('invoices', 'folder').map((entry) => entry.id)).toEqual([id])
})

test('a document’s entry and the document go separate ways, unless they went to the trash together', async () => {
  const { id } = createDocument({ docType: 'doc', title: 'Letter 50% off' })
  expect(unfiledDocuments().map((document) => document.id)).toEqual([id])
  const entry = fileDocument(id, createFolder(null, 'Post').id)
  expect(searchFileEntries('50%')).toEqual([entry])
  expect(searchFileEntries('5_%')).toEqual([])
  expect(searchFileEntries('LÉTTER')).toEqual([entry])
  expect(renameFileEntry(entry?.id ?? '', 'Offer')?.name).toBe('Offer')
  expect(() => fileDocument(id, 'gone')).toThrow('that folder no longer exists')
  trashFileEntry(entry?.id ?? '')
  expect([listDocuments().length, unfiledDocuments(), locateDocument(id)]).toEqual([1, [], null])
  expect(fileDocument(id, null)?.id).toBe(entry?.id)

  trashDocument(id)
  expect([await purgeTrashedFileEntries(Date.now() + 1), listFileEntries(null).length]).toEqual([0, 1])
  restoreFileEntries([entry?.id ?? ''])
  expect([locateDocument(id)?.path, getDocument(id)?.title]).toEqual([[], 'Offer'])
  trashDocument(id)
  restoreDocument(id)
  expect(locateDocument(id)?.entryId).toBe(entry?.id)
})

test('a folder that is deleted for good takes along what was deleted in it, and no other document', () => {
  const folder = createFolder(null, 'Notes').id
  const [kept = '', gone = '', table = ''] = ['note', 'note', 'table'].map((kind) => createWidgetFile({ kind, parentId: folder }).id)
  for (const id of [gone, table]) trashDocument(id)
  trashFileEntry(folder)
  expect(purgeFileEntry(folder)).toBe(true)
  expect([kept, gone, table].map((id) => getDocument(id) !== null)).toEqual([true, false, true])
  expect(listFileEntries(null)).toContainEqual(expect.objectContaining({ docId: kept }))
})

test('a work widget that comes back from the trash stands beside what has taken its place', () => {
  const taskId = createNode({ kind: 'task', title: 'Fair' }).id
  const place = { taskId, kind: 'note', content: 'Stall', x: 100, y: 100, width: 300, height: 200 }
  const note = createWidget(place)
  const bringBack = () => {
    trashDocument(fromWidgetFileRef(note.syncGroupId) ?? '')
    restoreFileEntryDeep(listTrashedFileEntries()[0]?.id ?? '')
    return getWidget(note.id)
  }
  expect(bringBack()).toMatchObject({ x: 100, y: 100 })
  const other = createWidget(place)
  expect(collides(bringBack() ?? note, other, 0)).toBe(false)
  expect(getWidget(other.id)).toMatchObject({ x: 100, y: 100 })
})

test('a file that comes back while its plan is in the trash lies at the top', async () => {
  const plan = createNode({ kind: 'folder', parentId: null, title: 'Fair', isPlan: true }).id
  const { id } = await ingest('stall.txt', undefined, plan)
  trashFileEntry(id)
  trashNode(plan)
  restoreFileEntries([id])
  expect(getFileEntry(id)?.parentId).toBeNull()
})

test('what was put into a folder of another workspace lies at the top of its own', () => {
  const estate = createFolder(null, 'Estate')
  setActiveOrgId('firm')
  const counsel = createFolder(estate.id, 'Counsel')
  const seen = [listFileEntries(null), searchFileEntries('estate', 'folder')].map((entries) => entries.map(({ id }) => id))
  setActiveOrgId('personal')
  expect(seen).toEqual([[counsel.id], []])
  expect(listFileEntries(null).map(({ id }) => id)).toEqual([estate.id])
})

test('widget files are filed at the top by themselves', () => {
  const body = { v: 1, kind: 'note', content: '', color: null, titleSource: 'user' }
  const { id } = createDocument({ docType: 'widget', title: 'Note', body })
  expect(listFileEntries(null)).toMatchObject([{ kind: 'doc', docId: id, widgetKind: 'note', name: 'Note' }])
  expect(listFileEntries(null)).toHaveLength(1)
})

test('a user’s tag replaces a proposed one; smart folders need every tag', async () => {
  const { id } = await ingest('Invoice May.txt')
  const other = await ingest('Other.txt')
  addEntryTags(id, [' tax ', '', 'home'], 'ai')
  expect(addEntryTags(id, ['tax'])).toEqual([
    { tag: 'home', source: 'ai' },
    { tag: 'tax', source: 'user' },
  ])
  addEntryTags(other.id, ['tax'], 'ai')
  expect(listAllTags()).toEqual([
    { tag: 'tax', count: 2 },
    { tag: 'home', count: 1 },
  ])
  const ids = (entries: { id: string }[]) => entries.map((entry) => entry.id)
  expect([ids(entriesByTag('home')), untaggedEntries()]).toEqual([[id], []])
  expect(ids(smartFolderEntries(['tax', 'home'], ''))).toEqual([id])
  expect(ids(smartFolderEntries(['tax'], 'MÁY'))).toEqual([id])
  expect(smartFolderEntries([], ' ')).toEqual([])
  expect(createSmartFolder(' ', ['tax', 'home'], '').name).toBe('tax + home')
})
