// Searches by meaning, with a model that knows a handful of topics.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { forgetModelServer } from '../../ai/embedding/modelServer.ts'
import { startModelServer, type TestModelServer } from '../../ai/embedding/testing.ts'
import { createDocument, updateDocument } from '../../db/documents.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { indexIsWritten, sweepDocumentChunks } from '../chunks/index.ts'
import { followChanges } from '../chunks/sweep.start.ts'
import { createKnowledge, semanticSearchKnowledge, updateKnowledge } from '../entries/index.ts'
import { documentScopeText, passageSearchDocuments } from '../passages/index.ts'
import { meanings } from './index.ts'
import { startMeanings } from './install.ts'
import { sweepEmbeddings } from './sweep.ts'

const TOPICS = [/holiday|vacation|leave/i, /kiln|firing|oven/i, /garden|rose/i, /./]
const read = (text: string) => (/unreadable/.test(text) ? null : TOPICS.map((topic, at) => (topic.test(text) ? 1 : 0) / (at === 3 ? 5 : 1)))

let workspace: TestDatabase
let server: TestModelServer
let ends: (() => void)[]
beforeEach(async () => {
  workspace = openTestDatabase()
  server = await startModelServer(['bge-small'], read)
  ends = [startMeanings(() => {}), followChanges()]
})
afterEach(async () => {
  for (const end of ends) end()
  workspace.end()
  await server.end()
})

const write = (title: string, text: string) =>
  createDocument({
    docType: 'doc',
    title,
    body: { doc: { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] } },
  })
const found = async (query: string) => (await semanticSearchKnowledge(query)).map(({ title }) => title)
const rows = () => workspace.db.prepare('SELECT count(*) FROM zv_embeddings').pluck().get()

test('other words for the same thing are found, until the text says something else', async () => {
  createKnowledge({ title: 'Holiday rules', body: 'How many vacation days' })
  const leave = createKnowledge({ title: 'Leave' })
  createKnowledge({ title: 'Kiln' })
  expect(await found('vacation')).toEqual(['Holiday rules'])
  expect(await meanings().refresh('knowledge')).toEqual({ embedded: 3 })
  expect(await found('vacation')).toEqual(['Holiday rules', 'Leave'])
  expect(await meanings().refresh('knowledge')).toEqual({ embedded: 0 })

  updateKnowledge(leave.id, { title: 'Roses' })
  expect(await found('vacation')).toEqual(['Holiday rules'])
  await meanings().refresh('knowledge')
  expect(await found('vacation')).toEqual(['Holiday rules'])
  setActiveOrgId('team')
  expect([await found('vacation'), meanings().isActive('knowledge')]).toEqual([[], false])
})

test('an entry is found by its meaning soon after it was written', async () => {
  for (const title of ['Holiday', 'Leave', 'Kiln', 'Garden']) createKnowledge({ title })
  await expect.poll(async () => (await found('vacation')).sort()).toEqual(['Holiday', 'Leave'])
})

test('what is written while its old text is being read keeps no old meaning', async () => {
  const entry = createKnowledge({ title: 'Kiln' })
  server.read = (text) => {
    if (text === 'Kiln') updateKnowledge(entry.id, { title: 'Garden' })
    return read(text)
  }
  expect(await meanings().refresh('knowledge')).toEqual({ embedded: 0 })
  expect(rows()).toBe(0)
  expect(await meanings().refresh('knowledge')).toEqual({ embedded: 1 })
})

test('what is read while the organisation changes stays with its own', async () => {
  createKnowledge({ title: 'Leave' })
  server.read = (text) => {
    if (text === 'Leave') setActiveOrgId('team')
    return read(text)
  }
  await meanings().refresh('knowledge')
  setActiveOrgId('personal')
  server.read = read
  await meanings().refresh('knowledge')
  expect(meanings().isActive('knowledge')).toBe(true)
})

test('a text that the model refuses keeps no other from being read', async () => {
  for (let at = 0; at < 20; at++) createKnowledge({ title: at === 3 ? 'unreadable' : `Entry ${at}` })
  expect(await meanings().refresh('knowledge')).toEqual({ embedded: 19 })
  expect(Math.max(...server.asked.map((texts) => texts.length))).toBe(16)
  server.read = () => null
  expect((await meanings().refresh('knowledge')).reason).toBe('background_ai_off')
})

test('a sweep reads documents and their passages once, and all of them again for another model', async () => {
  const [oven] = [
    write('Oven', 'The firing takes nine hours.'),
    write('Bread', 'Bake it in the oven.'),
    write('Roses', 'Cut them in March.'),
  ]
  await sweepDocumentChunks()
  const all = { documents: 3, knowledge: 0, passages: 3, pruned: 0 }
  const [first, joined] = [sweepEmbeddings(), sweepEmbeddings()]
  expect([await first, await joined]).toEqual([all, all])
  expect(server.asked).toHaveLength(2)
  expect(await sweepEmbeddings()).toEqual({ ...all, documents: 0, passages: 0 })
  expect((await passageSearchDocuments('kiln oven')).map(({ title }) => title)).toEqual(['Oven', 'Bread'])

  updateDocument(oven.id, { title: 'Summer house' })
  await indexIsWritten()
  expect(await sweepEmbeddings()).toEqual({ ...all, documents: 1, passages: 1 })

  server.models = ['nomic-embed']
  forgetModelServer()
  expect(await meanings().nearness('kiln', 'document')).toEqual(new Map())
  expect(await sweepEmbeddings()).toEqual(all)
  workspace.db.exec("DELETE FROM zv_chunks WHERE source_id = (SELECT id FROM documents WHERE title = 'Roses')")
  expect(await sweepEmbeddings()).toMatchObject({ pruned: 1 })
})

test('a second question about a long document asks the model for nothing but itself', async () => {
  const text = Array.from({ length: 40 }, (_, at) => (at === 30 ? 'The firing begins at noon. ' : 'Filling words. ').repeat(30)).join('\n')
  expect(await documentScopeText('When is the kiln lit?', text, 3000)).toContain('begins at noon')
  const before = server.asked.length
  await documentScopeText('Who lights the oven?', text, 3000)
  expect(server.asked.slice(before)).toEqual([['Who lights the oven?']])
  await documentScopeText('Who lights the oven?', text, 3000)
  expect(server.asked).toHaveLength(before + 1)
})

test('a document is read once it rests', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  write('Roses', 'Cut them in March.')
  await Promise.resolve()
  vi.advanceTimersByTime(1900)
  expect(server.asked).toEqual([])
  vi.advanceTimersByTime(200)
  vi.useRealTimers()
  await vi.waitFor(() => expect(meanings().isActive('document')).toBe(true))
})
