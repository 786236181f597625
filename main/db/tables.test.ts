import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { utils, write } from '@e965/xlsx'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TableColumn } from '../../shared/records/table.ts'
import { setAutomationDispatcher } from './automation.ts'
import { gridToTableDraft, parseGridFromFile } from './gridImport.ts'
import { onNotice } from './notices.ts'
import { asSyncApply } from './origin.ts'
import { followTables } from './tableFiles.ts'
import {
  createRow,
  createRows,
  createTable,
  deleteRow,
  deleteTable,
  getRow,
  getTable,
  listRows,
  reorderRows,
  restoreRow,
  updateRow,
  updateTable,
} from './tables.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { createWidgetFile, getWidgetFile } from './widgetFiles.ts'
import { createWidget, getWidget } from './widgets.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  workspace.db.exec("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES ('desk', 'task', '', 0, 0)")
})
afterAll(() => workspace.end())

const column = (id: string): TableColumn => ({ id, label: id, type: 'text-short', config: {} })

test('many rows are one transaction, one notice and one event', async () => {
  const table = createTable({ schema: { columns: [column('a')] } })
  const told: string[] = []
  const stop = onNotice('tableRowsChanged', (id) => told.push(id))
  setAutomationDispatcher((event) => told.push(event.name))
  const rows = createRows(
    table.id,
    Array.from({ length: 5000 }, (_, index) => ({ cells: { a: index } })),
  )
  await new Promise((next) => setImmediate(next))
  stop()
  setAutomationDispatcher(null)
  expect(told.sort()).toEqual([table.id, 'row-added'].sort())
  expect(listRows(table.id)).toEqual(rows)
  expect(rows.at(-1)).toMatchObject({ sortOrder: 4999, cells: { a: 4999 } })
  const twice = [{ id: 'same', cells: {} }, { cells: 1n as never }]
  expect(() => createRows(table.id, twice)).toThrow()
  expect(getRow(table.id, 'same')).toBeNull()
})

test('a received cell leaves the others, a local write replaces them', () => {
  const { id } = createTable({})
  const row = createRow({ tableId: id, cells: { a: 1, b: 2 } })
  expect(asSyncApply(() => updateRow(row.id, { cells: { b: 3 } }))?.cells).toEqual({ a: 1, b: 3 })
  expect(updateRow(row.id, { cells: { b: 4 } })?.cells).toEqual({ b: 4 })
})

test('a trashed row comes back to its place; a trashed table takes no rows', () => {
  const { id } = createTable({ id: 'mine', title: 'Mine' })
  const [first, second, third] = createRows(id, [{}, {}, {}])
  deleteRow(second?.id ?? '')
  expect(restoreRow(second?.id ?? '')?.sortOrder).toBe(1)
  reorderRows(
    id,
    [third, first, second].map((row) => row?.id ?? ''),
  )
  expect(listRows(id).map((row) => row.id)).toEqual([third?.id, first?.id, second?.id])
  deleteTable(id)
  expect(getTable(id)).toBeNull()
  expect(() => createRow({ tableId: id })).toThrow(`cannot add a row: table ${id} does not exist or is in the trash`)
  expect(createTable({ id: 'mine', title: 'Other' }).title).toBe('Mine')
})

test('a renamed table renames the widgets and files that had its name, not those the user named', async () => {
  const stop = followTables(1)
  const { id } = createTable({ title: 'Old' })
  const show = (title: string) => createWidget({ taskId: 'desk', kind: 'table', title, content: id }).id
  const [blank, own] = [show(''), show('My own')]
  const file = createWidgetFile({ kind: 'table', content: id })
  expect([getWidget(blank)?.title, file.title]).toEqual(['Old', 'Old'])
  updateTable(id, { title: 'Costs' })
  expect([getWidget(blank)?.title, getWidget(own)?.title]).toEqual(['Costs', 'My own'])
  await vi.waitFor(() => expect(getWidgetFile(file.id)?.title).toBe('Costs'))
  stop()
})

const file = (name: string, content: string | Uint8Array) => {
  const path = join(workspace.folder, name)
  writeFileSync(path, content)
  return path
}

test('files become grids with a name for every column', async () => {
  const csv = file('a.csv', Buffer.from('Name,,Name\r\nScreen 24" wide,"a ""b"", c",caf\xe9,extra\r\n\r\n,,,\r\n', 'latin1'))
  expect(await parseGridFromFile(csv)).toEqual({
    ok: true,
    grid: {
      headers: ['Name', 'Column 2', 'Name 2', 'Column 4'],
      rows: [{ Name: 'Screen 24" wide', 'Column 2': 'a "b", c', 'Name 2': 'café', 'Column 4': 'extra' }],
    },
  })
  const json = await parseGridFromFile(file('a.json', '[{"a":1,"__proto__":"x"},{"b":{"c":2}}]'))
  expect(json.ok && [json.grid.headers, Object.entries(json.grid.rows[0] ?? {})]).toEqual([
    ['a', '__proto__', 'b'],
    [
      ['a', '1'],
      ['__proto__', 'x'],
      ['b', ''],
    ],
  ])
})

test.each(['xlsx', 'biff8'] as const)('the first sheet of a %s file keeps dates, numbers and codes', async (bookType) => {
  const sheet = utils.aoa_to_sheet([
    ['When', 'Sum', 'Code', 'Text'],
    [{ t: 'n', v: 45356, z: 'd/m/yyyy' }, { t: 'n', v: 1200.5, z: '#,##0.00' }, { t: 'n', v: 7, z: '000' }, 'a'],
  ])
  const book = utils.book_new()
  utils.book_append_sheet(book, sheet, 'One')
  const path = file(bookType === 'xlsx' ? 'a.xlsx' : 'a.xls', write(book, { type: 'buffer', bookType }))
  const answer = await parseGridFromFile(path)
  if (!answer.ok) throw new Error(answer.error)
  expect(answer.grid.rows).toEqual([{ When: '2024-03-05', Sum: '1200.5', Code: '007', Text: 'a' }])
  expect(gridToTableDraft(answer.grid, 'T', path).schema.columns.map(({ type }) => type)).toEqual([
    'date',
    'number',
    'text-short',
    'text-short',
  ])
})

test.each([
  ['a.tsv', '', 'Unsupported file type ".tsv". Use CSV, JSON, XLS, or XLSX.'],
  ['b.json', '{"a":1}', 'To import as table rows the JSON must be an array of objects.'],
  ['c.json', '[1]', 'No objects found in the JSON array.'],
  ['d.json', '[{', 'Could not read file: '],
  ['e.xlsx', 'PK\x03\x04 broken', ''],
])('%s is refused with a sentence', async (name, content, error) => {
  const answer = await parseGridFromFile(file(name, content))
  expect(answer.ok ? '' : answer.error).toMatch(/\.$|^Could not read file: ./)
  expect(answer).toMatchObject({ ok: false, error: expect.stringContaining(error) })
})
