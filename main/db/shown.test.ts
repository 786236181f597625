import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDocument, getDocumentMeta, purgeDocument, restoreDocument, trashDocument, updateDocument } from './documents.ts'
import { getFileEntry, renameFileEntry } from './fileManager.ts'
import { createNode, listNodes } from './nodes.ts'
import type { ShownChange } from './notices.ts'
import { onNotice } from './notices.ts'
import { asSyncApply } from './origin.ts'
import { SHOWS_RECORD } from './schema/core.ts'
import { followShownRecords } from './shown.ts'
import { followTables } from './tableFiles.ts'
import { createRow, createTable, getTable, listTables, updateRow } from './tables.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { bringBackCopies, copyWidgets, takeBackCopies } from './widgetCopies.ts'
import { createWidgetFile, getWidgetFile } from './widgetFiles.ts'
import { createWidget, deleteWidget, getWidget, updateWidget } from './widgets.ts'

const PACE = 40
let workspace: TestDatabase
let stops: (() => void)[]
let told: (ShownChange & { id: string })[]
beforeEach(() => {
  workspace = openTestDatabase()
  told = []
  stops = [followShownRecords(PACE), followTables(1), onNotice('shownChanged', (id, change) => told.push({ id, ...change }))]
})
afterEach(() => {
  for (const stop of stops) stop()
  workspace.end()
})

const desk = (title = '') => createNode({ kind: 'task', title }).id
const show = (taskId: string, kind: string, content: string, title = '') => createWidget({ taskId, kind, content, title }).id
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

test('a table that is written all the time is told as a change of what shows it, at once and then now and then', async () => {
  const { id } = createTable({ title: 'Costs' })
  const row = createRow({ tableId: id, cells: {} })
  const table = show(desk(), 'table', id)
  const chart = show(desk(), 'chart', JSON.stringify({ tableId: id, series: [] }))
  deleteWidget(show(desk(), 'table', id))
  await pause(3 * PACE)
  told = []
  const began = Date.now()
  while (Date.now() - began < 4 * PACE) {
    updateRow(row.id, { cells: { a: Date.now() } })
    await pause(1)
  }
  await pause(2 * PACE)
  expect(told.length).toBeGreaterThan(1)
  expect(told.length).toBeLessThan(8)
  expect(told.at(-1)).toMatchObject({ id, type: 'table', isReceived: false, widgets: [{ id: table }, { id: chart }] })
})

test('a copy is new, and nothing has changed in it until somebody writes there', async () => {
  const { id } = createTable({ title: 'Costs' })
  const offer = createDocument({ docType: 'doc', title: 'Offer' }).id
  const [from, to] = [desk(), desk()]
  const originals = [show(from, 'table', id), show(from, 'doc', offer)].flatMap((one) => getWidget(one) ?? [])
  await pause(3 * PACE)
  told = []
  const { widgets, made } = copyWidgets(to, originals)
  await pause(3 * PACE)
  bringBackCopies(takeBackCopies(made))
  await pause(3 * PACE)
  expect(told.filter((change) => change.widgets.length)).toEqual([])
  createRow({ tableId: widgets[0]?.content ?? '', cells: { a: 1 } })
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ type: 'table', widgets: [{ id: widgets[0]?.id }] }))
})

test('a table is offered until its file and all that shows it lie in the trash, and again when it comes back', () => {
  const [id = '', bare = '', other = ''] = ['Costs', 'Bare', 'Other'].map((title) => createTable({ title }).id)
  const file = createWidgetFile({ kind: 'table', content: id }).id
  createWidgetFile({ kind: 'note', content: other })
  const offered = () => new Set(listTables().map((table) => table.id))
  trashDocument(file)
  expect(offered()).toEqual(new Set([bare, other]))
  expect(getTable(id)).not.toBeNull()
  restoreDocument(file)
  expect(offered()).toEqual(new Set([id, bare, other]))
  trashDocument(file)
  const widget = getWidget(show(desk(), 'table', id))
  expect(offered()).toEqual(new Set([id, bare, other]))
  const own = widget?.syncGroupId?.slice(3) ?? ''
  trashDocument(own)
  for (const gone of [own, file]) purgeDocument(gone)
  expect(offered()).toEqual(new Set([bare, other]))
})

test('a copied table that was undone comes back with its file', () => {
  const { id } = createTable({ title: 'Costs' })
  const { widgets, made } = copyWidgets(desk(), [{ kind: 'table', content: id }])
  takeBackCopies(made)
  expect(restoreDocument(made.files[0] ?? '')).toBe(true)
  expect(getTable(widgets[0]?.content ?? '')).not.toBeNull()
})

test('who shows a record is found by index among tens of thousands', () => {
  const plan = workspace.db.prepare(
    `EXPLAIN QUERY PLAN SELECT id FROM widgets WHERE trashed_at IS NULL AND ${SHOWS_RECORD} AND content = ?`,
  )
  expect(plan.all('x')).toMatchObject([{ detail: expect.stringContaining('idx_widgets_shown (content=?)') }])
})

test('files and desks are as new as the tables and documents they show, on each device by itself', async () => {
  const [table, text] = [createTable({ title: 'Costs' }).id, createDocument({ docType: 'doc', title: 'Offer' }).id]
  const [desks, file] = [[desk(), desk()], createWidgetFile({ kind: 'table', content: table }).id]
  const [first = '', second = ''] = desks
  show(first, 'table', table)
  show(second, 'doc', text)
  await pause(3 * PACE)
  const age = () => {
    for (const name of ['nodes', 'widgets', 'documents', 'zv_tables'])
      workspace.db.exec(`UPDATE ${name} SET updated_at = 5, needs_sync = 0, sync_rev = 1`)
  }
  const dates = () => {
    const entry = workspace.db.prepare('SELECT id FROM zv_files WHERE doc_id = ?').pluck().get(file) as string
    return [...desks.map((id) => listNodes().find((node) => node.id === id)?.updatedAt), getFileEntry(entry)?.updatedAt]
  }
  age()
  expect(dates()).toEqual([5, 5, 5])
  const now = Date.now()
  createRow({ tableId: table, cells: { a: 1 } })
  updateDocument(text, { body: { type: 'doc', content: [] } })
  await vi.waitFor(() => expect(Math.min(...dates().map(Number))).toBeGreaterThanOrEqual(now))
  expect(workspace.db.prepare('SELECT sum(needs_sync) FROM widgets').pluck().get()).toBe(0)

  // A first sync makes nothing new.
  await pause(3 * PACE)
  age()
  workspace.db.exec('DELETE FROM zv_rows')
  asSyncApply(() => {
    createRow({ tableId: table, cells: { a: 1 } })
    workspace.db.exec('UPDATE zv_rows SET updated_at = 9000')
  })
  await vi.waitFor(() => expect(dates()).toEqual([9000, 5, 9000]))
  expect(told.at(-1)).toMatchObject({ isReceived: true, at: 9000 })
})

test('what shows a document or a table under its name, and the record itself, are renamed with each other', () => {
  const text = createDocument({ docType: 'doc', title: 'Offer for Anna' }).id
  const [here, there, own] = [show(desk(), 'doc', text, 'Offer for Anna'), show(desk(), 'doc', text), show(desk(), 'doc', text, 'My own')]
  const names = () => [getDocumentMeta(text)?.title, ...[here, there, own].map((id) => getWidget(id)?.title)]
  updateDocument(text, { title: 'Offer for Bert' })
  expect(names()).toEqual(['Offer for Bert', 'Offer for Bert', 'Offer for Bert', 'My own'])
  updateWidget(here, { title: 'Offer for Cleo' })
  expect(names()).toEqual(['Offer for Cleo', 'Offer for Cleo', 'Offer for Cleo', 'My own'])
  updateWidget(own, { title: 'Mine' })
  expect(names()).toEqual(['Offer for Cleo', 'Offer for Cleo', 'Offer for Cleo', 'Mine'])
  // One that was made on a desk is called by its kind, and its widget by nothing.
  const made = createDocument({ docType: 'doc', title: 'Document' }).id
  updateWidget(show(desk(), 'doc', made), { title: 'Programme' })
  expect(getDocumentMeta(made)?.title).toBe('Programme')

  const table = createTable({ title: 'Costs' }).id
  const file = createWidgetFile({ kind: 'table', content: table }).id
  const entry = workspace.db.prepare('SELECT id FROM zv_files WHERE doc_id = ?').pluck().get(file) as string
  renameFileEntry(entry, 'Costs of May')
  expect([getTable(table)?.title, getWidgetFile(file)?.title]).toEqual(['Costs of May', 'Costs of May'])

  workspace.db.exec("INSERT INTO zv_files (id, kind, original_name, created_at) VALUES ('poster', 'file', 'poster.png', 0)")
  const [shown, named] = ['poster.png', 'My own'].map((title) => show(desk(), 'file', 'zv-file://poster', title))
  renameFileEntry('poster', 'Final poster.png')
  expect([shown, named].map((id) => getWidget(id ?? '')?.title)).toEqual(['Final poster.png', 'My own'])
})
