import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { DEFAULT_BRAND_KIT } from '../../shared/records/document.ts'
import { getBrandKit, hasBrandKit, saveBrandKit } from './brand.ts'
import { addDocComment, listDocComments } from './comments.ts'
import { writeWhenSound } from './documentBodies.ts'
import {
  captureDocSnapshot,
  changeDocument,
  listDocSnapshots,
  restoreDocSnapshot,
  saveDocumentBody,
  saveWhenSound,
} from './documentSnapshots.ts'
import {
  createDocument,
  getDocument,
  listDocuments,
  listTrashedDocuments,
  purgeDocument,
  trashDocument,
  updateDocument,
} from './documents.ts'
import { onNotice } from './notices.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

const tree = (text: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
const newDocument = (text = '') => createDocument({ docType: 'doc', title: 'Doc', body: tree(text) })

test('the second of two editors is told, and keeps nothing from the first away', async () => {
  const { id } = newDocument()
  const told: [string, number][] = []
  const stop = onNotice('documentBodyChanged', (changed, rev) => told.push([changed, rev]))
  const first = saveDocumentBody(id, tree('first'), 0)
  const second = saveDocumentBody(id, tree('second'), 0)
  expect(first).toMatchObject({ ok: true, doc: { bodyRev: 1 } })
  expect(second).toMatchObject({ ok: false, reason: 'stale', current: { bodyRev: 1, body: tree('first') } })
  expect(saveDocumentBody('gone', {}, 0)).toEqual({ ok: false, reason: 'missing' })
  updateDocument(id, { title: 'Renamed' })
  expect(getDocument(id)).toMatchObject({ title: 'Renamed', bodyRev: 1 })
  await Promise.resolve()
  expect(told).toEqual([[id, 1]])
  stop()
})

test('a body that cannot be read gives a blank one', () => {
  const { id } = createDocument({ docType: 'sheet' })
  workspace.db.prepare("UPDATE documents SET body = '{broken' WHERE id = ?").run(id)
  expect(getDocument(id)?.body).toMatchObject({ version: 2, sheets: [{ name: 'Sheet 1' }] })
  expect(() => updateDocument(id, { body: 'x'.repeat(65 * 1024 * 1024) })).toThrow('larger than 64 MB')
})

test('a long body that comes as bytes is stored as the same text, unless it is broken', async () => {
  const text = 'Grüße aus der Werkstatt. '.repeat(40_000)
  const bytesOf = (body: object) => new TextEncoder().encode(JSON.stringify(body))
  const body = bytesOf(tree(text))
  const { id } = await writeWhenSound(body, () => createDocument({ docType: 'doc', body }))
  const next = bytesOf(tree(`${text}!`))
  await saveWhenSound(id, next, 0)
  expect(listDocSnapshots(id)).toHaveLength(1)
  expect(getDocument(id)).toMatchObject({ bodyRev: 1, body: tree(`${text}!`) })
  expect(workspace.db.prepare('SELECT typeof(body) AS kind FROM documents WHERE id = ?').get(id)).toEqual({ kind: 'text' })
  captureDocSnapshot(id, 'Named')
  expect(listDocSnapshots(id)).toHaveLength(1)
  const broken = next.subarray(0, -1)
  await expect(saveWhenSound(id, broken, 1)).rejects.toThrow('its text is broken')
  expect(() => saveDocumentBody(id, new TextEncoder().encode('{'), 1)).toThrow('its text is broken')
})

test('a drawing of a newer version is given as it is, and not written over', () => {
  const newer = { schemaVersion: 3, layers: [{ kind: 'hologram' }] }
  const { id } = createDocument({ docType: 'draw', body: newer })
  expect(saveDocumentBody(id, { schemaVersion: 1, layers: [] }, 0)).toMatchObject({ ok: false, reason: 'stale', current: { body: newer } })
  expect(getDocument(id)).toMatchObject({ bodyRev: 0, body: newer })
})

test('versions: soon after another only a labelled one, never the same twice, at most 50', () => {
  vi.useFakeTimers({ now: 1_000_000, toFake: ['Date'] })
  const { id } = newDocument('0')
  saveDocumentBody(id, tree('1'), 0)
  saveDocumentBody(id, tree('2'), 1)
  saveDocumentBody(id, tree('3'), 2, 'AI edit')
  expect(listDocSnapshots(id).map(({ label }) => label)).toEqual(['AI edit', ''])
  expect(captureDocSnapshot(id, 'Again')?.label).toBe('AI edit')
  for (let count = 0; count < 48; count++) {
    vi.advanceTimersByTime(6 * 60_000)
    updateDocument(id, { body: tree(`later ${count}`) })
    captureDocSnapshot(id)
  }
  updateDocument(id, { body: tree('unsaved') })
  const all = listDocSnapshots(id)
  const restored = restoreDocSnapshot(all.at(-1)?.id ?? '')
  expect([all.length, restored?.body]).toEqual([50, tree('1')])
  expect(listDocSnapshots(id)[0]?.label).toBe('Before restore')
  expect([restoreDocSnapshot('gone'), listDocSnapshots(id).length]).toEqual([null, 50])
  vi.useRealTimers()
})

test('a finished text is kept when it is written over, days later or at once', () => {
  vi.useFakeTimers({ now: 1_000_000, toFake: ['Date'] })
  const { id } = newDocument('')
  const long = 'The train leaves at nine, and we sit on the right. '.repeat(9)
  const typed = ['Begun', 'Finished', 'Monday', long, 'Oh']
  const minutes = [0, 1, 2000, 1, 1]
  for (const [rev, text] of typed.entries()) {
    vi.advanceTimersByTime((minutes[rev] ?? 0) * 60_000)
    saveDocumentBody(id, tree(text), rev)
  }
  const kept = listDocSnapshots(id).map((version) => JSON.stringify(restoreDocSnapshot(version.id)?.body))
  for (const text of ['Begun', 'Finished', long]) expect(kept).toContain(JSON.stringify(tree(text)))
  vi.useRealTimers()
})

test('what a feature overwrites can be brought back', () => {
  const { id } = newDocument('mine')
  changeDocument(id, { body: tree('written by a model') }, 'AI generate')
  const [, before] = listDocSnapshots(id)
  expect(restoreDocSnapshot(before?.id ?? '')?.body).toEqual(tree('mine'))
})

test('trashing keeps versions and comments, purging takes them along', () => {
  const { id } = newDocument()
  captureDocSnapshot(id)
  addDocComment({ docId: id, author: 'Ann', body: 'Hm' })
  expect([trashDocument(id), trashDocument(id)]).toEqual([true, false])
  expect(listDocuments().some((document) => document.id === id)).toBe(false)
  expect(listTrashedDocuments()[0]?.id).toBe(id)
  expect([listDocSnapshots(id).length, listDocComments(id).length]).toEqual([1, 1])
  expect([purgeDocument(id), listDocSnapshots(id).length, listDocComments(id).length]).toEqual([true, 0, 0])
})

test('new texts follow the brand kit once there is one, also a broken one', () => {
  expect([hasBrandKit(), getBrandKit()]).toEqual([false, DEFAULT_BRAND_KIT])
  saveBrandKit({ ...DEFAULT_BRAND_KIT, colorPrimary: '#111111' })
  expect(createDocument({ docType: 'doc' }).body).toMatchObject({ headingStyles: { 1: { color: '#111111' } }, doc: { type: 'doc' } })
  workspace.db.exec("UPDATE zv_brand_kit SET kit_json = '{'")
  expect([hasBrandKit(), getBrandKit()]).toEqual([true, DEFAULT_BRAND_KIT])
})
