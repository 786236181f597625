import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { NodeDraft } from '../../shared/records/node.ts'
import { setAutomationDispatcher, withAutomationSuppressed } from './automation.ts'
import { createNode, ensureSharedContainer, getNode, listNodes, moveNode, moveNodeToOrg, staleDesks, updateNode } from './nodes.ts'
import { byOrigin } from './origin.ts'
import { setActiveOrgId } from './session.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { deletePermanent, listTrash, purgeTrashedNodes, restoreNodes, restoreTree, trashNode } from './trash.ts'

const DAY = 86_400_000
let test1: TestDatabase
beforeEach(() => {
  test1 = openTestDatabase()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  setAutomationDispatcher(null)
  vi.restoreAllMocks()
  test1.end()
})

const make = (id: string, kind: NodeDraft['kind'], parentId: string | null = null) => createNode({ id, kind, parentId, title: id })
const run = (statement: string) => test1.db.exec(statement)
const all = (statement: string) => test1.db.prepare(statement).pluck().all()
const childrenOf = (parentId: string | null) =>
  listNodes()
    .filter((node) => node.parentId === parentId)
    .map(({ id }) => id)

test('a node keeps what it was made with and what a patch names', () => {
  make('room', 'folder')
  const desk = createNode({ id: 'desk', kind: 'task', parentId: 'room', title: 'Taxes', dueDate: 5, importance: 9, isPlan: true })
  expect(createNode({ id: 'desk', kind: 'folder', title: 'Other' })).toEqual(desk)
  const changed = updateNode('desk', { title: 'Taxes 2026', dueDate: null, lagDays: -2, archived: true })
  expect(changed).toEqual({ ...desk, title: 'Taxes 2026', dueDate: null, lagDays: -2, archived: true, updatedAt: changed?.updatedAt })
  expect(listNodes()).toEqual([getNode('room'), changed].map((node) => ({ ...node, snoozeUntil: null, detachedFromId: null })))
  expect(updateNode('nobody', { title: 'x' })).toBeNull()
  expect(() => updateNode('desk', { title: null as unknown as string })).toThrow('could not be saved')
})

test('notes keep what came from elsewhere since the window read them, also when what was typed is taken back', () => {
  createNode({ id: 'parking', kind: 'task', title: 'Parking', description: 'Call first. At most 2 m high.' })
  const notes = (description: string, began: string) => updateNode('parking', { description }, began)?.description
  expect(notes('Call first. Two vans.', 'Call first.')).toBe('Call first. At most 2 m high. Two vans.')
  expect(notes('Call first.', 'Call first. Two vans.')).toBe('Call first. At most 2 m high.')
})

test('done is stamped once, told once, and taken back with the status', async () => {
  const told: unknown[] = []
  setAutomationDispatcher((event) => told.push(event))
  make('room', 'folder')
  make('desk', 'task')
  expect(updateNode('desk', { status: 'in_progress' })?.startedAt).toBeGreaterThan(0)
  const done = updateNode('desk', { status: 'done' })
  expect(updateNode('desk', { status: 'done' })?.completedAt).toBe(done?.completedAt)
  updateNode('room', { status: 'done' })
  expect(updateNode('desk', { status: 'open' })?.completedAt).toBeNull()
  await withAutomationSuppressed(async () => updateNode('desk', { status: 'done' }))
  await expect(withAutomationSuppressed(() => Promise.reject(new Error('no')))).rejects.toThrow('no')
  updateNode('desk', { status: 'open' })
  byOrigin('sync', () => updateNode('desk', { status: 'done' }))
  await Promise.resolve()
  expect(told).toEqual([{ name: 'task-completed', nodeId: 'desk' }])
})

test('moving keeps the order and refuses circles and work items', () => {
  for (const id of ['a', 'b', 'c']) make(id, 'folder')
  make('inner', 'folder', 'a')
  run(
    "INSERT INTO nodes (id, parent_id, kind, created_at, updated_at) VALUES ('item', 'inner', 'work_item', 1, 1), ('due', NULL, 'work_item', 1, 1)",
  )
  moveNode('c', null, 'a')
  expect(childrenOf(null)).toEqual(['c', 'a', 'b'])
  moveNode('b', 'a', 'inner')
  expect(childrenOf('a')).toEqual(['b', 'inner'])
  const before = listNodes()
  expect([moveNode('a', 'inner', null), moveNode('a', 'a', null), updateNode('a', { parentId: 'inner' })]).toEqual([null, null, null])
  for (const attempt of [() => moveNode('c', 'item', null), () => updateNode('c', { parentId: 'item' }), () => make('new', 'task', 'item')])
    expect(attempt).toThrow('Nothing can be placed under a task in Focus.')
  expect(() => trashNode('item')).toThrow('dismissed or reclassified')
  expect(() => updateNode('item', { status: 'done' })).toThrow('work_item_state')
  expect(listNodes()).toEqual(before)
  // Focus has its own order: a task that gets another desk neither comes first there nor puts the others in a row.
  expect(moveNode('item', null, null)).toMatchObject({ parentId: null, sortOrder: 0 })
  expect(updateNode('due', { parentId: 'a' })).toMatchObject({ parentId: 'a', sortOrder: 0 })
})

test('a desk moved to an organisation takes its widgets, tables, rows and documents along', () => {
  make('room', 'folder')
  make('desk', 'task', 'room')
  make('other', 'task')
  run(`
    INSERT INTO zv_tables (id, task_id, created_at, updated_at) VALUES ('made here', 'desk', 1, 1), ('loose', NULL, 1, 1), ('of another', 'other', 1, 1),
      ('taken off', 'desk', 1, 1), ('measured here', 'desk', 1, 1);
    INSERT INTO zv_rows (id, table_id, created_at, updated_at) SELECT 'row of ' || id, id, 1, 1 FROM zv_tables;
    INSERT INTO widgets (id, task_id, kind, content, created_at, updated_at) VALUES ('w1', 'desk', 'table', 'loose', 1, 1), ('w2', 'desk', 'table', 'of another', 1, 1);
    INSERT INTO documents (id, doc_type, title, body, created_at, updated_at)
      VALUES ('letter', 'doc', '', '{}', 1, 1), ('on both', 'doc', '', '{}', 1, 1);
    INSERT INTO widgets (id, task_id, kind, content, created_at, updated_at)
      VALUES ('w3', 'desk', 'doc', 'letter', 1, 1), ('w4', 'desk', 'doc', 'on both', 1, 1), ('w5', 'other', 'doc', 'on both', 1, 1);
    INSERT INTO widgets (id, task_id, kind, content, trashed_at, created_at, updated_at)
      VALUES ('w6', 'desk', 'table', 'taken off', 1, 1, 1), ('w7', 'other', 'table', 'taken off', NULL, 1, 1),
        ('w8', 'desk', 'table', 'measured here', 1, 1, 1), ('w9', 'desk', 'chart', '{"tableId":"measured here"}', NULL, 1, 1);
    UPDATE nodes SET sync_rev = 3, needs_sync = 0; UPDATE widgets SET sync_rev = 3, needs_sync = 0;
    UPDATE zv_tables SET sync_rev = 3, needs_sync = 0; UPDATE zv_rows SET sync_rev = 3, needs_sync = 0;
  `)
  expect(moveNodeToOrg('desk', '', null)).toEqual([])
  expect(moveNodeToOrg('desk', 'team', 'crew')).toEqual(['desk'])
  expect(all("SELECT id FROM zv_tables WHERE org_id = 'team' AND team_id = 'crew' ORDER BY id")).toEqual([
    'loose',
    'made here',
    'measured here',
  ])
  expect(all('SELECT id FROM zv_rows WHERE sync_rev = 0 AND needs_sync = 1 ORDER BY id')).toEqual([
    'row of loose',
    'row of made here',
    'row of measured here',
  ])
  expect(all('SELECT count(*) FROM widgets WHERE sync_rev = 0 AND needs_sync = 1')).toEqual([7])
  expect(all("SELECT id FROM documents WHERE org_id = 'team' AND team_id = 'crew'")).toEqual(['letter'])
  expect(listNodes().map(({ id }) => id)).toEqual(['room', 'other'])
  setActiveOrgId('team')
  expect(childrenOf(null)).toEqual(['desk'])
  expect(ensureSharedContainer()).toBe(ensureSharedContainer())
  expect(getNode(ensureSharedContainer())?.orgId).toBe('personal')
})

test('quiet desks are those without any activity, the quietest first', () => {
  const now = Date.now()
  for (const id of ['old', 'older', 'parked', 'gone', 'looked at', 'worked on', 'new']) make(id, 'task')
  make('step', 'task', 'old')
  run(`
    UPDATE nodes SET updated_at = ${now - 9 * DAY} WHERE id != 'new'; UPDATE nodes SET updated_at = ${now - 30 * DAY}, title = '' WHERE id = 'older';
    UPDATE nodes SET status = 'parked' WHERE id = 'parked'; UPDATE nodes SET trashed_at = 1 WHERE id = 'gone';
    INSERT INTO activity_log (id, task_id, ts, kind) VALUES ('a', 'looked at', ${now - DAY}, 'open');
    INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES ('w', 'worked on', 'note', 1, ${now - DAY});
  `)
  expect(staleDesks(7, now).map(({ id, title, daysQuiet }) => [id, title, daysQuiet])).toEqual([
    ['older', 'Untitled desk', 30],
    ['old', 'old', 9],
  ])
})

test('the trash gives back exactly what a delete took', () => {
  make('room', 'folder')
  for (const id of ['a', 'b', 'c']) make(id, 'task', 'room')
  expect(trashNode('c')).toEqual(['c'])
  run("UPDATE nodes SET trashed_at = 5 WHERE id = 'c'")
  const taken = trashNode('room')
  expect(taken.sort()).toEqual(['a', 'b', 'room'])
  expect([listNodes(), trashNode('room'), listTrash().map(({ id }) => id)]).toEqual([[], [], ['room']])
  restoreNodes(taken)
  expect(listNodes().map(({ id }) => id)).toEqual(['room', 'a', 'b'])
  expect(listTrash()).toEqual([{ id: 'c', kind: 'task', title: 'c', trashedAt: 5, purgeAt: 5 + 7 * DAY }])
  trashNode('room')
  expect(restoreTree('room')).toEqual(['room', 'a', 'b', 'c'])
  expect(restoreTree('room')).toEqual([])
  run("UPDATE nodes SET shared_root_id = 'a' WHERE id = 'a'")
  for (const attempt of [trashNode, deletePermanent]) expect(() => attempt('a')).toThrow('This desk is shared')
})

test('after a week the trash is emptied, and work items survive their desk', () => {
  for (const id of ['room', 'fresh']) make(id, 'folder')
  for (const id of ['desk', 'restored']) make(id, 'task', 'room')
  run(`
    INSERT INTO nodes (id, parent_id, kind, created_at, updated_at) VALUES ('item', 'desk', 'work_item', 1, 1), ('stays', 'restored', 'work_item', 1, 1);
    INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES ('w', 'desk', 'note', 1, 1);
    INSERT INTO zv_memory (id, text, subject, created_at, updated_at) VALUES ('m', 'learned', 'desk', 1, 1);
  `)
  trashNode('room')
  trashNode('fresh')
  restoreNodes(['restored', 'stays'])
  run(`UPDATE nodes SET trashed_at = ${Date.now() - 8 * DAY} WHERE id IN ('room', 'desk', 'item')`)
  expect(purgeTrashedNodes()).toBe(2)
  expect(all('SELECT id FROM nodes ORDER BY id')).toEqual(['fresh', 'item', 'restored', 'stays'])
  expect(getNode('item')).toMatchObject({ parentId: null, trashedAt: null })
  expect([getNode('restored')?.parentId, getNode('stays')?.parentId]).toEqual([null, 'restored'])
  expect(all('SELECT detached_from_id FROM wi_local')).toEqual(['desk'])
  expect([all('SELECT id FROM widgets'), all('SELECT id FROM zv_memory')]).toEqual([[], ['m']])
})

test('deleting for good takes what was learned from the desk along', () => {
  make('desk', 'task')
  make('step', 'task', 'desk')
  run(`
    INSERT INTO nodes (id, parent_id, kind, created_at, updated_at) VALUES ('item', 'step', 'work_item', 1, 1);
    INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES ('w', 'desk', 'note', 1, 1);
    INSERT INTO zv_memory (id, text, subject, source_ref, dedup_key, created_at, updated_at) VALUES
      ('1', 't', 'desk', '', 'a', 1, 1), ('2', 't', '', 'chat:step', 'b', 1, 1), ('3', 't', '', 'chat:other', 'c', 1, 1);
    INSERT INTO zv_chunks (id, source_type, source_id, chunk_index, text, content_hash, room_id, created_at, updated_at) VALUES
      ('widget:w:0', 'widget', 'w', 0, 't', 'h', NULL, 1, 1), ('chat:x:0', 'chat', 'x', 0, 't', 'h', 'desk', 1, 1), ('chat:y:0', 'chat', 'y', 0, 't', 'h', NULL, 1, 1);
    INSERT INTO review_points VALUES ('w', 'user:local', '', 1);
  `)
  expect(deletePermanent('desk')).toEqual({
    purgedNodes: 2,
    revived: 1,
    memory: { memoryRows: 2, chunkRows: 2, ledgerRows: 0, reviewPoints: 1 },
    nodeIds: ['desk', 'step'],
    widgetIds: ['w'],
  })
  expect(all('SELECT id FROM zv_memory')).toEqual(['3'])
  expect(deletePermanent('desk').purgedNodes).toBe(0)
})

test('a desk that is in use survives the room that is deleted for good', () => {
  make('room', 'folder')
  for (const id of ['gone', 'used']) make(id, 'task', 'room')
  make('step', 'task', 'used')
  const trashed = trashNode('room')
  restoreNodes(trashed.filter((id) => id === 'used' || id === 'step'))
  expect(deletePermanent('room').nodeIds.sort()).toEqual(['gone', 'room'])
  expect([childrenOf(null), childrenOf('used')]).toEqual([['used'], ['step']])
})
