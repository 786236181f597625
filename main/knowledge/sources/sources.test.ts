import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TableColumn } from '../../../shared/records/table.ts'
import { appendMessage, createConversation } from '../../ai/chat/conversations.ts'
import { createTimeBlock } from '../../calendar/blocks.ts'
import { createCalendar, replaceEventsInWindow } from '../../calendar/calendars.ts'
import { createDocument } from '../../db/documents.ts'
import { deleteKnowledge, getKnowledge, listKnowledge, searchKnowledge } from '../../db/knowledge.ts'
import { createNode } from '../../db/nodes.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { trashNode } from '../../db/trash.ts'
import { createWidget, deleteWidget, restoreWidget } from '../../db/widgets.ts'
import { lookupAnswer, storeAnswer } from '../answers/index.ts'
import { writeChatChunks } from '../chunks/chats.ts'
import { sweepDocumentChunks, sweepWidgetChunks } from '../chunks/index.ts'
import { toTheEnd } from '../chunks/store.ts'
import {
  createKnowledge,
  pruneKnowledgeSources,
  semanticSearchKnowledge,
  updateKnowledge,
  upsertKnowledgeBySource,
} from '../entries/index.ts'
import { documentScopeText } from '../passages/index.ts'
import { searchAll } from '../search/index.ts'
import { type Meanings, setMeanings } from '../vectors/index.ts'
import { relatedDocuments, retrieveSources } from './index.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => {
  setMeanings(null)
  workspace.end()
})

const body = (text: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
const write = (title: string, text: string) => createDocument({ docType: 'doc', title, body: body(text) }).id
const readAll = async () => {
  await sweepDocumentChunks()
  await sweepWidgetChunks()
}

/** A desk with a note, a table and a document about the same thing, and some that are not. */
async function studio() {
  const taskId = createNode({ kind: 'task', title: 'Studio kiln', description: 'Firing the kiln in May' }).id
  const other = createNode({ kind: 'task', title: 'Garden' }).id
  const note = createWidget({ taskId, kind: 'note', content: 'The kiln firing takes nine hours' }).id
  const away = createWidget({ taskId: other, kind: 'note', content: 'Kiln firing ash for the roses' }).id
  createWidget({ taskId: other, kind: 'note', content: 'Firing pistol' })
  const table = createTable({
    taskId,
    title: 'Kiln firing costs',
    schema: { columns: [{ id: 'a', label: 'Item', type: 'text-short', config: {} }] },
  }).id
  createRows(table, [{ cells: { a: 'Gas' } }])
  const document = write('Manual', 'How a kiln firing is planned. '.repeat(20))
  const entry = createKnowledge({ title: 'Kiln', body: 'Firing at 1240 degrees', tags: ['clay'] }).id
  await readAll()
  return { taskId, other, note, away, table, document, entry }
}

test('a question gathers its sources from everywhere, the desk in question first', async () => {
  const { taskId, other, note, away, table, document, entry } = await studio()
  const found = await retrieveSources('When is the kiln firing?')
  expect(found.map(({ docId }) => docId).sort()).toEqual([taskId, note, away, table, document, entry].sort())
  expect(found.slice(0, 2).map(({ docType }) => docType)).toEqual(['knowledge', 'doc'])
  const scoped = await retrieveSources('When is the kiln firing?', 28, [other])
  expect(scoped.findIndex(({ docId }) => docId === away)).toBeLessThan(scoped.findIndex(({ docId }) => docId === note))
  trashNode(other)
  expect((await retrieveSources('kiln firing')).some(({ docId }) => docId === away)).toBe(false)
  setActiveOrgId('elsewhere')
  expect(await retrieveSources('kiln firing')).toEqual([])
})

test("the time of an appointment is told by the user's clock", async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const startMs = new Date(new Date().getFullYear(), new Date().getMonth(), new Date().getDate() + 1, 10).getTime()
  createTimeBlock({ title: 'Committee', startMs, durationMin: 60 })
  const [found] = await retrieveSources('When is the committee?')
  vi.unstubAllEnvs()
  expect(found).toMatchObject({ docType: 'calendar', text: expect.stringMatching(/ 10:00 UTC\+0[12]:00/) })
})

test('of a long table the row in question is a source, with its headings', async () => {
  const column = (id: string, label: string): TableColumn => ({ id, label, type: 'text-short', config: {} })
  const columns = [column('n', 'Member'), column('p', 'Phone')]
  const table = createTable({ taskId: createNode({ kind: 'task', title: 'Club' }).id, title: 'Members', schema: { columns } }).id
  createRows(
    table,
    Array.from({ length: 300 }, (_, at) => ({ cells: { n: at === 250 ? 'Helen Brackett' : `Person ${at}`, p: `0171 ${at}` } })),
  )
  const [found] = await retrieveSources('What is the phone number of Helen Brackett?')
  expect(found).toMatchObject({ docId: table, text: expect.stringMatching(/Member \| Phone\nHelen Brackett \| 0171 250/) })
})

test('what the user wrote down in a meeting answers a question about it', async () => {
  const record = JSON.stringify({ spans: [{ tier: 'yours', text: 'Priya wants blues, no green.' }] })
  workspace.db
    .prepare(
      `INSERT INTO zv_meetings (id, title, transcript, record_json, created_at, updated_at)
       VALUES ('m', 'Harbour Map', '[0:05] Priya: It needs three languages by Tuesday.', ?, ?, 1)`,
    )
    .run(record, new Date(2026, 11, 30).getTime())
  const found = await retrieveSources('Which colours does Priya want, blues?')
  expect(found.map(({ docId, text }) => [docId, /Wednesday, 2026-12-30.*no green/s.test(text)])).toEqual([['m', true]])
})

test('a series takes one place with its next times, and linked calendars count as one’s own does', async () => {
  const day = (ahead: number, hour = 0) => {
    const now = new Date()
    return new Date(now.getFullYear(), now.getMonth(), now.getDate() + ahead, hour).getTime()
  }
  for (let week = -5; week < 6; week++) createTimeBlock({ title: 'Garden committee', startMs: day(7 * week + 1, 10), durationMin: 60 })
  const { id } = createCalendar({ provider: 'ics', name: 'Work', sourceRef: 'x' })
  const events = [{ uid: 'a', title: 'Budget committee', startMs: day(2, 15), endMs: day(2, 16) }]
  replaceEventsInWindow(id, day(0), day(9), events)
  const found = (await retrieveSources('When is the next committee?')).filter(({ docType }) => docType === 'calendar')
  expect(found.map(({ title, text }) => [title, text.match(/\d\d:00 UTC/g)?.length]).sort()).toEqual([
    ['Budget committee', 1],
    ['Garden committee', 11],
  ])
})

test('a table that was taken off its desk is no source, until it is back', async () => {
  const { taskId, table } = await studio()
  const widget = createWidget({ taskId, kind: 'table', content: table }).id
  const isFound = async () => (await retrieveSources('kiln firing costs')).some(({ docId }) => docId === table)
  expect(await isFound()).toBe(true)
  deleteWidget(widget)
  expect([await isFound(), (await searchAll('Kiln firing costs')).some(({ id }) => id === table)]).toEqual([false, false])
  restoreWidget(widget)
  expect(await isFound()).toBe(true)
})

test('a table from Files is a source once it stands on a desk, and says what its cells show', async () => {
  const taskId = createNode({ kind: 'task', title: 'House' }).id
  const state: TableColumn = { id: 's', label: 'State', type: 'single-select', config: { options: [{ id: 'o1', label: 'Waiting' }] } }
  const table = createTable({ title: 'Roof repairs', schema: { columns: [state] } }).id
  createRows(table, [{ cells: { s: 'o1' } }])
  const find = async () => (await retrieveSources('roof repairs')).find(({ docId }) => docId === table)
  expect(await find()).toBeUndefined()
  createWidget({ taskId, kind: 'table', content: table })
  expect((await find())?.text).toContain('Waiting')
})

test('a pool that cannot be read leaves the others alone', async () => {
  const { document } = await studio()
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  workspace.db.exec('DROP TABLE zv_knowledge')
  expect((await retrieveSources('kiln firing')).map(({ docId }) => docId)).toContain(document)
  expect(error).toHaveBeenCalled()
  error.mockRestore()
})

test('knowledge entries are written, mirrored from their sources and searched', async () => {
  const { id } = createKnowledge({ title: 'Clay shops', tags: ['clay'] })
  createKnowledge({ body: 'no clay here', pinned: true })
  expect(updateKnowledge(id, { body: 'Open on Monday' })).toMatchObject({ title: 'Clay shops', body: 'Open on Monday', tags: ['clay'] })
  expect(updateKnowledge('none', {})).toBeNull()
  expect((await semanticSearchKnowledge('clay')).map(({ title }) => title)).toEqual(['Clay shops', 'Untitled entry'])
  expect((await semanticSearchKnowledge('Who has the clay?')).map(({ title }) => title)).toEqual(['Clay shops', 'Untitled entry'])
  expect((await semanticSearchKnowledge(' ')).map(({ pinned }) => pinned)).toEqual([true, false])
  expect([upsertKnowledgeBySource('desk', 'd1', { title: 'A' }), upsertKnowledgeBySource('desk', 'd1', { title: 'B' })]).toEqual([
    { created: true },
    { created: false },
  ])
  upsertKnowledgeBySource('desk', 'd2', { title: 'C' })
  expect([pruneKnowledgeSources(new Set(['desk:d1'])), listKnowledge().length]).toEqual([1, 3])
})

test('a deleted entry comes back as the one it was, and a draft takes no place that is taken', () => {
  const { id } = createKnowledge({ title: 'Clay' })
  expect(createKnowledge({ id, title: 'Glaze' }).id).not.toBe(id)
  deleteKnowledge(id)
  expect(createKnowledge({ id, title: 'Clay' }).id).toBe(id)
})

test('a changed text loses its old meaning', () => {
  const { id } = createKnowledge({ title: 'Clay' })
  workspace.db.prepare("INSERT INTO zv_embeddings (item_type, item_id, vector_json) VALUES ('knowledge', ?, '[1]')").run(id)
  const count = () => workspace.db.prepare('SELECT count(*) FROM zv_embeddings').pluck().get()
  updateKnowledge(id, { pinned: true })
  expect([count(), getKnowledge(id)?.pinned]).toEqual([1, true])
  updateKnowledge(id, { title: 'Glaze' })
  expect(count()).toBe(0)
})

test('with a model that reads meanings, other words for the same thing are found', async () => {
  const holiday = createKnowledge({ title: 'Holiday rules', body: 'vacation days' }).id
  const leave = createKnowledge({ title: 'Leave' }).id
  createKnowledge({ title: 'Kiln' })
  const near = new Map([
    [holiday, 0.9],
    [leave, 0.89],
  ])
  setMeanings({ nearness: async () => near } as Partial<Meanings> as Meanings)
  expect((await semanticSearchKnowledge('vacation')).map(({ id }) => id)).toEqual([holiday, leave])
})

test('what means the same in other words answers a question, and what the assistant once said does not', async () => {
  const physician = createKnowledge({ title: 'Physician', body: 'Friday at nine' }).id
  const others = ['Kiln', 'Roses', 'Glass'].map((title) => createKnowledge({ title }).id)
  const near = new Map([[physician, 0.6], ...others.map((id): [string, number] => [id, 0.1])])
  setMeanings({ nearness: async () => near } as Partial<Meanings> as Meanings)
  expect((await retrieveSources('When do I see the doctor?')).map(({ docId }) => docId)).toEqual([physician])
  setMeanings(null)

  const say = (id: string, ...said: [role: 'user' | 'assistant', content: string][]) => {
    for (const [ts, [role, content]] of said.entries()) appendMessage(id, { role, content, ts })
    toTheEnd(writeChatChunks(id))
  }
  const [invented, told] = [createConversation({ title: 'Florist' }).id, createConversation({ title: 'Plans' }).id]
  say(invented, ['user', 'What does the florist cost?'], ['assistant', 'The florist costs 77 euros.'])
  say(told, ['user', 'The florist wants 450 euros. Is that much?'], ['assistant', 'The florist is cheap.'])
  const found = await retrieveSources('What does the florist cost?')
  expect(found.map(({ docId, text }) => [docId, text])).toEqual([[told, 'The florist wants 450 euros.']])
})

test('related documents share their telling words', async () => {
  const [kiln] = [write('Kiln', 'firing glaze clay '.repeat(9)), write('Glaze', 'glaze recipes'), write('Garden', 'roses')]
  await readAll()
  expect(relatedDocuments(kiln ?? '').map(({ title }) => title)).toEqual(['Glaze'])
})

test('of a long document the beginning and what the question needs are kept, in order', async () => {
  const text = ['First words.', ...Array.from({ length: 60 }, (_, at) => `${at === 41 ? 'The kiln. ' : ''}${'Filling. '.repeat(80)}`)].join(
    '\n',
  )
  const picked = await documentScopeText('kiln', text, 4000)
  expect(picked.length).toBeLessThanOrEqual(4000)
  expect(picked).toMatch(/^First words\..+The kiln\./s)
  expect(await documentScopeText('kiln', 'short')).toBe('short')
})

test('an answer is given again until something it may rest on changes', () => {
  const asked = { text: 'When is the firing?', meaning: null }
  const now = 1_000_000
  storeAnswer(asked, 'In May', ['a'], now)
  expect(lookupAnswer({ ...asked, text: ' when is  the firing? ' }, now + 60_000)).toEqual({ answer: 'In May', citedDocIds: ['a'] })
  expect(lookupAnswer(asked, now + 31 * 60_000)).toBeNull()
  setActiveOrgId('elsewhere')
  expect(lookupAnswer(asked, now)).toBeNull()
  setActiveOrgId(null)
  write('New', 'The firing is in June')
  expect(lookupAnswer(asked, now)).toBeNull()
})

test('names are found without their accents, by the assistant and by everybody else', async () => {
  const { id } = createKnowledge({ title: 'Herr Müller', body: 'Wiśniewska' })
  for (const query of ['muller', 'MÜLLER', 'wisniewska']) {
    expect((await semanticSearchKnowledge(query)).map((entry) => entry.id)).toEqual([id])
    expect(searchKnowledge(query).map((entry) => entry.id)).toEqual([id])
  }
})
