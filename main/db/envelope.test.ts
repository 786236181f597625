import { afterAll, beforeAll, expect, test } from 'vitest'
import { filesShownIn, namesInContent } from '../../shared/widgetContent/names.ts'
import { createDocument } from './documents.ts'
import { exportOmbrixFile, importOmbrixFileText, parseWidgetFileExport } from './envelope.ts'
import { locateDocument } from './fileManager.ts'
import { deleteFile, getFile, ingestFromBuffer } from './files.ts'
import { createRows, createTable, getTable, listRows } from './tables.ts'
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

test('a document comes back filed', async () => {
  const { id } = createDocument({ docType: 'doc', title: 'Letter', body: { type: 'doc', content: [] } })
  const answer = await importOmbrixFileText((await exportOmbrixFile(id))?.text ?? '', null)
  expect(answer).toMatchObject({ ok: true, kind: 'document', document: { title: 'Letter', docType: 'doc' } })
  expect(answer.ok && answer.kind === 'document' && locateDocument(answer.document.id)?.path).toEqual([])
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
