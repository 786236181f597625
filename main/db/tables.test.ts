import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TableColumn } from '../../shared/records/table.ts'
import { placeholderWidgetFileTitle } from '../../shared/widgetFiles.ts'
import { setAutomationDispatcher } from './automation.ts'
import { onNotice } from './notices.ts'
import { asSyncApply } from './origin.ts'
import { followShownRecords } from './shown.ts'
import { followTables } from './tableFiles.ts'
import {
  changeTable,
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
import { createWidgetFile, getWidgetFile, updateWidgetFile } from './widgetFiles.ts'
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

test('an empty row is news with its first content, and only then', async () => {
  const { id: tableId } = createTable({ schema: { columns: [column('a')] } })
  const told: string[] = []
  setAutomationDispatcher((event) => told.push(event.name))
  const { id } = createRow({ tableId, cells: {} })
  const write = async (a: unknown) => {
    changeTable(tableId, { cells: [{ id, cells: { a } }] })
    await new Promise((next) => setImmediate(next))
    return told.length
  }
  expect([await write(null), await write('Kiln'), await write(null), await write('Clay')]).toEqual([0, 1, 1, 1])
  setAutomationDispatcher(null)
})

test.each([
  ['what others wrote meanwhile', '', 'wear gloves', 'Ida', 'Ida wear gloves'],
  ['a word put in by others', 'two tables', 'two tables and a bench', 'two long tables', 'two long tables and a bench'],
  ['nothing else', 'Ida', 'Ben', 'Ida', 'Ben'],
  ['the later one of two figures', 1, 3, 2, 3],
])('a cell keeps %s beside one’s own words', (_, began, own, stored, both) => {
  const type = typeof own === 'number' ? ('number' as const) : ('text-short' as const)
  const { id } = createTable({ schema: { columns: [{ ...column('a'), type }] } })
  const row = createRow({ tableId: id, cells: { a: stored } })
  changeTable(id, { cells: [{ id: row.id, cells: { a: own }, began: { a: began } }] })
  expect(getRow(id, row.id)?.cells).toEqual({ a: both })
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
  const stops = [followShownRecords(1), followTables(1)]
  const { id } = createTable({ title: 'Old' })
  const show = (title: string) => createWidget({ taskId: 'desk', kind: 'table', title, content: id }).id
  const [blank, own] = [show(''), show('My own')]
  const file = createWidgetFile({ kind: 'table', content: id })
  expect([getWidget(blank)?.title, file.title]).toEqual(['Old', 'Old'])
  updateTable(id, { title: 'Costs' })
  expect([getWidget(blank)?.title, getWidget(own)?.title]).toEqual(['Costs', 'My own'])
  await vi.waitFor(() => expect(getWidgetFile(file.id)?.title).toBe('Costs'))
  for (const stop of stops) stop()
})

test('a table that an import has named is nameless again when that is undone, and so is what shows it', () => {
  const nameless = placeholderWidgetFileTitle('table', new Date(2026, 2, 5, 15, 7))
  const { id } = createTable({ title: nameless })
  const file = createWidgetFile({ kind: 'table', content: id })
  const rename = (title: string) => updateWidgetFile(file.id, { title })?.title
  changeTable(id, { title: 'orders-2026' })
  // A title that says nothing never replaces one, unless the table is called so again.
  expect([rename('orders-2026'), rename(nameless)]).toEqual(['orders-2026', 'orders-2026'])
  changeTable(id, { title: nameless })
  expect(rename(nameless)).toBe(nameless)
})
