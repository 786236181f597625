import { afterEach, beforeEach, expect, test } from 'vitest'
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { rewrittenDocument } from '../../../shared/markdown/footnotes.ts'
import { mentionToken } from '../../../shared/mentions/mentions.ts'
import { newTaskListContent } from '../../../shared/widgetContent/taskList.ts'
import { createContact } from '../../calendar/contacts.ts'
import { createDocument } from '../../db/documents.ts'
import { ingestFromBuffer } from '../../db/files.ts'
import { createNode } from '../../db/nodes.ts'
import { tableInWords } from '../../db/references.ts'
import { sql } from '../../db/statements.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { writeJsonFile } from '../../db/userData.ts'
import { createWidgetFile } from '../../db/widgetFiles.ts'
import { createLink } from '../../db/widgetLinks.ts'
import { createWidget, deleteWidget } from '../../db/widgets.ts'
import { deskScope } from '../../sync/scopes.ts'
import { noteNamed } from '../../sync/sharedFileNames.ts'
import { createWorkItem } from '../../workItems/store.ts'
import {
  extractDocText,
  isWidgetForAll,
  loadFormulas,
  mainWidgetResolvers,
  namesForAllIn,
  reportResolutions,
  resolveMentions,
  resolveOne,
  resolveWidgetInputs,
  shortDocument,
  WITH_FORMULAS,
  widgetActionScope,
  wiredText,
} from './index.ts'
import { setWidgetResolvers } from './resolvers.start.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

const ref = (kind: string, id: string) => ({ kind, id, title: '', taskId: null })
const desk = (title = 'Studio') => createNode({ kind: 'task', title }).id
const note = (taskId: string, content: string) => createWidget({ taskId, kind: 'note', content }).id

test('a desk gives its first twelve readable widgets and says what it left out', async () => {
  const id = desk()
  createWidget({ taskId: id, kind: 'table', content: '' })
  for (let k = 0; k < 15; k++) note(id, `Text ${k}`)
  const { text, source, truncated, fullLength } = await resolveOne(ref('desk', id))
  expect(text?.split('\n')).toHaveLength(14)
  expect(text).toContain('Text 11\n[3 more widgets on this desk were not read — mention one directly to read it in full.]')
  expect([source, truncated, fullLength]).toEqual(['read 12 of 15 work widgets', true, null])
})

test('a mentioned list of tasks gives its tasks', async () => {
  const taskId = desk()
  createWorkItem({ title: 'Order pears', parentId: taskId })
  const widget = createWidget({ taskId, kind: 'task-list', content: '' })
  expect((await resolveOne(ref('widget', widget.id))).text).toContain('- [ ] Order pears')
})

test('people are told with all that is known of them', () => {
  const taskId = desk()
  createContact({ name: 'Ann', role: 'Potter', tags: ['kiln', 'clay'], nodeId: taskId })
  const widget = createWidget({ taskId, kind: 'contacts' })
  expect(widgetToText(widget, mainWidgetResolvers()).text).toBe('People on this desk:\n- Ann — Potter [kiln, clay]')
})

test('each mentioned thing gives its text or says why not', async () => {
  const store = (name: string, text: string) => ingestFromBuffer({ buffer: Buffer.from(text), originalName: name })
  const [log, picture, empty] = await Promise.all([store('a.log', 'é'.repeat(500_000)), store('a.png', 'x'), store('b.txt', ' ')])
  const doc = createDocument({
    docType: 'doc',
    title: 'Plan',
    body: { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Fire it' }] }] },
  })
  const room = createNode({ kind: 'folder', title: 'House' }).id
  createNode({ kind: 'task', title: 'Kiln', parentId: room })
  const refs = [
    ref('document', doc.id),
    ref('room', room),
    ref('file', log.id),
    ref('file', picture.id),
    ref('file', empty.id),
    ref('desk', 'gone'),
    ref('toString', 'x'),
  ]
  const found = await resolveMentions(refs)
  expect(found.map(({ text, reason }) => text?.slice(0, 60) ?? reason)).toEqual([
    'Plan\nFire it',
    'House\nContains: Kiln (desk)',
    expect.stringMatching(/^a\.log \(.+, 977 KB\)\né+$/),
    expect.stringMatching(/^a\.png \(.+, 0 KB\)\n\[This file's/),
    'this file is empty',
    'this desk no longer exists',
    'this reference could not be read',
  ])
  expect(found[2]?.text).toHaveLength(8000)
  expect(found[2]).toMatchObject({ truncated: true, fullLength: null })
  expect(
    reportResolutions(found, new Map([[`document:${doc.id}`, { chars: 12, truncated: false }]])).map(
      ({ reason }) => reason?.slice(0, 12) ?? null,
    ),
  ).toEqual([null, 'left out to ', 'left out to ', 'left out to ', 'this file is', 'this desk no', 'this referen'])
})

test('a custom widget reads what is wired or mentioned, and may change only that', async () => {
  const id = desk()
  const table = createTable({ title: 'Sales', schema: { columns: [{ id: 'a', label: 'City', type: 'text-short', config: {} }] } })
  createRows(
    table.id,
    Array.from({ length: 700 }, (_, k) => ({ cells: { a: `c${k}` } })),
  )
  const source = createWidget({ taskId: id, kind: 'table', content: table.id })
  const trashed = note(id, 'gone')
  const other = desk('Other')
  const spec = `Sum ${mentionToken({ kind: 'widget', id: source.id, title: 'Again', taskId: id })} for ${mentionToken({ kind: 'desk', id: other, title: 'Other', taskId: null })}`
  const custom = createWidget({ taskId: id, kind: 'custom', content: JSON.stringify({ spec }) })
  for (const from of [source.id, trashed]) createLink(from, custom.id, id)
  deleteWidget(trashed)
  const inputs = await resolveWidgetInputs(custom.id)
  expect(inputs.map(({ kind, via }) => [kind, via])).toEqual([
    ['table', 'wire'],
    ['desk', 'mention'],
  ])
  expect(inputs[0]?.table).toMatchObject({ rows: { length: 500 }, rowCount: 700, truncated: true })
  expect(await widgetActionScope(custom.id)).toEqual({ tableIds: [table.id], taskIds: [other], deskId: id })
})

test('on a shared desk no wire tells the records of a private table by a relation that others have set', () => {
  const shared = desk('Fair')
  const columns = [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }]
  const salaries = createTable({ title: 'Salaries', schema: { columns } })
  const [salary] = createRows(salaries.id, [{ cells: { n: 'Ada, 90,000' } }])
  const linked = [{ id: 'r', type: 'relation' as const, label: 'Who', config: { tableId: salaries.id } }]
  const table = createTable({ taskId: shared, title: 'Who comes', schema: { columns: linked } })
  createRows(table.id, [{ cells: { r: [salary?.id] } }])
  const { id } = createWidget({ taskId: shared, kind: 'table', content: table.id })
  expect(wiredText(id)).toContain('90,000')
  sql('UPDATE nodes SET shared_root_id = id WHERE id = ?').run(shared)
  sql('UPDATE zv_tables SET shared_root_id = ? WHERE id = ?').run(shared, table.id)
  expect(wiredText(id)).toBe('')
})

test('on a shared desk a custom widget reads nothing that one person has alone, whoever names it there', async () => {
  const [mine, shared] = [desk('Diary'), desk('Fair')]
  note(mine, 'Private words')
  note(shared, 'Words for all')
  const privateTable = createTable({ title: 'Wages', schema: { columns: [{ id: 'c', label: 'Who', type: 'text-short', config: {} }] } })
  createRows(privateTable.id, [{ cells: { c: 'Private row' } }])
  const shown = createWidget({ taskId: shared, kind: 'table', content: privateTable.id })
  const mentions = [ref('desk', mine), ref('desk', shared), ref('widget', shown.id)].map(mentionToken).join(' ')
  const custom = createWidget({ taskId: shared, kind: 'custom', content: JSON.stringify({ spec: mentions }) })
  createLink(shown.id, custom.id, shared)
  const told = async () => JSON.stringify(await resolveWidgetInputs(custom.id))
  expect(await told()).toMatch(/Private row.*Private words/)
  sql('UPDATE nodes SET shared_root_id = id WHERE id = ?').run(shared)
  expect(await told()).toContain('Words for all')
  expect(await told()).not.toContain('Private')
  expect([shown.id, custom.id].map(isWidgetForAll)).toEqual([false, true])

  // What others have put there is read: its id was noted when it came, as that of a file would be.
  const { id } = createTable({
    taskId: shared,
    title: 'Stalls',
    schema: { columns: [{ id: 'c', label: 'Who', type: 'text-short', config: {} }] },
  })
  createRows(id, [{ cells: { c: 'Cakes' } }])
  sql('UPDATE zv_tables SET shared_root_id = ? WHERE id = ?').run(shared, id)
  createLink(createWidget({ taskId: shared, kind: 'table', content: id }).id, custom.id, shared)
  const file = await ingestFromBuffer({ buffer: Buffer.from('Private letter'), originalName: 'a.txt' })
  createLink(createWidget({ taskId: shared, kind: 'file', title: 'Letter of mine', content: file.id }).id, custom.id, shared)
  noteNamed(deskScope(shared), [id, file.id])
  expect(await told()).toContain('Cakes')
  expect(await told()).not.toContain('Letter of mine')
})

test('a table that others write into tells the names of what all of them have, and of nothing else', () => {
  const shared = desk('Fair')
  const columns = [{ id: 'd', label: 'Plan', type: 'doc-ref', config: {} }] as const
  const { id } = createTable({ taskId: shared, title: 'Stalls', schema: { columns: [...columns] } })
  const plans = ['Diagnosis', 'Opening'].map((title) => createDocument({ docType: 'doc', title, body: {} }).id)
  createRows(id, [{ cells: { d: plans } }])
  const told = () => [tableInWords(id, namesForAllIn(id))?.[1], mainWidgetResolvers().table?.(id)?.rows[0]?.d]
  expect(told()).toEqual([['Diagnosis, Opening'], ['Diagnosis', 'Opening']])
  sql('UPDATE nodes SET shared_root_id = id WHERE id = ?').run(shared)
  sql('UPDATE zv_tables SET shared_root_id = ? WHERE id = ?').run(shared, id)
  sql('UPDATE documents SET shared_root_id = ? WHERE id = ?').run(shared, plans[1])
  expect(told()).toEqual([['Opening'], ['Opening']])
  expect(tableInWords(id)?.[1]).toEqual(['Diagnosis, Opening'])
})

test('a diagram made from a table says what the table says today', () => {
  const columns = [
    { id: 'n', type: 'text-short', label: 'Name', config: {} },
    { id: 'a', type: 'text-short', label: 'Address', config: {} },
  ] as const
  const table = createTable({ title: 'Network', schema: { columns: [...columns] } })
  const [row] = createRows(table.id, [{ cells: { n: 'SW-MAIN', a: '10.1.2.1' } }])
  const binding = { source: { kind: 'table', tableId: table.id, rowId: row?.id }, fields: ['a'] }
  const node = { id: 'a', x: 0, y: 0, label: 'SW-M0', shape: 'process', color: '', binding }
  const { id } = createDocument({ docType: 'map', title: 'Plan', body: { version: 1, nodes: [node], edges: [] } })
  expect(extractDocText('map', shortDocument(id)?.body)).toBe('Diagram with 1 nodes, 0 connections\nSW-MAIN Address: 10.1.2.1')
})

test('a sheet says what stands in it; formulas are for those who ask for them', async () => {
  const rows = [
    ['Clay', '=2*3', '6'],
    ['Total', '=SUM(C1:C1)'],
  ]
  const body = { version: 2, sheets: [{ name: 'Plan', columns: ['Item', '', ''], rows }] }
  expect(extractDocText('sheet', body)).toBe('Item\nClay |  | 6\nTotal')
  await loadFormulas()
  expect(extractDocText('sheet', body, WITH_FORMULAS)).toContain('Total | =SUM(C1:C1) → 6')
})

test('footnotes are found below their text, and stay with it when a model writes it anew', () => {
  const text = (words: string) => ({ type: 'text', text: words })
  const note = (words: string) => ({ type: 'footnote', attrs: { text: words } })
  const picture = { type: 'image', attrs: { src: 'zv-file://a' } }
  const first = { type: 'paragraph', content: [text('Fire'), note('Hamer, p. 3'), text(' slowly.'), note('Ibid.')] }
  const content = [first, { type: 'paragraph', content: [text('Wait.'), note('Ibid.')] }, picture]
  expect(extractDocText('doc', { type: 'doc', content })).toBe('Fire slowly.\n Wait.\nHamer, p. 3\nIbid.\nIbid.')
  expect(extractDocText('doc', { type: 'doc', content }, WITH_FORMULAS)).toContain('Fire[^1] slowly.[^2]\n')
  expect(rewrittenDocument('Heat[^1], wait[^3].\n\n[^1]: Hamer, p. 4', content).content).toEqual([
    { type: 'paragraph', content: [text('Heat'), note('Hamer, p. 4'), text(', wait'), note('Ibid.'), text('.')] },
    { type: 'paragraph', content: [note('Ibid.')] },
    picture,
  ])
})

test('widgets read the live records behind them', () => {
  const id = desk()
  const task = createNode({ kind: 'task', title: 'Glaze', parentId: id }).id
  createNode({ kind: 'task', title: 'Mix', parentId: task })
  createNode({ kind: 'task', title: 'Fired', parentId: id, status: 'done' } as never)
  const about = (content: object) => ({ id: 'w', taskId: id, kind: '', title: '', content: JSON.stringify(content) })
  const read = mainWidgetResolvers()
  createWorkItem({ title: 'Buy clay', parentId: id })
  expect(read.tasks?.(about({ filter: 'open' }))?.map(({ title }) => title)).toEqual(expect.arrayContaining(['Glaze', 'Buy clay']))
  expect(read.tasks?.(about({}))?.map(({ title }) => title)).not.toContain('Mix')
  expect(read.tasks?.(about({ scope: 'own' }))).toBeNull()
  expect(read.mailItems?.(about({}))).toBeNull()
  writeJsonFile('mail-account-personal.json', { host: 'imap.example.org', user: 'A', passwordCipher: 'x' })
  const message = sql("INSERT INTO mail_messages (account_key, uid, from_name, subject, date) VALUES ('a', ?, ?, 'Clay', ?)")
  for (const [uid, from] of [
    [1, 'Ann'],
    [2, 'Bob'],
    [3, 'Ann'],
  ])
    message.run(uid, from, Date.now() + Number(uid))
  expect(read.mailItems?.(about({ rules: { from: ['ann'] } }))?.map(({ uid }) => uid)).toEqual([3, 1])
  expect(read.mailItems?.(about({ uids: [2] }))?.map(({ uid }) => uid)).toEqual([2])
})

test('widgets in Files are named after their words, a list not after its first task', () => {
  setWidgetResolvers()
  const list = newTaskListContent([{ title: 'Buy clay for spring' }])
  expect(createWidgetFile({ kind: 'task-list', content: list }).title).toMatch(/^Task list · /)
  expect(createWidgetFile({ kind: 'note', content: '# Kiln plan\nwords' }).title).toBe('Kiln plan')
})
