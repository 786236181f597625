import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { collides } from '../../shared/placement/overlaps.ts'
import { getDocument, listDocuments, restoreDocument } from './documents.ts'
import { listTrashedFileEntries } from './fileManager.ts'
import { asSyncApply } from './origin.ts'
import { createTable } from './tables.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import {
  createAndPlaceWidgetFile,
  createWidgetFile,
  getWidgetFile,
  placeWidgetFile,
  promoteWidget,
  runWidgetFileBackfill,
  trashWidgetFile,
  updateWidgetFile,
  widgetFileInstances,
  widgetFilePlacements,
} from './widgetFiles.ts'
import { createLink, deleteLink, listWireRunsByWire, recordWireRun } from './widgetLinks.ts'
import {
  createOptionalWidget,
  createWidget,
  deleteWidget,
  getWidget,
  listWidgetsByTask,
  listWidgetsInView,
  purgeTrashedWidgets,
  restoreWidget,
  updateWidget,
  widgetCountsByTask,
} from './widgets.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())
beforeEach(() => {
  for (const table of ['widgets', 'documents', 'zv_files', 'nodes']) workspace.db.exec(`DELETE FROM ${table}`)
  addDesk('desk', 'First')
  addDesk('other', ' ')
})

function addDesk(id: string, title: string) {
  workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)").run(id, title)
}
const sticky = (content = '', taskId = 'desk') => createWidget({ taskId, kind: 'sticky', content })
const fileOf = (widgetId: string) => getWidgetFile(getWidget(widgetId)?.syncGroupId?.slice(3) ?? '')

test('a new widget gets its kind’s size, a free place and a file, and a repeated create changes nothing', () => {
  const first = createWidget({ taskId: 'desk', kind: 'note', title: 'Plan', id: 'w1' })
  const second = createWidget({ taskId: 'desk', kind: 'note' })
  expect(first).toMatchObject({ width: 420, height: 420, title: 'Plan', zIndex: 1, pinned: false })
  expect(collides(first, second, 20)).toBe(false)
  expect(fileOf('w1')).toMatchObject({ title: 'Plan', titleSource: 'user', kind: 'note' })
  expect(createWidget({ taskId: 'other', kind: 'sticky', title: 'No', id: 'w1' })).toEqual(first)
  expect(createWidget({ taskId: 'desk', kind: 'doc', width: 100, height: 100 })).toMatchObject({
    width: 320,
    height: 240,
    syncGroupId: null,
  })
  expect(createWidget({ taskId: 'desk', kind: 'unheard-of', x: 5 })).toMatchObject({ width: 260, height: 200, x: 5, y: 60 })
})

test('without its desk a widget is refused, or optional', () => {
  expect(() => createWidget({ taskId: 'gone', kind: 'note' })).toThrow('The desk for this no longer exists.')
  expect(createOptionalWidget({ taskId: 'gone', kind: 'note' })).toBeNull()
  expect(listDocuments()).toEqual([])
})

test('of a large desk the view comes first, with sections and what is pinned; a small desk comes whole', () => {
  const view = { x: 0, y: 0, width: 500, height: 500 }
  const { id } = createWidget({ taskId: 'desk', kind: 'section', x: 9000, y: 0 })
  createWidget({ taskId: 'desk', kind: 'note', title: 'inside', x: 9000, y: 0, parentSectionId: id })
  createWidget({ taskId: 'desk', kind: 'note', title: 'seen', x: 0, y: 0 })
  expect(listWidgetsInView('desk', view)).toEqual({ widgets: listWidgetsByTask('desk'), isWhole: true })
  for (let at = 0; at < 300; at++) createWidget({ taskId: 'desk', kind: 'note', x: 1000 + at, y: 0 })
  const { widgets, isWhole } = listWidgetsInView('desk', view)
  expect([widgets.length, widgets.filter(({ kind }) => kind === 'note').map(({ title }) => title), isWhole]).toEqual([
    3,
    ['inside', 'seen'],
    false,
  ])
})

test('a widget from another device brings its own file and stays unmarked', () => {
  const widget = asSyncApply(() => createWidget({ taskId: 'desk', kind: 'note' }))
  expect(widget.syncGroupId).toBeNull()
  expect(workspace.db.prepare('SELECT needs_sync FROM widgets').pluck().get()).toBe(0)
})

test('content, title and colour are shared by all instances, the place is each one’s own', () => {
  const { file, widget } = createAndPlaceWidgetFile('sticky', { taskId: 'desk' })
  const copy = placeWidgetFile(file.id, { taskId: 'other', x: 7, y: 7 })
  updateWidget(widget.id, { x: 900, color: '#fff', content: 'Buy milk and bread', title: 'Shopping' })
  expect(getWidget(copy?.id ?? '')).toMatchObject({ x: 7, color: '#fff', content: 'Buy milk and bread', title: 'Shopping' })
  expect(getWidgetFile(file.id)).toMatchObject({ color: '#fff', content: 'Buy milk and bread', title: 'Shopping', titleSource: 'user' })
  expect(getDocument(file.id)?.bodyRev).toBe(1)
  expect(widgetFilePlacements([file.id, 'none'])).toEqual({
    [file.id]: [
      { deskId: 'desk', deskTitle: 'First' },
      { deskId: 'other', deskTitle: 'Untitled desk' },
    ],
    none: [],
  })
})

test('what was taken off a shared desk tells its people nothing more, until it is brought back', () => {
  const { id, syncGroupId } = sticky('For all')
  const own = placeWidgetFile(syncGroupId?.slice(3) ?? '', { taskId: 'other' })?.id ?? ''
  workspace.db.exec("UPDATE widgets SET shared_root_id = 'desk' WHERE task_id = 'desk'")
  deleteWidget(id)
  updateWidget(own, { content: 'For me' })
  const before = getWidget(id)?.content
  restoreWidget(id)
  expect([before, getWidget(id)?.content, widgetFileInstances(syncGroupId?.slice(3) ?? '').length]).toEqual(['For all', 'For me', 2])
})

test('an older free group mirrors too, and is filed as a whole', () => {
  const [a, b] = ['a', 'b'].map((id) => createWidget({ taskId: 'desk', kind: 'note', id, syncGroupId: 'free' }))
  updateWidget('a', { content: 'Same text' })
  expect(getWidget('b')?.content).toBe('Same text')
  const file = promoteWidget('a')
  expect([a?.id, b?.id].map((id) => getWidget(id ?? '')?.syncGroupId)).toEqual([`wf:${file?.id}`, `wf:${file?.id}`])
  expect(promoteWidget('b')?.id).toBe(file?.id)
})

test('a widget whose renaming is undone goes on being called by its words', () => {
  const { id } = sticky('Call the plumber')
  for (const title of ['Sink', 'Call the plumber']) updateWidget(id, { title })
  expect(updateWidget(id, { content: 'Call the painter' })?.title).toBe('Call the painter')
})

test('a title follows the text until the user gives one', () => {
  const { id } = sticky()
  expect(getWidget(id)?.title).toMatch(/^Sticky · \w{3} \d+, \d+:\d\d [AP]M$/)
  updateWidget(id, { content: 'Call the pl' })
  updateWidget(id, { content: 'Call the plumber' })
  expect(fileOf(id)).toMatchObject({ title: 'Call the plumber', titleSource: 'derived' })
  updateWidget(id, { title: 'Leak' })
  updateWidget(id, { content: 'Something else now' })
  const file = fileOf(id)
  expect(updateWidgetFile(file?.id ?? '', { title: 'Untitled 2' })?.title).toBe('Leak')
  expect(updateWidget(id, { title: ' ' })?.title).toBe('Leak')
  const timer = createWidget({ taskId: 'desk', kind: 'timer', content: '{"state":"running"}' })
  expect(timer.title).toMatch(/^Timer · /)
  const copy = createWidget({ taskId: 'desk', kind: 'sticky', title: 'Call the plumber', content: 'Call the plumber' })
  expect(updateWidget(copy.id, { content: 'Call the painter' })?.title).toBe('Call the painter')
})

test.each(['timer', 'note', 'table'])('a %s that got its first name is nameless again when that is undone', (kind) => {
  const content = kind === 'table' ? createTable({ taskId: 'desk' }).id : ''
  const { id, title } = createWidget({ taskId: 'desk', kind, content })
  expect(updateWidget(id, { title: 'Guests' })?.title).toBe('Guests')
  expect([updateWidget(id, { title })?.title, fileOf(id)]).toEqual([title, expect.objectContaining({ title, titleSource: 'placeholder' })])
  expect(updateWidget(id, { title: 'Guests' })?.title).toBe('Guests')
})

test('restoring a trashed file brings back the instances that went with it, not others', () => {
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] })
  const { file, widget } = createAndPlaceWidgetFile('note', { taskId: 'desk' })
  const earlier = placeWidgetFile(file.id, { taskId: 'desk' })?.id ?? ''
  deleteWidget(earlier)
  vi.setSystemTime(2000)
  expect(trashWidgetFile(file.id)).toBe(true)
  expect([trashWidgetFile(file.id), placeWidgetFile(file.id, { taskId: 'desk' }), listWidgetsByTask('desk')]).toEqual([false, null, []])
  // A week later the widget that was trashed alone is purged; its file still holds the other.
  expect(purgeTrashedWidgets(1_000_000)).toEqual([earlier])
  expect(restoreDocument(file.id)).toBe(true)
  expect(widgetFileInstances(file.id).map(({ id }) => id)).toEqual([widget.id])
  vi.useRealTimers()
})

test('the trash lists no note that was only begun', () => {
  const [begun, written, named, timer] = [sticky(), sticky('Milk'), sticky(), createWidget({ taskId: 'desk', kind: 'timer' })]
  updateWidget(named.id, { title: 'Guests' })
  const [begunFile, ...files] = [begun, written, named, timer].map(({ id }) => fileOf(id)?.id ?? '')
  // Older ones do not say where their name came from.
  workspace.db.prepare("UPDATE documents SET body = json_remove(body, '$.titleSource') WHERE id = ?").run(files[1])
  for (const id of [begunFile ?? '', ...files]) trashWidgetFile(id)
  expect(listTrashedFileEntries().map((entry) => entry.kind === 'doc' && entry.docId)).toEqual(expect.arrayContaining(files))
  expect(listTrashedFileEntries()).toHaveLength(3)
  expect(restoreDocument(begunFile ?? '')).toBe(true)
  expect(listWidgetsByTask('desk').map(({ id }) => id)).toEqual([begun.id])
})

test('a restored widget whose file is gone is filed anew', () => {
  const { id } = sticky('Some words here')
  const old = fileOf(id)?.id ?? ''
  deleteWidget(id)
  trashWidgetFile(old)
  expect([restoreWidget(id), restoreWidget(id)]).toEqual([true, false])
  expect(fileOf(id)?.id).not.toBe(old)
})

test('the backfill files what is not filed, once, with the dates of its widget', async () => {
  asSyncApply(() => createWidget({ taskId: 'desk', kind: 'note', syncGroupId: 'g', id: 'a' }))
  asSyncApply(() => createWidget({ taskId: 'desk', kind: 'note', syncGroupId: 'g', id: 'b' }))
  asSyncApply(() => createWidget({ taskId: 'desk', kind: 'section', id: 's' }))
  workspace.db.exec('UPDATE widgets SET created_at = 1000, updated_at = 2000')
  expect(await runWidgetFileBackfill()).toEqual({ orgs: 1, widgets: 2, files: 1 })
  expect(await runWidgetFileBackfill()).toEqual({ orgs: 0, widgets: 0, files: 0 })
  expect(fileOf('a')).toMatchObject({ createdAt: 1000, updatedAt: 2000 })
})

test('kinds that only work on a desk cannot be files', () => {
  expect(() => createWidgetFile({ kind: 'section' })).toThrow('A section work widget only works on a desk, so it cannot be a file.')
  expect(() => createWidgetFile({} as { kind: string })).toThrow('it was not said which work widget')
  expect(createWidgetFile({ kind: 'task-list' }).content).toBe('{"scope":"own","filter":"open","items":[]}')
})

test('a change with a value that does not belong there is refused as a whole', () => {
  const { id } = sticky('kept')
  expect(() => updateWidget(id, { title: 'New title', x: Number.NaN })).toThrow('"x" has a value that does not belong there.')
  expect(getWidget(id)).toMatchObject({ content: 'kept' })
  expect(updateWidget('gone', { x: 1 })).toBeNull()
  expect(widgetCountsByTask(['desk', 'other'])).toEqual({ desk: 1, other: 0 })
})

test('one wire for each direction; the relation goes with the last', () => {
  const [a = '', b = ''] = [sticky().id, sticky().id]
  const there = createLink(a, b, 'desk')
  expect([createLink(a, b, 'desk')?.id, createLink(a, a, 'desk')]).toEqual([there?.id, null])
  const back = createLink(b, a, 'desk')
  const relations = () => workspace.db.prepare("SELECT count(*) FROM relationships WHERE state = 'active'").pluck().get()
  deleteLink(there?.id ?? '')
  expect(relations()).toBe(1)
  deleteLink(back?.id ?? '')
  expect(relations()).toBe(0)
})

test('the log of a wire keeps its newest 30 runs', () => {
  const run = { wireId: 'w', taskId: null, sourceWidgetId: null, targetWidgetId: null, sourceLabel: null, wireType: null, verb: null }
  for (let at = 1; at <= 31; at++) recordWireRun({ ...run, prevContent: null, nextContent: null, at })
  expect(listWireRunsByWire('w', 100).map(({ at }) => at)).toEqual(Array.from({ length: 30 }, (_, index) => 31 - index))
})

test('what was written in a window that had not heard of others’ words yet leaves them there', () => {
  createWidget({ id: 'note', taskId: 'desk', kind: 'note', content: 'Tea.' })
  asSyncApply(() => updateWidget('note', { content: 'Tea. Ben brings cups.' }))
  expect(updateWidget('note', { content: 'Tea. At four' }, 'Tea.')?.content).toBe('Tea. Ben brings cups. At four')
  // The next letters begin from what the window has sent before.
  expect(updateWidget('note', { content: 'Tea. At four, then' }, 'Tea. At four')?.content).toBe('Tea. Ben brings cups. At four, then')
  // An undo takes back its own words alone.
  expect(updateWidget('note', { content: 'Tea.' }, 'Tea. At four, then')?.content).toBe('Tea. Ben brings cups.')
  expect(updateWidget('note', { content: 'Nothing' })?.content).toBe('Nothing')
})
