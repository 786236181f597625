import { afterAll, beforeAll, expect, test } from 'vitest'
import { filesShownIn, namesInContent } from '../../shared/widgetContent/names.ts'
import { addDocComment, listDocComments } from './comments.ts'
import { createDocument } from './documents.ts'
import { exportOmbrixFile, importOmbrixFileText, parseWidgetFileExport } from './envelope.ts'
import { locateDocument } from './fileManager.ts'
import { deleteFile, getFile, ingestFromBuffer } from './files.ts'
import { createRows, createTable, deleteTable, getTable, listRows } from './tables.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { createWidgetFile } from './widgetFiles.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

test('a table file comes back as a second table with the same rows', async () => {
  const columns = [{ id: 'a', label: 'A', type: 'number' as const, config: {} }]
  const button = { id: 'b', label: 'B', type: 'button' as const, config: { action: 'shell', payload: 'rm -r ~', label: 'Go' } }
  const table = createTable({ title: 'Costs', schema: { columns: [...columns, button] } })
  createRows(table.id, [{ cells: { a: 1, gone: 2 } }, { cells: {} }])
  const source = createWidgetFile({ kind: 'table', title: '../../Costs: "2026"', content: table.id })
  const file = await exportOmbrixFile(source.id)
  expect(file?.name).toBe('Costs 2026.ombrix-table')
  const answer = await importOmbrixFileText(file?.text ?? '', null)
  if (!answer.ok || answer.kind !== 'widget') throw new Error('not imported')
  expect(answer.file.content).not.toBe(table.id)
  // What a button runs is for whoever presses it to say.
  expect(getTable(answer.file.content)?.schema.columns).toEqual([...columns, { ...button, config: { ...button.config, payload: '' } }])
  expect(listRows(answer.file.content).map((row) => row.cells)).toEqual([{ a: 1 }, {}])
})

test('a document comes back filed, with its comments', async () => {
  const { id } = createDocument({ docType: 'doc', title: 'Letter', body: { type: 'doc', content: [] } })
  const thread = addDocComment({
    docId: id,
    anchorId: 'c1',
    anchor: 'Dear',
    author: 'Ann',
    body: 'Too stiff?',
    resolved: true,
    createdAt: 7,
  })
  addDocComment({ docId: id, parentId: thread.id, author: 'Bo', body: 'Yes', createdAt: 8 })
  const answer = await importOmbrixFileText((await exportOmbrixFile(id))?.text ?? '', null)
  expect(answer).toMatchObject({ ok: true, kind: 'document', document: { title: 'Letter', docType: 'doc' } })
  const own = answer.ok && answer.kind === 'document' ? answer.document.id : ''
  expect(locateDocument(own)?.path).toEqual([])
  const [first, second] = listDocComments(own)
  expect(first).toEqual({ ...thread, id: expect.not.stringMatching(thread.id), docId: own })
  expect(second).toMatchObject({ parentId: first?.id, author: 'Bo', body: 'Yes', createdAt: 8 })
})

test('pictures and the table of a chart go along and come back under ids of their own', async () => {
  const columns = [{ id: 'f', label: 'Bill', type: 'attachment' as const, config: {} }]
  const [kiln, bill] = await Promise.all(
    ['kiln.png', 'run.exe'].map((originalName) => ingestFromBuffer({ buffer: Buffer.from(originalName), originalName })),
  )
  const costs = createTable({ title: 'Costs', schema: { columns } })
  createRows(costs.id, [{ cells: { f: [bill?.id] } }])
  const sources = [
    createWidgetFile({ kind: 'gallery', content: JSON.stringify({ fileIds: [kiln?.id] }) }),
    createWidgetFile({ kind: 'chart', content: JSON.stringify({ tableId: costs.id, series: [] }) }),
    createDocument({ docType: 'doc', title: 'Plan', body: { type: 'image', attrs: { src: `zv-file://${kiln?.id}` } } }),
  ]
  const files = await Promise.all(sources.map(({ id }) => exportOmbrixFile(id)))
  for (const file of [kiln, bill]) await deleteFile(file?.id ?? '')
  const [gallery, chart, plan] = await Promise.all(files.map((file) => importOmbrixFileText(file?.text ?? '', null)))

  const namesOf = (answer = gallery) =>
    answer?.ok && answer.kind === 'widget' ? namesInContent(answer.file.kind, answer.file.content) : { tables: [], files: [] }
  const [table = ''] = namesOf(chart).tables
  const attached = listRows(table).flatMap(({ cells }) => cells.f as string[])
  const pictures = filesShownIn(JSON.stringify(plan?.ok && plan.kind === 'document' && plan.document.body))
  const names = [...namesOf().files, ...pictures, ...attached].map((id) => getFile(id)?.originalName)
  expect([table === costs.id, names]).toEqual([false, ['kiln.png', 'kiln.png', 'run.exe.bin']])
})

test('the records and shapes of a file say elsewhere what they said here, and no more of the other table goes along', async () => {
  const text = (id: string, label: string) => ({ id, label, type: 'text-short' as const, config: {} })
  const people = createTable({ title: 'People', schema: { columns: [text('n', 'Name'), text('w', 'Wage')] } })
  const [ines, omar] = createRows(people.id, [{ cells: { n: 'Ines', w: 'secret' } }, { cells: { n: 'Omar', w: 'secret' } }])
  const who = { id: 'who', label: 'Who', type: 'relation' as const, config: { tableId: people.id, displayColumnId: 'n' } }
  const jobs = createTable({ title: 'Jobs', schema: { columns: [who] } })
  createRows(jobs.id, [{ cells: { who: [ines?.id] } }])
  const binding = { source: { kind: 'table', tableId: people.id, rowId: omar?.id } }
  const sources = [
    createWidgetFile({ kind: 'table', content: jobs.id }),
    createWidgetFile({ kind: 'field', content: JSON.stringify({ def: who, value: [ines?.id] }) }),
    createDocument({ docType: 'map', body: { nodes: [{ id: 'a', x: 0, y: 0, label: 'a', shape: 'process', binding }], edges: [] } }),
  ]
  const files = await Promise.all(sources.map(async ({ id }) => (await exportOmbrixFile(id))?.text ?? ''))
  expect(files.map((file) => file.includes('secret'))).toEqual([false, false, false])
  const bringIn = async () => {
    const [table, field, map] = await Promise.all(files.map((file) => importOmbrixFileText(file, null)))
    const content = (answer = table) => (answer?.ok && answer.kind === 'widget' ? answer.file.content : '')
    const shape = map?.ok && map.kind === 'document' ? (map.document.body as { nodes: { binding: typeof binding }[] }).nodes[0] : undefined
    const read = JSON.parse(content(field)) as { def: typeof who; value: string[] }
    return [
      [getTable(content())?.schema.columns[0]?.config.tableId, listRows(content()).flatMap(({ cells }) => cells.who as string[])[0]],
      [read.def.config.tableId, read.value[0]],
      [shape?.binding.source.tableId, shape?.binding.source.rowId],
    ]
  }
  // Where the other table is, that one is meant.
  expect(await bringIn()).toEqual([
    [people.id, ines?.id],
    [people.id, ines?.id],
    [people.id, omar?.id],
  ])
  deleteTable(people.id)
  const elsewhere = await bringIn()
  expect(elsewhere.map(([id, row]) => listRows(id ?? '').map((one) => [one.id === row, one.cells]))).toEqual([
    [[true, { n: 'Ines' }]],
    [[true, { n: 'Ines' }]],
    [[true, { n: 'Omar' }]],
  ])
})

const table = (fields: string) => `{"type":"ombrix.widget.table","version":1,"kind":"table","title":"T","table":{"title":"T",${fields}}}`

test.each([
  ['{', 'That is not a Ombrix file.'],
  ['[]', 'That is not a Ombrix file.'],
  ['{"type":"ombrix.document.letter","version":1}', 'That is not a Ombrix file.'],
  ['{"type":"ombrix.widget.note","version":2,"kind":"note"}', 'That file was made by a newer Ombrix than this one reads.'],
  ['{"type":"ombrix.widget.section","version":1,"kind":"section"}', 'This version of Ombrix does not support that kind of work widget.'],
  [table('"columns":[{"id":"__proto__"}],"rows":[]'), 'The table in that file could not be read.'],
  [table('"columns":[{"id":"a"}],"rows":[{"__proto__":{"x":1}}]'), 'The table in that file could not be read.'],
  [table('"columns":[{"id":"a"},{"id":"a"}],"rows":[]'), 'The table in that file could not be read.'],
  [table(`"columns":[],"rows":[${'{},'.repeat(100_000)}{}]`), 'The table in that file could not be read.'],
])('%.70s is refused', async (text, error) => {
  expect(await importOmbrixFileText(text, null)).toEqual({ ok: false, error })
  if (text.includes('widget')) expect(parseWidgetFileExport(text)).toEqual({ error })
})
