import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endOfDueDay, parseDueValue } from '../../shared/workItems/due.ts'
import type { WorkItemDraft } from '../../shared/workItems/items.ts'
import { matchesWorkItemFilter } from '../../shared/workItems/lists.ts'
import { setAutomationDispatcher } from '../db/automation.ts'
import { getChangesSinceVisit } from '../db/decisions.ts'
import { markReviewed } from '../db/events.ts'
import { createNode, updateNode } from '../db/nodes.ts'
import { setActiveOrgId, setSelfAccountId } from '../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { deletePermanent, purgeTrashedNodes, trashNode } from '../db/trash.ts'
import { runSweepOnce } from '../notifications/sweep.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { classifyCapture } from './capture/classify.ts'
import { postNotification } from './notifications.ts'
import { attentionBadgeCounts, getWorkItem, listGivenOnDesk, listWorkItems, workItemAttentionPrecision } from './reads.ts'
import { applyWorkItemSyncEvent } from './remote.ts'
import { listSignals, markSignalPrompted, recordSignal, setSignalOutcome, signalMatchState, sweepSignals } from './signals.ts'
import { createWorkItem, reclassifyWorkItem, setWorkItemState, snoozeWorkItem, updateWorkItemFields } from './store.ts'

const HOUR = 3_600_000
const DAY = 24 * HOUR
// Clocks go forward here in the night to 29 March 2026.
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime()

let workspace: TestDatabase
let desktop: StandIn
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ toFake: ['Date'], now: at(28, 9) })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  desktop = createStandInPlatform()
  // The user is in another program.
  vi.spyOn(desktop.windows, 'focused').mockReturnValue(null)
  setPlatform(desktop)
  workspace = openTestDatabase()
})
afterEach(() => {
  setSelfAccountId(null)
  workspace.end()
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const capture = (title: string, fields: Partial<WorkItemDraft> = {}) => createWorkItem({ title, ...fields })
const titles = () => listWorkItems().map(({ title }) => title)
/** Goes to this time and gives the banners that a sweep shows then. */
function banners(time: number): string[] {
  vi.setSystemTime(time)
  const before = desktop.asked.length
  runSweepOnce()
  return desktop.asked.slice(before).map(([, title, body]) => `${title}: ${body}`)
}
function block(id: string, start: number): void {
  workspace.db
    .prepare(
      "INSERT OR REPLACE INTO time_blocks (id, title, start_ms, duration_min, created_at, updated_at) VALUES (?, 'Write', ?, 60, 1, 1)",
    )
    .run(id, start)
}

test('a day with its items, into summer time', async () => {
  const { title, dueAt, intentClass } = await classifyCapture('remind me to call dana tomorrow')
  expect(Date.parse(dueAt ?? '')).toBe(at(29, 17))
  const call = capture(title, { dueAt, intentClass })
  const thought = capture('A blue door', { intentClass: 'to_remember' })
  block('block', at(28, 11))
  expect(banners(at(28, 9))).toEqual([])

  // 24 hours before five in the afternoon it is still winter time. The item sleeps until the evening, and its word waits.
  snoozeWorkItem(call.id, at(28, 20))
  expect(listWorkItems().filter((item) => matchesWorkItemFilter(item, 'open', Date.now()))).toMatchObject([{ title: 'A blue door' }])
  expect(attentionBadgeCounts().headline).toBe(1)
  expect(banners(at(28, 10, 56))).toEqual(['Write: Starts in 4 minutes.'])
  expect(banners(at(28, 16, 30))).toEqual([])
  expect(banners(at(28, 20, 1))).toEqual(['Call Dana: Due within 24 hours.'])
  expect(banners(at(28, 20, 2))).toEqual([])

  // The next morning, an hour shorter: still due today, and said once.
  vi.setSystemTime(at(29, 8))
  expect(listWorkItems().filter((item) => matchesWorkItemFilter(item, 'due-today', Date.now()))).toMatchObject([{ title: 'Call Dana' }])
  expect(banners(at(29, 8))).toEqual([])
  expect(setWorkItemState(call.id, 'completed')).toBe(true)
  expect(getWorkItem(call.id)).toMatchObject({ status: 'done', workItemState: 'completed', completedAt: at(29, 8) })
  expect(banners(at(29, 8, 1))).toEqual([])
  expect(attentionBadgeCounts()).toEqual({ headline: 1, byIntent: { to_remember: 1 } })

  expect(setWorkItemState(call.id, 'open')).toBe(true)
  expect(getWorkItem(call.id)).toMatchObject({ status: 'open', completedAt: null })
  expect(attentionBadgeCounts().headline).toBe(2)
  expect(updateWorkItemFields(call.id, { dueAt: new Date(at(30, 17)).toISOString() })).not.toBeNull()
  expect(banners(at(30, 9))).toEqual(['Call Dana: Due within 24 hours.'])
  snoozeWorkItem(call.id, at(30, 9, 10))
  expect(banners(at(30, 9, 9))).toEqual([])
  expect(banners(at(30, 9, 10))).toEqual(['Call Dana: Due within 24 hours.'])
  expect(banners(at(30, 9, 11))).toEqual([])

  // A thought fades after two weeks in which nobody touched it or put it aside.
  snoozeWorkItem(thought.id, at(28 + 20, 9))
  banners(at(28 + 33, 9))
  expect(getWorkItem(thought.id)?.workItemState).toBe('open')
  banners(at(28 + 35, 9))
  expect(getWorkItem(thought.id)).toMatchObject({ workItemState: 'dismissed', reasonCode: 'decayed' })
})

test('what belongs to a task sleeps and wakes with it, but for what was put to sleep by itself', () => {
  createNode({ id: 'desk', kind: 'task' })
  createNode({ id: 'trip', kind: 'task', parentId: 'desk' })
  for (const id of ['pack', 'later']) createNode({ id, kind: 'task', parentId: 'trip' })
  const shopping = capture('Shopping')
  const milk = capture('Milk')
  updateWorkItemFields(milk.id, { groupId: shopping.id })
  const asleep = () => new Map(listWorkItems().flatMap(({ id, snoozeUntil }) => (snoozeUntil ? [[id, snoozeUntil]] : [])))
  snoozeWorkItem('later', at(31, 9))
  for (const id of ['trip', shopping.id]) snoozeWorkItem(id, at(29, 9))
  const morning = ['trip', 'pack', shopping.id, milk.id].map((id) => [id, at(29, 9)] as const)
  expect(asleep()).toEqual(new Map([['later', at(31, 9)], ...morning]))
  for (const id of ['trip', shopping.id]) snoozeWorkItem(id, null)
  expect(asleep()).toEqual(new Map([['later', at(31, 9)]]))
})

test('a thought with a day does not fade before it', () => {
  const trip = capture('A boat trip', { intentClass: 'to_remember', dueAt: new Date(at(28 + 60, 17)).toISOString() })
  const stateOn = (day: number) => {
    banners(at(28 + day, 9))
    return getWorkItem(trip.id)?.workItemState
  }
  expect([20, 61, 73, 75].map(stateOn)).toEqual(['open', 'open', 'open', 'dismissed'])
})

test('nothing is announced that moved, began, ended or was done', () => {
  for (const id of ['moved', 'done', 'gone', 'past', 'kept']) block(id, at(28, 11))
  banners(at(28, 9))
  block('moved', at(28, 15))
  workspace.db.exec("UPDATE time_blocks SET status = 'done' WHERE id = 'done'; DELETE FROM time_blocks WHERE id = 'gone'")
  workspace.db.exec(`UPDATE time_blocks SET start_ms = ${at(28, 10)} WHERE id = 'past'`)
  expect(banners(at(28, 10, 55))).toEqual(['Write: Starts in 5 minutes.'])
  expect(banners(at(28, 14, 55))).toEqual(['Write: Starts in 5 minutes.'])
  block('night', at(29, 1))
  banners(at(28, 22))
  expect(banners(at(29, 9))).toEqual([])
})

test('a busy queue speaks once, urgent notices always', () => {
  const post = (count: number, more = {}) => {
    for (let k = 0; k < count; k++) postNotification({ queue: 'to_do', title: `n${k}`, trigger: 'test', ...more })
  }
  post(5)
  expect(banners(at(28, 9))).toHaveLength(5)
  post(1, { category: 'security' })
  post(2)
  expect(banners(at(28, 9, 30))).toEqual(['n0: ', '2 updates: 2 notifications are waiting in To Do — open Ombrix to review them.'])
  post(1, { title: 'The bus leaves' })
  expect(banners(at(28, 9, 31))).toEqual(['The bus leaves: '])
  post(6)
  expect(banners(at(28, 12))).toEqual(['6 updates: 6 notifications are waiting in To Do — open Ombrix to review them.'])
  expect(desktop.sent.at(-1)).toMatchObject({ channel: 'zv:notifications-delivered', values: [{ count: 6 }] })
  post(2, { dedupeKey: 'same' })
  expect(banners(at(28, 15))).toEqual(['n0: '])
  expect(() => postNotification({ queue: 'x', title: 'x', trigger: '' })).toThrow('MUST record')
})

test('who is nudged, and for what', () => {
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString()
  capture('soon', { dueAt: new Date(at(28, 17)).toISOString() })
  capture('later', { dueAt: new Date(at(29, 17)).toISOString() })
  // Half past ten here, as somebody in Tokyo writes it.
  expect(capture('call', { dueAt: '2026-03-28T18:30:00+09:00' }).dueAt).toBe('2026-03-28T09:30:00.000Z')
  capture('thought', { dueAt: inHours(2), intentClass: 'to_remember' })
  capture('news', { dueAt: inHours(-2), intentClass: 'to_know' })
  createNode({ id: 'desk', kind: 'task', title: 'Desk', dueDate: Date.now() + HOUR })
  createNode({ id: 'step', kind: 'task', parentId: 'desk', title: 'Step', dueDate: Date.now() + HOUR })
  const asleep = capture('asleep', { dueAt: inHours(-2), intentClass: 'to_know' })
  snoozeWorkItem(asleep.id, at(28, 15))
  // What names a time of day is told at that time, and only then.
  expect(banners(at(28, 9)).sort()).toEqual(['news: Its date arrived.', 'soon: Due within 24 hours.'])
  block('own', at(28, 10, 30))
  workspace.db.exec("UPDATE time_blocks SET task_id = 'step', start_ms = start_ms - 1800000")
  expect(banners(at(28, 10)).filter((said) => !said.startsWith('Write'))).toEqual([])
  expect(banners(at(28, 10, 30))).toEqual(['call: It is time.'])
  expect(banners(at(28, 10, 31))).toEqual([])
  expect(banners(at(28, 15, 1))).toContain('asleep: Its date arrived.')
})

test('what cannot be written is refused with its reason', () => {
  const leader = capture('leader')
  expect(() => capture('x', { assigneeIds: 5 as unknown as string })).toThrow('not a list of people')
  expect(() => capture('x', { parentId: leader.id })).toThrow('Nothing nests under a task in Focus.')
  expect(capture('x', { assigneeIds: 'acc_1', parentId: 'gone' })).toMatchObject({ assigneeIds: '["acc_1"]', parentId: null })
  expect(capture('again', { id: leader.id })).toEqual(leader)

  createNode({ id: 'room', kind: 'folder' })
  createNode({ id: 'desk', kind: 'task', parentId: 'room' })
  createNode({ id: 'step', kind: 'task', parentId: 'desk', title: 'Step' })
  expect([setWorkItemState('desk', 'completed'), setWorkItemState(leader.id, 'banana'), setWorkItemState('nobody', 'open')]).toEqual([
    false,
    false,
    false,
  ])
  expect(updateWorkItemFields('step', { title: 'Walk', tags: 'x' })).toBeNull()
  expect(updateWorkItemFields('step', { title: ' ' })).toBeNull()
  expect(updateWorkItemFields('step', { title: ' Walk ', dueAt: '2026-03-30' })).toMatchObject({ title: 'Walk', dueDate: at(30, 0) })
  expect(updateWorkItemFields(leader.id, { colour: 'red' } as object)).toMatchObject({ title: 'leader' })
  expect(updateWorkItemFields(leader.id, { workItemState: 'completed', notes: null } as object)).toMatchObject({ workItemState: 'open' })
  expect(reclassifyWorkItem(leader.id, 'banana')).toBeNull()
})

test('an item that gets another place in its list is no younger for that', () => {
  const { id, updatedAt } = capture('Water the plants')
  vi.setSystemTime(at(30, 9))
  expect(updateWorkItemFields(id, { sortOrder: 3 })).toMatchObject({ sortOrder: 3, updatedAt })
  expect(updateWorkItemFields(id, { sortOrder: 3, title: 'Water them' })?.updatedAt).toBe(at(30, 9))

  // But whoever put a thought in its place has not left it alone.
  const [left, placed] = ['A blue door', 'A red one'].map((title) => capture(title, { intentClass: 'to_remember' }).id) as [string, string]
  vi.setSystemTime(at(30 + 10, 9))
  updateWorkItemFields(placed, { sortOrder: 1 })
  banners(at(30 + 15, 9))
  expect([left, placed].map((thought) => getWorkItem(thought)?.workItemState)).toEqual(['dismissed', 'open'])
})

test('groups are three levels deep and never a circle', () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((id) => capture(id, { id }).id) as [string, string, string, string]
  const group = (id: string, groupId: string) => updateWorkItemFields(id, { groupId }) !== null
  expect([group(b, c), group(c, d), group(a, b), group(d, b), group(a, a), group(a, c)]).toEqual([true, true, false, false, false, true])
})

test('what is done in Focus starts what waits for it, and a step can be reopened on its desk', async () => {
  const told: unknown[] = []
  setAutomationDispatcher((event) => told.push(event))
  for (const [id, state] of Object.entries({ call: 'completed', idea: 'dismissed', news: 'acknowledged' })) {
    capture(id, { id })
    expect(setWorkItemState(id, state)).toBe(true)
  }
  createNode({ id: 'desk', kind: 'task' })
  createNode({ id: 'step', kind: 'task', parentId: 'desk', title: 'Step' })
  expect([setWorkItemState('step', 'completed'), setWorkItemState('step', 'reviewed')]).toEqual([true, true])
  await Promise.resolve()
  setAutomationDispatcher(null)
  expect(told).toEqual(['call', 'step'].map((nodeId) => ({ name: 'task-completed', nodeId })))
  updateNode('step', { status: 'open' })
  expect(getWorkItem('step')?.workItemState).toBe('open')
})

test('what the user has closed elsewhere is no news on its desk, what an agent has is', () => {
  createNode({ id: 'desk', kind: 'task' })
  for (const id of ['mine', 'its']) createNode({ id, kind: 'task', parentId: 'desk' })
  markReviewed('desk')
  setWorkItemState('mine', 'completed')
  expect(getChangesSinceVisit('desk').changedEventCount).toBe(0)
  setWorkItemState('its', 'completed', { kind: 'agent' })
  expect(getChangesSinceVisit('desk').changedEventCount).toBe(1)
})

test('in a team, items concern those they are assigned to', () => {
  capture('private')
  setSelfAccountId('acc_me')
  setActiveOrgId('team')
  expect(capture('mine')).toMatchObject({ originatorId: 'acc_me', recipientId: 'acc_me' })
  capture('given', { originatorId: 'acc_you', assigneeIds: ['acc_me', 'acc_you'] })
  const theirs = capture('theirs', { originatorId: 'acc_you' })
  capture('away', { assigneeIds: ['acc_you'] })
  workspace.db.exec('UPDATE nodes SET created_at = rowid')
  expect(titles()).toEqual(['given', 'mine'])
  // Its desk is everybody's.
  createNode({ id: 'ward', kind: 'task' })
  capture('gloves', { parentId: 'ward', assigneeIds: ['acc_you'] })
  capture('unspoken', { parentId: 'ward', originatorId: 'acc_you' })
  expect(listGivenOnDesk('ward').map(({ title }) => title)).toEqual(['gloves'])
  expect(getWorkItem(theirs.id)).toMatchObject({ title: 'theirs' })
})

test('an item outlives its desk and says where it came from', () => {
  createNode({ id: 'desk', kind: 'task' })
  const item = capture('Kept', { parentId: 'desk' })
  trashNode('desk')
  deletePermanent('desk')
  expect(getWorkItem(item.id)).toMatchObject({ parentId: null, detachedFromId: 'desk', trashedAt: null })
})

test.each([
  ['deleted for good', () => deletePermanent('desk').purgedNodes],
  ['long in the trash', () => purgeTrashedNodes(Date.now() + 1)],
])('open tasks of a desk that is %s stay in Focus with their day and notes', (_, end) => {
  createNode({ id: 'desk', kind: 'task' })
  const due = endOfDueDay(Date.now())
  const task = (id: string, parentId = 'desk') =>
    createNode({ id, kind: 'task', title: id, parentId, dueDate: due, description: 'Ask Ann' })
  for (const id of ['done', 'band', 'gone', 'own desk']) task(id)
  task('step', 'band')
  updateNode('done', { status: 'done' })
  workspace.db.exec("INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES ('w', 'own desk', 'note', 1, 1)")
  trashNode('gone')
  workspace.db.exec("UPDATE nodes SET trashed_at = 5 WHERE id = 'gone'")
  trashNode('desk')
  expect(end()).toBe(4)
  expect(titles().sort()).toEqual(['band', 'step'])
  expect(getWorkItem('band')).toMatchObject({
    ...{ parentId: null, description: 'Ask Ann', workItemState: 'open', detachedFromId: 'desk' },
    // As in Focus before: its place was one among the tasks of its desk.
    sortOrder: 0,
  })
  expect(parseDueValue(getWorkItem('band')?.dueAt)).toEqual({ ms: due, allDay: true })
})

test('a task that is deleted by itself takes its steps along', () => {
  createNode({ id: 'desk', kind: 'task' })
  createNode({ id: 'band', kind: 'task', parentId: 'desk' })
  createNode({ id: 'call', kind: 'task', parentId: 'band' })
  createNode({ id: 'find the number', kind: 'task', parentId: 'call' })
  trashNode('band')
  expect([purgeTrashedNodes(Date.now() + 1), titles()]).toEqual([3, []])
})

test('changes from other devices touch work items only', () => {
  createNode({ id: 'desk', kind: 'task', title: 'Desk' })
  const apply = applyWorkItemSyncEvent
  const snapshot = {
    id: 'far',
    title: 'Far',
    workItemState: 'completed',
    intentClass: 'fyi',
    assigneeIds: 'banana',
    parentId: 'desk',
    schemaEpoch: 1,
  }
  expect(apply({ type: 'create', snapshot, orgId: null })).toBe('applied')
  expect(getWorkItem('far')).toMatchObject({
    status: 'done',
    intentClass: 'to_know',
    assigneeIds: null,
    parentId: 'desk',
    orgId: 'personal',
  })
  expect(apply({ type: 'attr', id: 'far', attr: 'workItemState', value: 'open' })).toBe('applied')
  expect(getWorkItem('far')?.status).toBe('open')
  // Assigned from a desk that is not shared: the item comes all the same.
  const fromAfar = { id: 'new', parentId: 'elsewhere', schemaEpoch: 2, workItemState: 'completed' }
  expect(apply({ type: 'create', snapshot: fromAfar, orgId: null })).toBe('parked-epoch')
  expect(getWorkItem('new')).toMatchObject({ workItemState: 'completed', status: 'open' })
  expect(apply({ type: 'create', snapshot: { id: 'desk', title: 'Stolen' }, orgId: null })).toBe('not-work-item')
  expect(apply({ type: 'attr', id: 'desk', attr: 'title', value: 'Stolen' })).toBe('not-work-item')
  apply({ type: 'trash', id: 'desk', trashed: true })
  apply({ type: 'trash', id: 'far', trashed: true })
  const rows = workspace.db.prepare('SELECT id, title, trashed_at IS NOT NULL AS trashed, needs_sync AS dirty FROM nodes ORDER BY id').all()
  expect(rows).toEqual([
    { id: 'desk', title: 'Desk', trashed: 0, dirty: 1 },
    { id: 'far', title: 'Far', trashed: 1, dirty: 0 },
    { id: 'new', title: '', trashed: 0, dirty: 0 },
  ])
  expect(apply('nonsense')).toBe('not-work-item')
})

test('how much of what was closed was worth it', () => {
  expect(workItemAttentionPrecision()).toBeNull()
  for (const state of ['completed', 'decided', 'decided', 'dismissed', 'reclassified', 'archived', 'open'])
    setWorkItemState(capture(state).id, state)
  expect(workItemAttentionPrecision()).toBe(0.75)
})

test('an offer is made once, and old signals go', () => {
  const signal = recordSignal({ kind: 'focus_finished', targetRef: 'x' })
  expect(signalMatchState(signal.id, 'x')).toBeNull()
  setSignalOutcome(signal.id, 'x', 'dismissed')
  markSignalPrompted(signal.id, 'x', 1)
  expect(signalMatchState(signal.id, 'x')).toEqual({ promptedAt: Date.now(), outcome: 'dismissed' })
  expect(listSignals(0)).toEqual([signal])
  sweepSignals(Date.now() + 31 * DAY)
  expect([listSignals(0), signalMatchState(signal.id, 'x')]).toEqual([[], null])
})
