import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerWith } from '../ai/runtime/testing/index.ts'
import { emitObjectEvent } from '../db/events.ts'
import { createNode, updateNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { buildSummaryLine, generateWorkCompleted, runStandup } from './standup.ts'
import { createWorkItem, setWorkItemState } from './store.ts'

const now = new Date(2026, 5, 12, 9).getTime()
let workspace: TestDatabase
let client: ReturnType<typeof answerWith> | undefined
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now })
  workspace = openTestDatabase()
})
afterEach(() => {
  client?.end()
  client = undefined
  workspace.end()
  vi.useRealTimers()
})

const report = (eventType: string, objectId: string | null = null, more: object = {}) =>
  emitObjectEvent({ eventType, category: 'user', objectId, deskId: null, ...more })
const personal = { sinceCursor: -1, scope: 'personal', organisationId: null } as const

test.each<[Parameters<typeof buildSummaryLine>, string]>([
  [[0, 0, 0, 0], 'Nothing new since the last digest.'],
  [[0, 2, 0, 1], '0 tasks completed, 2 created, 1 removed'],
  [[1, 0, 3, 0], '1 task completed, 3 updated'],
])('%j in words', (counts, line) => expect(buildSummaryLine(...counts)).toBe(line))

test('a digest counts what is the reader’s own and moves past everything it has read', () => {
  for (const type of ['DeskCompleted', 'CompletedListCreated', 'DeskUpdated', 'WidgetDeleted']) report(type)
  report('DeskCompleted', 'theirs', { actor: 'user:dana@example.com', organisationId: 'studio' })
  const scope = { kind: 'personal', actor: 'user:local' } as const
  const digest = generateWorkCompleted(-1, scope, 20)
  expect(digest).toMatchObject({
    completed: [{ eventType: 'DeskCompleted' }],
    summaryLine: '1 task completed, 1 created, 1 updated, 1 removed',
  })
  expect(generateWorkCompleted(-1, { kind: 'team', organisationId: 'studio' }, 20).completed).toMatchObject([{ objectId: 'theirs' }])

  report('PresenceChanged')
  const quiet = generateWorkCompleted(digest.toCursor, scope, 20)
  expect(quiet).toMatchObject({ completed: [], summaryLine: 'Nothing new since the last digest.' })
  expect(quiet.toCursor).toBeGreaterThan(digest.toCursor)
  expect(generateWorkCompleted(quiet.toCursor, scope, 20).toCursor).toBe(quiet.toCursor)
})

test('without a model the digest speaks for itself', async () => {
  expect(await runStandup({ ...personal, scope: 'team' })).toMatchObject({
    ...{ hasContent: false, aiUsed: false, needsApiKey: true },
    narrative: expect.stringMatching(/^You're all caught up/),
  })
  const kiln = createNode({ kind: 'task', title: '{"root":{"label":" Fire the  kiln "}}' })
  updateNode(kiln.id, { status: 'done' })
  createNode({ kind: 'task', title: 'Pack', importance: 2 })
  createNode({ kind: 'task', title: 'Glaze', importance: 5, dueDate: new Date(2026, 5, 15).getTime() })
  updateNode(createNode({ kind: 'task', title: 'Put away', importance: 5 }).id, { archived: true })
  report('DeskCompleted', kiln.id)
  report('DeskCreated')
  const digest = await runStandup(personal)
  const due = new Date(2026, 5, 15).toLocaleDateString(undefined, { weekday: 'short', month: 'short', day: 'numeric' })
  expect(digest.narrative).toBe(
    `Since last time, you completed 1 task (also 1 created): Fire the kiln. Worth picking up next, in order: Glaze (due ${due}), Pack.`,
  )
  expect(digest).toMatchObject({
    completed: [{ objectId: kiln.id, title: 'Fire the kiln', kind: 'node' }],
    nextUp: [{ title: 'Glaze' }, { title: 'Pack' }],
    counts: { completed: 1, created: 1, updated: 0, deleted: 0 },
  })
})

test('the model tells all of it, and its silence changes nothing', async () => {
  for (let count = 0; count < 25; count++) report('DeskCompleted')
  client = answerWith(['You fired the kiln.', ''])
  expect(await runStandup(personal)).toMatchObject({ narrative: 'You fired the kiln.', aiUsed: true, counts: { completed: 20 } })
  expect(String(client.bodies[0]?.messages[0]?.content)).toContain(
    'LOOK BACK — what actually got done (do not add anything not listed here):\n25 tasks completed',
  )
  expect(await runStandup(personal)).toMatchObject({
    narrative: 'Since last time, you completed 20 tasks. Nothing is due or in progress right now.',
    ...{ aiUsed: false, needsApiKey: false },
  })
})

test('what is closed in Focus counts, with its title', async () => {
  const { id } = createWorkItem({ title: 'Pay the rent' })
  setWorkItemState(id, 'completed')
  setWorkItemState(id, 'completed')
  expect(await runStandup(personal)).toMatchObject({ completed: [{ objectId: id, title: 'Pay the rent' }], counts: { completed: 1 } })
  setWorkItemState(id, 'open')
  expect(await runStandup(personal)).toMatchObject({ completed: [], counts: { completed: 0 } })
  setWorkItemState(id, 'completed')
  expect(await runStandup(personal)).toMatchObject({ counts: { completed: 1 } })
})

test('what is due in Focus comes next, the earliest first', async () => {
  const today = (hour: number) => new Date(new Date().setHours(hour, 0, 0, 0)).toISOString()
  createNode({ kind: 'task', title: 'Glaze' })
  for (const [title, dueAt] of [
    ['Ring Sam', today(22)],
    ['Order cones', today(21)],
    ['Pay the rent', '2090-01-01'],
  ] as const)
    createWorkItem({ title, dueAt })
  const { narrative, nextUp } = await runStandup(personal)
  expect(narrative).toMatch(/Worth picking up next, in order: Order cones \(due .+\), Ring Sam \(due .+\), Glaze\.$/)
  expect(nextUp.map(({ title }) => title)).toEqual(['Order cones', 'Ring Sam', 'Glaze'])
})
