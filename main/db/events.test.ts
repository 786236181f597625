import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  cancelDecision,
  createDecision,
  getChangesSinceVisit,
  getObjectHealth,
  listDecisionsWithRisk,
  reopenDecision,
} from './decisions.ts'
import { emitObjectEvent, getContextEngine, markReviewed } from './events.ts'
import { createNode } from './nodes.ts'
import { mirrorUserRelation, relatedObjectIds, unmirrorUserRelation } from './relationships.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { trashNode } from './trash.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

const happened = (eventType: string, objectId: string, currentState?: unknown) =>
  emitObjectEvent({ eventType, category: 'user', objectId, deskId: 'desk', currentState, changeSummary: eventType })

test('events are kept for good, in order, and long states whole', () => {
  const long = { text: 'ä'.repeat(9000) }
  happened('WidgetCreated', 'w', long)
  happened('WidgetUpdated', 'w', long)
  happened('WidgetUpdated', 'x', { kind: 'note' })
  const { events, db } = getContextEngine()
  expect(events.byObject('w').map(({ currentState }) => currentState)).toEqual([long, long])
  expect(db.prepare('SELECT count(*) FROM event_blobs').pluck().get()).toBe(1)
  const [first, ...later] = events.since(0)
  expect(later).toEqual(events.since(first?.seq ?? 0))
  expect([first, ...later].map((event) => event?.id)).toEqual([first, ...later].map((event) => event?.id).sort())
  for (const statement of ["UPDATE events SET actor = 'x'", 'DELETE FROM events']) expect(() => db.exec(statement)).toThrow('never')

  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  happened('WidgetUpdated', 'w', 'x'.repeat(70_000))
  expect(error).toHaveBeenCalledOnce()
  expect(events.since(0)).toHaveLength(3)
  error.mockRestore()
})

test('a relation stands once, whoever is named first, and can be taken back', () => {
  mirrorUserRelation('a', 'b', 'c1', 'said so')
  mirrorUserRelation('b', 'a', 'c2', 'again')
  mirrorUserRelation('a', 'a', 'c3', 'itself')
  expect([relatedObjectIds('a'), relatedObjectIds('b')]).toEqual([['b'], ['a']])
  unmirrorUserRelation('b', 'a')
  expect(relatedObjectIds('a')).toEqual([])
  mirrorUserRelation('a', 'b', 'c4', 'once more')
  expect(workspace.db.prepare('SELECT state FROM relationships ORDER BY rowid').pluck().all()).toEqual(['rejected', 'active'])
})

test('a first visit has nothing to catch up on, nor has whoever changed the desk from elsewhere', () => {
  const others = { eventType: 'DeskUpdated', category: 'system', objectId: 'desk', deskId: 'desk' } as const
  emitObjectEvent(others)
  expect(getChangesSinceVisit('desk').changedEventCount).toBe(0)
  markReviewed('desk')
  happened('DeskUpdated', 'desk')
  happened('WidgetUpdated', 'w')
  expect(getChangesSinceVisit('desk').changedEventCount).toBe(0)
  emitObjectEvent(others)
  emitObjectEvent({ ...others, category: 'user', actor: 'agent:mcp' })
  expect(getChangesSinceVisit('desk').changedEventCount).toBe(2)
})

test('a decision is at risk from an edit of what it rests on until the user has looked', () => {
  happened('WidgetCreated', 'w')
  markReviewed('w')
  const decision = createDecision({ title: 'Paint it blue', relatedObjectIds: ['w', 'quiet'] })
  expect(listDecisionsWithRisk()).toEqual([{ decision, atRisk: false, riskyObjectIds: [] }])
  happened('WidgetUpdated', 'w')
  expect(listDecisionsWithRisk()).toEqual([{ decision, atRisk: true, riskyObjectIds: ['w'] }])
  expect(getObjectHealth('w')).toMatchObject({ state: 'decision-risk', changedEventCount: 1, decisionsAtRisk: [decision] })
  markReviewed('w')
  expect([getObjectHealth('w').state, listDecisionsWithRisk()[0]?.atRisk]).toEqual(['current', false])

  happened('WidgetUpdated', 'free')
  expect(getObjectHealth('free').state).toBe('changed')
  happened('WidgetDeleted', 'free')
  expect(getObjectHealth('free').state).toBe('attention-required')

  expect([cancelDecision(decision.id), cancelDecision(decision.id)]).toEqual([true, true])
  expect(listDecisionsWithRisk()).toEqual([])
  reopenDecision(decision.id, decision.state)
  expect(listDecisionsWithRisk()).toMatchObject([{ decision: { title: 'Paint it blue', state: 'proposed' } }])
  cancelDecision(decision.id)
  expect(() => cancelDecision('unknown')).toThrow('no longer exists')

  const desk = createNode({ kind: 'task', title: 'Kitchen' })
  createDecision({ title: 'No gas', affectedDeskIds: [desk.id] })
  expect([listDecisionsWithRisk().length, trashNode(desk.id).length, listDecisionsWithRisk().length]).toEqual([1, 1, 0])
})
