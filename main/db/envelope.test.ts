import { afterAll, beforeAll, expect, test } from 'vitest'
import { createDocument } from './documents.ts'
import { exportOmbrixFile, importOmbrixFileText, parseWidgetFileExport } from './envelope.ts'
import { locateDocument } from './fileManager.ts'
import { createRows, createTable, getTable, listRows } from './tables.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { createWidgetFile } from './widgetFiles.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

test('a table file comes back as a second table with the same rows', () => {
  const columns = [{ id: 'a', label: 'A', type: 'number' as const, config: {} }]
  const table = createTable({ title: 'Costs', schema: { columns } })
  createRows(table.id, [{ cells: { a: 1, gone: 2 } }, { cells: {} }])
  const source = createWidgetFile({ kind: 'table', title: '../../Costs: "2026"', content: table.id })
  const file = exportOmbrixFile(source.id)
  expect(file?.name).toBe('Costs 2026.ombrix-table')
  const answer = importOmbrixFileText(file?.text ?? '', null)
  if (!answer.ok || answer.kind !== 'widget') throw new Error('not imported')
  expect(answer.file.content).not.toBe(table.id)
  expect(getTable(answer.file.content)?.schema.columns).toEqual(columns)
  expect(listRows(answer.file.content).map((row) => row.cells)).toEqual([{ a: 1 }, {}])
})

test('a document comes back filed', () => {
  const { id } = createDocument({ docType: 'doc', title: 'Letter', body: { type: 'doc', content: [] } })
  const answer = importOmbrixFileText(exportOmbrixFile(id)?.text ?? '', null)
  expect(answer).toMatchObject({ ok: true, kind: 'document', document: { title: 'Letter', docType: 'doc' } })
  expect(answer.ok && answer.kind === 'document' && locateDocument(answer.document.id)?.path).toEqual([])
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
])('%.70s is refused', (text, error) => {
  expect(importOmbrixFileText(text, null)).toEqual({ ok: false, error })
  if (text.includes('widget')) expect(parseWidgetFileExport(text)).toEqual({ error })
})
