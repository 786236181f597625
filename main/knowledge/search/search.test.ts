import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatDayOfWeek, formatTime } from '../../../shared/dates.ts'
import { mentionToken } from '../../../shared/mentions/mentions.ts'
import type { TableColumn } from '../../../shared/records/table.ts'
import { createTimeBlock } from '../../calendar/blocks.ts'
import { createContact } from '../../calendar/contacts.ts'
import { createDocument } from '../../db/documents.ts'
import { ingestFromBuffer } from '../../db/files.ts'
import { createNode } from '../../db/nodes.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { restoreTree, trashNode } from '../../db/trash.ts'
import { createWidgetFile } from '../../db/widgetFiles.ts'
import { createWidget, deleteWidget, updateWidget } from '../../db/widgets.ts'
import { createMeeting } from '../../meetings/store.ts'
import { createWorkItem } from '../../workItems/store.ts'
import { indexFileChunks, sweepDocumentChunks, sweepWidgetChunks } from '../chunks/index.ts'
import { upsertKnowledgeBySource } from '../entries/index.ts'
import { searchEntries } from './entries.ts'
import { contentToText, makeSnippet, scoreMatch, searchAll, setMailSearchCache } from './index.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => {
  setMailSearchCache([])
  workspace.end()
})

const desk = (title: string, description = '') => createNode({ kind: 'task', title, description }).id
const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const body = (text: string) => ({ type: 'doc', content: [paragraph(text)] })
const readAll = async () => {
  await sweepDocumentChunks()
  await sweepWidgetChunks()
}
const titles = async (query: string) => (await searchAll(query)).map(({ title }) => title)

test.each([
  ['Report', '', 1000],
  ['Report of May', 'the report', 610],
  ['May report', '', 400],
  ['Reporting', 'x', 600],
  ['Unreported', '', 250],
  ['May', 'a report', 120],
  ['May', 'unreported', 80],
  ['May', 'nothing', 0],
])('"%s" with the text "%s" scores %d', (title, text, score) => expect(scoreMatch(title, text, 'REPORT ')).toBe(score))

test('whole words come before the beginnings of longer ones, however many and new these are, and a title before what was said', async () => {
  const names = ['Invoice 1 paint', ...Array.from({ length: 30 }, (_, at) => `Invoice 1${at} rent`)]
  for (const title of names) createWorkItem({ title })
  for (const title of names) createDocument({ docType: 'doc', title: `Paper of ${title}` })
  createMeeting({ title: 'Garden wall' })
  createMeeting({ title: 'Week 1 of May' })
  for (let k = 10; k < 35; k++) createMeeting({ title: `Week 1${k}`, transcript: 'We spoke of the garden wall.' })
  expect((await titles('invoice 1'))[0]).toBe('Invoice 1 paint')
  expect((await titles('paper of invoice 1'))[0]).toBe('Paper of Invoice 1 paint')
  expect((await titles('garden wall'))[0]).toBe('Garden wall')
  expect((await titles('week 1'))[0]).toBe('Week 1 of May')
})

test.each([
  ['plain words', 'plain words'],
  ['{"type":"doc","content":[{"type":"text","text":"Fire","marks":[]},{"type":"text","text":"it"}]}', 'Fire it'],
  ['"just\\n text"', 'just text'],
  ['[1,true,null]', ''],
  ['{not json', '{not json'],
  ['{"title":"Fees","type":"bar","xColumnId":"imp-1-2zbvm","series":[{"columnId":"c","agg":"sum"}]}', 'Fees'],
  ['bbff0fcb-1139-4a5e-9d3c-0a1b2c3d4e5f', ''],
  ['zv-file://bbff0fcb-1139-4a5e-9d3c-0a1b2c3d4e5f', ''],
  ['{"fileIds":["bbff0fcb-1139-4a5e-9d3c-0a1b2c3d4e5f"],"caption":"Kilns"}', 'Kilns'],
  ['{"color":"white","items":[{"id":"a1","title":"Clay"}]}', 'Clay'],
])('the words of %s', (raw, words) => expect(contentToText(raw)).toBe(words))

test('a snippet stands around the first match and counts accents and emoji as the text does', () => {
  const text = `${'a'.repeat(149)} kiln ${'b'.repeat(145)}`
  expect(makeSnippet(text, 'kiln')).toBe(`… kiln ${'b'.repeat(63)} …`)
  const accented = 'é'.normalize('NFD')
  expect(makeSnippet(`${accented.repeat(100)} ${accented} Öfen`, 'ofen', 4)).toBe(`… ${accented} Öfen`)
  expect(makeSnippet('😀'.repeat(100), 'none', 1.5)).toBe('😀')
  expect(makeSnippet('# House\n[x] Bleed **all** radiators - [ ] 2 right', 'bleed')).toBe('House Bleed all radiators 2 right')
})

test('everything with the words is found, what says them in its title first', async () => {
  const taskId = desk('Kiln')
  createWidget({ taskId, kind: 'note', title: 'Shopping', content: 'Clay for the kiln' })
  createWidget({ taskId, kind: 'sticky', title: 'Kiln doors', content: 'x' })
  createDocument({ docType: 'doc', title: 'Firing', body: body('How a kiln is loaded') })
  const table = createTable({ taskId, title: 'Costs', schema: { columns: [{ id: 'a', label: 'Item', type: 'text-short', config: {} }] } })
  createRows(table.id, [{ cells: { a: 'Kiln shelf' } }, { cells: { a: 'Old kiln' } }])
  await ingestFromBuffer({ buffer: Buffer.from('x'), originalName: 'kiln.log' })
  setMailSearchCache([{ uid: 7, fromName: 'Ann', fromAddress: 'ann@example.org', subject: 'Your kiln', snippet: 'It has come' }])
  await readAll()
  const hits = await searchAll(' kiln ')
  expect(hits.map(({ type, title, score }) => [type, title, score])).toEqual([
    ['task', 'Kiln', 1000],
    ['widget', 'Kiln doors', 600],
    ['file', 'kiln.log', 600],
    ['mail', 'Your kiln', 400],
    ['widget', 'Shopping', 120],
    ['document', 'Firing', 120],
    ['table-row', 'Costs', 120],
  ])
  expect(hits[3]).toMatchObject({ id: '7', snippet: 'Ann — It has come' })
  // Another organisation has another mailbox.
  setActiveOrgId('team')
  const elsewhere = await searchAll('kiln')
  setActiveOrgId(null)
  expect(elsewhere.map(({ type }) => type)).not.toContain('mail')
  expect(await searchAll(' k ')).toEqual([])
  expect(await titles('When was the kiln loaded?')).toEqual(['Firing'])
})

test('people are found by all that is known of them, where their desk shows them', async () => {
  const [taskId, empty] = [desk('Porto'), desk('Lagos')]
  const { id } = createWidget({ taskId, kind: 'contacts' })
  for (const name of ['Inês Prado', 'Rui Prado']) createContact({ name, role: 'Night porter', address: 'Rua Formosa 339', nodeId: taskId })
  createContact({ name: 'Eva Prado', nodeId: empty })
  const [hit, ...others] = await searchAll('ines')
  expect([hit, others]).toEqual([expect.objectContaining({ type: 'widget', id, taskId, title: 'Inês Prado' }), []])
  expect((await titles('formosa'))[0]?.split(', ').sort()).toEqual(['Inês Prado', 'Rui Prado'])
  expect(await titles('eva')).toEqual([])
})

test('case, accents and scripts do not matter, nor does the order of words', async () => {
  const taskId = desk('Ärzte in Łódź')
  const texts = [
    'Ελληνικά γράμματα',
    'Йод купить',
    '明天的会议记录',
    'Krankenversicherung kündigen',
    '50% off, a_b',
    'Phở ở Việt Nam',
    'Hafenstraße, Małgorzata',
  ]
  for (const [at, content] of texts.entries()) createWidget({ taskId, kind: 'note', title: `n${at}`, content })
  const table = createTable({ taskId, title: 'T', schema: { columns: [] } })
  createRows(table.id, [{ cells: { a: 'ÉTÉ à la Mer' } }, { cells: { a: 'Москва' } }])
  await readAll()
  const cases = {
    arzte: 'Ärzte in Łódź',
    ΕΛΛΗΝΙΚΑ: 'n0',
    йод: 'n1',
    会议: 'n2',
    versicherung: 'n3',
    'kundigen kranken': 'n3',
    '50%': 'n4',
    a_b: 'n4',
    viet: 'n5',
    strasse: 'n6',
    malgorzata: 'n6',
    ete: 'T',
    москва: 'T',
  }
  for (const [query, title] of Object.entries(cases)) expect([query, await titles(query)]).toEqual([query, [title]])
  expect(await titles('%%')).toEqual([])
})

test('a row is found by what its cells show, on the desk where its table stands', async () => {
  const [first, second] = [desk('First'), desk('Second')]
  const columns: TableColumn[] = [
    { id: 'a', label: 'Item', type: 'text-short', config: {} },
    { id: 'n', label: 'Number', type: 'number', config: {} },
    { id: 's', label: 'State', type: 'single-select', config: { options: [{ id: 'o1', label: 'Waiting' }] } },
    { id: 'd', label: 'Due', type: 'date', config: {} },
    { id: 'f', label: 'Photo', type: 'attachment', config: {} },
  ]
  const table = createTable({ title: 'Jobs', schema: { columns } }).id
  createRows(table, [{ cells: { a: 'Door' } }, { cells: { a: 'Roof', n: 48215, s: 'o1', d: Date.UTC(2027, 0, 5), f: ['e7fd2ce2'] } }])
  const find = async (query: string) =>
    (await searchAll(query)).flatMap(({ type, taskId, snippet }) => (type === 'table-row' ? [[taskId, snippet]] : []))
  expect(await find('roof')).toEqual([])
  const shown = createWidget({ taskId: first, kind: 'table', content: table }).id
  for (const query of ['roof', '48215', 'waiting', '2027-01-05', 'waiting roof', '2027-01 roof 48'])
    expect([query, await find(query)]).toEqual([query, [[first, 'Roof 48215 Waiting 2027-01-05']]])
  for (const query of ['o1', 'e7fd2ce2', 'door roof', 'ting roof']) expect([query, await find(query)]).toEqual([query, []])
  deleteWidget(shown)
  expect(await find('roof')).toEqual([])
  createWidget({ taskId: second, kind: 'table', content: table })
  expect(await find('roof')).toEqual([[second, 'Roof 48215 Waiting 2027-01-05']])
})

test('what was said in a meeting is found by its words in any order', async () => {
  createMeeting({ title: 'House', summary: 'The roof', transcript: 'Frau Lüders wants a cellar for bicycles' })
  for (const query of ['bicycles luders', 'cellar house', 'roof house']) expect([query, await titles(query)]).toEqual([query, ['House']])
  expect(await titles('roof garden')).toEqual([])
})

test('a word of the last chapter is found, and one of the last row', async () => {
  const chapters = Array.from({ length: 60 }, (_, at) => `Chapter ${at}. ${'Nothing of note was said. '.repeat(80)}`)
  createDocument({
    docType: 'doc',
    title: 'Thesis',
    body: { type: 'doc', content: [...chapters, 'The hygrometer failed.'].map(paragraph) },
  })
  const rows = [...Array.from({ length: 900 }, (_, at) => [`Entry ${at}`]), ['Fernhill Clay']]
  createDocument({ docType: 'sheet', title: 'Cash book', body: { columns: ['A'], rows } })
  const manual = Buffer.from(`${'Press the button. '.repeat(3000)}\nThe gasket is on page ninety.`)
  const file = await ingestFromBuffer({ buffer: manual, originalName: 'Manual.txt' })
  await indexFileChunks(file.id)
  await readAll()
  const wanted = { hygrometer: 'Thesis', fernhill: 'Cash book', gasket: 'Manual.txt' }
  for (const [query, title] of Object.entries(wanted)) expect(await titles(query)).toEqual([title])
})

test('every row of a table that is in Files alone leads to its file', async () => {
  const columns: TableColumn[] = [{ id: 'a', label: 'Name', type: 'text-short', config: {} }]
  const table = createTable({ title: 'Members', schema: { columns } }).id
  createRows(table, [...Array.from({ length: 300 }, (_, at) => ({ cells: { a: `Member ${at}` } })), { cells: { a: 'Ada Brackett' } }])
  const file = createWidgetFile({ kind: 'table', title: 'Members', content: table })
  await readAll()
  const find = async () => (await searchAll('brackett')).map(({ type, id, snippet }) => [type, id, snippet])
  expect(await find()).toEqual([['document', file.id, 'Ada Brackett']])
  createWidget({ taskId: desk('Club'), kind: 'table', content: table })
  expect(await find()).toEqual([['table-row', table, 'Ada Brackett']])
})

test('in a table too large to be kept in memory, choices and days are found as well', async () => {
  const options = [{ id: 'o1', label: 'Waiting' }]
  const columns: TableColumn[] = [
    { id: 's', label: 'State', type: 'single-select', config: { options } },
    { id: 'd', label: 'Due', type: 'date', config: {} },
    { id: 't', label: 'Call', type: 'date', config: { withTime: true } },
  ]
  const table = createTable({ taskId: desk('Archive'), title: 'Jobs', schema: { columns } }).id
  const row = { s: 'o1', d: Date.UTC(2027, 0, 5), t: new Date(2027, 1, 6, 14, 30).getTime() }
  createRows(table, [...Array.from({ length: 20_000 }, () => ({ cells: {} })), { cells: row }])
  for (const query of ['waiting', '2027-01-05', '2027-02-06 14:30', '14:30 waiting'])
    expect([query, (await searchAll(query)).map(({ snippet }) => snippet)]).toEqual([query, ['Waiting 2027-01-05 2027-02-06 14:30']])
  for (const query of ['o1', '2027-01-06']) expect([query, await searchAll(query)]).toEqual([query, []])
})

test('a field is found by its value, a shape by its label, a diagram by each of its pages', async () => {
  const taskId = desk('Desk')
  const add = (kind: string, content: object) => createWidget({ taskId, kind, title: kind, content: JSON.stringify(content) })
  const options = [
    { id: 'o1', label: 'Waiting' },
    { id: 'o2', label: 'Finished' },
  ]
  add('field', { def: { type: 'number', label: 'Invoice', config: {} }, value: 991177 })
  add('field', { def: { type: 'single-select', label: 'State', config: { options } }, value: 'o1' })
  add('shape', { shape: 'rect', label: 'Wheelbarrow' })
  const page = (label: string) => ({ nodes: [{ id: label, x: 0, y: 0, label, shape: 'process', color: '' }], edges: [] })
  const body = { version: 1, ...page('Front'), pages: [{ id: 'b', name: 'Back', ...page('Boiler') }] }
  createDocument({ docType: 'map', title: 'House', body })
  await readAll()
  const snippets = async (query: string) => (await searchAll(query)).map(({ snippet }) => snippet)
  expect(await snippets('991177')).toEqual(['Invoice: 991177'])
  expect(await snippets('waiting')).toEqual(['State: Waiting'])
  expect(await snippets('wheelbarrow')).toEqual(['Wheelbarrow'])
  expect(await snippets('boiler')).toEqual(['Page 1: Front Back: Boiler'])
  for (const query of ['finished', 'nodes']) expect([query, await snippets(query)]).toEqual([query, []])
})

test('what a note mentions is read by its title, and its address is nobody’s word', async () => {
  const taskId = desk('Desk')
  const content = `Insulin. See ${mentionToken({ kind: 'document', id: 'd-1', title: 'Beta blockers', taskId })} for why. Hypo: 15 g of glucose`
  createWidget({ taskId, kind: 'note', title: 'Note', content })
  createWidgetFile({ kind: 'note', title: 'Loose note', content })
  await readAll()
  const read = 'Insulin. See Beta blockers for why. Hypo: 15 g of glucose'
  expect((await searchAll('hypo')).map(({ snippet }) => snippet)).toEqual([read, read])
  expect(await titles('ombrix')).toEqual([])
  expect(contentToText(content)).toBe(read)
})

test('the one thing of that name is found among many that mention it', async () => {
  const taskId = desk('Desk')
  const named = createWidget({ taskId, kind: 'note', title: 'Report', content: '' })
  for (let at = 0; at < 60; at++) createWidget({ taskId, kind: 'note', title: `Note ${at}`, content: 'see the report' })
  await readAll()
  const hits = await searchAll('report')
  expect(hits[0]?.id).toBe(named.id)
  expect(hits).toHaveLength(20)
})

test('a question finds what has most of its words; other sentences find what has all of them', async () => {
  const taskId = desk('Thesis')
  createWidget({ taskId, kind: 'note', title: 'Coach 6', content: 'Complaint of the nurses: no heating' })
  createWidget({ taskId, kind: 'note', title: 'Stove', content: 'Heating oil' })
  await readAll()
  expect(await titles('Who complained about the heating?')).toEqual(['Coach 6', 'Stove'])
  expect(await titles('Ask Jonas about the heating')).toEqual([])
})

test('what stands on a desk in the trash is not found, and is again when the desk comes back', async () => {
  const id = desk('Studio')
  const note = createWidget({ taskId: id, kind: 'note', content: 'Glaze recipe' })
  await readAll()
  expect((await searchAll('glaze')).map((hit) => hit.id)).toEqual([note.id])
  trashNode(id)
  await readAll()
  expect(await searchAll('glaze')).toEqual([])
  restoreTree(id)
  expect((await searchAll('glaze')).map((hit) => hit.id)).toEqual([note.id])
  updateWidget(note.id, { title: 'Renamed' })
  await Promise.resolve()
  expect(await titles('renamed')).toEqual(['Renamed'])
})

test('a captured thought is found, and of a table the words of its choices, never their ids', async () => {
  createWorkItem({ title: 'Ask mum about the sofa' })
  const config = { options: [{ id: 'o-sofa-1', label: 'Harper & Sons' }] }
  const table = createTable({
    taskId: desk('Moving'),
    title: 'Offers',
    schema: {
      columns: [
        { id: 'a', label: 'Firm', type: 'single-select', config },
        { id: 'b', label: 'For', type: 'text-short', config: {} },
      ],
    },
  })
  createRows(table.id, [{ cells: { a: 'o-sofa-1', b: 'The piano' } }])
  expect((await searchAll('sofa')).map(({ type, title }) => [type, title])).toEqual([['work-item', 'Ask mum about the sofa']])
  expect((await searchAll('piano'))[0]?.snippet).toBe('Harper & Sons The piano')
})

test('a place that cannot be searched leaves the others alone', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  desk('Kiln')
  workspace.db.exec('DROP TABLE zv_sign_requests')
  expect(await titles('kiln')).toEqual(['Kiln'])
  expect(error).toHaveBeenCalledOnce()
  error.mockRestore()
})

test('booked time is found with its hour, a whole day without one', async () => {
  const book = (title: string, startMs: number, durationMin: number) => createTimeBlock({ title, startMs, durationMin })
  book('Kiln fee', new Date(2027, 0, 8).getTime(), 1440)
  book('Kiln visit', new Date(2027, 0, 8, 9).getTime(), 30)
  const found = Object.fromEntries((await searchAll('kiln')).map(({ title, snippet }) => [title, snippet]))
  const day = formatDayOfWeek(new Date(2027, 0, 8).getTime())
  expect(found).toEqual({ 'Kiln fee': day, 'Kiln visit': `${day}, ${formatTime(new Date(2027, 0, 8, 9).getTime())}` })
})

test('a meeting is found by what was said, by its summary and by the notes of the user', async () => {
  const record = JSON.stringify({ spans: [{ tier: 'yours', text: 'Cold coffee in the break room' }] })
  workspace.db
    .prepare(
      `INSERT INTO zv_meetings (id, title, summary, transcript, record_json, created_at, updated_at)
       VALUES ('m', 'Interview', 'The port closes', '[0:09] Ann: Since May 1994', ?, 1, 1)`,
    )
    .run(record)
  expect(await Promise.all(['coffee', 'port closes', '1994', 'inter'].map(titles))).toEqual(Array(4).fill(['Interview']))
  expect((await searchAll('break room'))[0]?.snippet).toBe('Cold coffee in the break room')
})

test('an entry that follows a document is found by words further down in it', async () => {
  const long = createDocument({
    docType: 'doc',
    title: 'Survey',
    body: body(`${'The quay is old. '.repeat(40)}Rusted over 212 metres.`),
  }).id
  await readAll()
  upsertKnowledgeBySource('document', long, { title: 'Survey', body: 'The quay is old.' })
  expect((await searchEntries('rusted')).map(({ title }) => title)).toEqual(['Survey'])
  expect(await searchEntries('brass')).toEqual([])
})
