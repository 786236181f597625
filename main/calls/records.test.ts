// The calls as a page makes them: through the guard, on a real database.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Api, makeApi } from '../../bridge/api.ts'
import { getContextEngine } from '../db/events.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { startCalls } from './calls.start.ts'
import { tellWidgetsChanged } from './events.ts'
import { stateChanged } from './objectEvents.ts'

let workspace: TestDatabase
let core: StandIn
let api: Api
beforeEach(() => {
  workspace = openTestDatabase()
  core = createStandInPlatform({ folder: workspace.folder })
  setPlatform(core)
  startCalls()
  api = makeApi({ os: 'linux', call: (channel, args) => core.call(channel, ...args), post: core.post, on: () => () => {} })
})
afterEach(() => {
  workspace.end()
  setPlatform(null)
})
const events = () =>
  getContextEngine()
    .events.since(0)
    .map(({ eventType, changeSummary }) => [eventType, changeSummary])
const desk = () => api.nodes.create({ kind: 'task', title: 'Trip' })

test('what the user does to desks and widgets is noted once; what another device did is not', async () => {
  const { id } = await desk()
  await api.nodes.create({ id, kind: 'task', title: 'Again' })
  await api.nodes.update(id, { title: 'Trip' })
  await api.nodes.update(id, { status: 'done' })
  const sticky = await api.widgets.create({ taskId: id, kind: 'sticky', title: 'Bag' })
  await api.widgets.update(sticky.id, { x: 40 })
  for (const content of ['so', 'socks', 'socks, tickets']) await api.widgets.update(sticky.id, { content })
  const noted = events()
  expect(noted).toEqual([
    ['DeskCreated', 'Created task "Trip"'],
    ['DeskCompleted', 'Completed "Trip"'],
    ['WidgetCreated', 'Added sticky "Bag"'],
    ['WidgetUpdated', 'Updated sticky "Bag"'],
  ])

  const received = await api.widgets.create({ taskId: id, kind: 'note' }, 'sync')
  await api.widgets.update(received.id, { content: 'from afar' }, 'sync')
  await api.nodes.update(id, { title: 'Journey' }, 'sync')
  expect(events()).toEqual(noted)
  expect(workspace.db.prepare('SELECT needs_sync FROM widgets WHERE id = ?').pluck().get(received.id)).toBe(0)

  await api.widgets.delete(sticky.id)
  expect(await api.nodes.delete(id)).toEqual([id])
  await api.nodes.restore([id])
  await api.nodes.deletePermanent(id)
  expect(events().slice(noted.length)).toEqual([
    ['WidgetDeleted', 'Removed sticky "Bag"'],
    ['DeskDeleted', 'Permanently deleted "Journey" (memory purged)'],
  ])
})

test('what a widget shows changes with its table or document: windows hear of it, and a decision on it is at risk', async () => {
  const { id: taskId } = await desk()
  const table = await api.tables.create({ title: 'Costs' })
  const text = await api.documents.create({ docType: 'doc', title: 'Offer' })
  const shown = [
    await api.widgets.create({ taskId, kind: 'table', content: table.id }),
    await api.widgets.create({ taskId, kind: 'doc', content: text.id }),
  ]
  const widgetIds = shown.map(({ id }) => id)
  const decision = await api.decisions.create({ title: 'We build', relatedObjectIds: widgetIds })
  expect((await api.decisions.withRisk())[0]?.atRisk).toBe(false)
  await api.tables.createRow({ tableId: table.id, cells: { a: 1 } })
  await api.documents.update(text.id, { body: { type: 'doc', content: [] } })
  await vi.waitFor(async () => expect(await api.decisions.withRisk()).toEqual([{ decision, atRisk: true, riskyObjectIds: widgetIds }]))
  for (const [at, recordId] of [table.id, text.id].entries()) {
    const change = { recordId, widgetIds: [widgetIds[at]], at: expect.any(Number), isReceived: false }
    expect(core.sent).toContainEqual({ to: 'all', channel: 'widgets:shownChanged', values: [change] })
  }
  const noted = events().length
  await api.tables.createRow({ tableId: table.id, cells: { a: 2 } })
  await new Promise((done) => setTimeout(done, 1200))
  expect(events()).toHaveLength(noted)
  for (const id of widgetIds) await api.context.markReviewed(id)
  expect((await api.decisions.withRisk())[0]?.atRisk).toBe(false)
})

test('moved sync markers are no change', () => {
  expect(stateChanged({ a: 1, tags: ['x'], updatedAt: 1, syncRev: 1 }, { a: 1, tags: ['x'], updatedAt: 2, syncRev: 4 })).toBe(false)
  expect(stateChanged({ a: 1 }, { a: 1, b: null })).toBe(true)
})

test('a work item is no node that the page may create, and the page cannot reach what a store keeps for itself', async () => {
  await expect(api.nodes.create({ kind: 'work_item', title: 'x' })).rejects.toThrow('workItems:create')
  const { id } = await desk()
  await core.call('widgetFiles:createAndPlace', { kind: 'sticky' }, { taskId: id }, { orgId: 'other' })
  expect((await api.widgetFiles.list()).map((file) => file.orgId)).toEqual(['personal'])
})

test('documents: a label or an origin in either place, and the windows hear of new bodies', async () => {
  const sheet = await api.documents.create({ docType: 'doc', title: 'Plan' })
  const body = { type: 'doc', content: [] }
  await api.documents.update(sheet.id, { body }, 'AI edit')
  await api.documents.update(sheet.id, { body: { ...body, more: 1 } }, 'sync' as never, 'Updated by a wire' as never)
  expect((await api.documents.listSnapshots(sheet.id)).map(({ label }) => label).filter(Boolean)).toEqual(['Updated by a wire', 'AI edit'])
  expect(await api.documents.updateBody(sheet.id, body, 0)).toMatchObject({ ok: false, reason: 'stale' })
  await vi.waitFor(() => expect(core.sent).toContainEqual({ to: 'all', channel: 'documents:changed', values: [sheet.id, 2] }))
  expect(await api.documents.upsert({ id: sheet.id, docType: 'doc', title: 'Renamed' })).toMatchObject({ id: sheet.id, title: 'Renamed' })
})

test('a work widget leaves as a file and comes back as another', async () => {
  const file = await api.widgetFiles.create({ kind: 'note', title: 'Recipe', content: 'Salt' })
  expect(await api.widgetFiles.export(file.id)).toEqual({ ok: false, canceled: true })
  const path = join(workspace.folder, 'recipe.ombrix-note')
  core.answers.saveAs.push(path)
  expect(await api.widgetFiles.export(file.id)).toEqual({ ok: true, path })
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({ title: 'Recipe', content: 'Salt' })
  core.answers.pick.push([path])
  const imported = await api.widgetFiles.import({})
  expect(imported).toMatchObject({ ok: true, kind: 'note', file: { title: 'Recipe' } })
  expect(await api.widgetFiles.import({ path: `${path}-gone` })).toEqual({ ok: false, error: 'That file could not be read.' })
  expect(await api.widgetFiles.list()).toHaveLength(2)
})

test('a key is saved where the system keeps secrets, or not at all', async () => {
  expect(await api.settings.saveAnthropicKey('sk-ant-1234')).toEqual({ ok: true, hasKey: true, last4: '1234' })
  core.secretsAvailable = false
  expect(await api.settings.saveOpenAIKey('sk-2')).toMatchObject({ ok: false })
  expect(await api.settings.hintOpenAI()).toEqual({ hasKey: false, last4: null })
})

test('linked desks find each other, also after they moved', async () => {
  const [a, b] = [(await desk()).id, (await desk()).id]
  await api.nodes.relate(a, b)
  expect(await api.nodes.relate(b, a)).toEqual([a])
  expect(await api.context.related(b)).toEqual([a])
  await api.session.setActiveOrg('team')
  expect(await api.nodes.listRelated(a)).toEqual([])
  expect(await api.nodes.relate(a, b)).toEqual([b])
  expect(await api.nodes.unrelate(a, b)).toEqual([])
  expect(await api.context.related(b)).toEqual([])
})

test('bytes pass both ways', async () => {
  const stored = await api.files.ingestBuffer({ buffer: new Uint8Array([1, 2, 3]), originalName: 'a.bin' })
  expect(await api.files.read(stored.id)).toEqual({ mimeType: 'application/octet-stream', buffer: Buffer.from([1, 2, 3]) })
  expect(await api.files.delete(stored.id)).toBe(true)
  expect(await api.files.read(stored.id)).toBeNull()
})

test('the log of edits keeps each edit once, until it has been sent', async () => {
  const edit = { partitionKey: 'w:acct:1', ts: '2026-01-01', objectType: 'widget', objectId: 'w', field: 'title', dataClass: 'register' }
  for (const id of ['a', 'b', 'a']) await api.crdt.record({ ...edit, id, actor: 'x:y', payload: { value: id }, synced: false })
  await api.crdt.record(null as never)
  expect((await api.crdt.unsynced()).map(({ id, payload }) => [id, payload])).toEqual([
    ['a', { value: 'a' }],
    ['b', { value: 'b' }],
  ])
  await api.crdt.markSynced([{ id: 'a', seq: 4 }])
  expect((await api.crdt.unsynced(10)).map(({ id }) => id)).toEqual(['b'])
})

test('energy that was noted hours ago is no longer the current one', async () => {
  await expect(api.energy.log('none' as never)).rejects.toThrow('There is no energy level "none".')
  workspace.db.prepare('INSERT INTO energy_log VALUES (?, ?, ?)').run('old', Date.now() - 7 * 3_600_000, 'high')
  expect(await api.energy.current()).toBeNull()
  const { id } = await api.energy.log('low')
  expect((await api.energy.recent(24)).map((entry) => entry.id)).toEqual([id, 'old'])
})

test('changes from outside reach the windows together', async () => {
  tellWidgetsChanged(['a', '', 'b'])
  tellWidgetsChanged(['b', 'c'])
  await vi.waitFor(() =>
    expect(core.sent).toEqual([{ to: 'all', channel: 'widgets:externalChange', values: [{ taskIds: ['a', 'b', 'c'] }] }]),
  )
})

test('a long document reaches the page as it was saved, a damaged one as a blank one', async () => {
  const body = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'é 漢 🙂 "\\\n\0 \ud83d'.repeat(9000) }] }] }
  const made = await api.documents.create({ docType: 'doc', title: 'Long "one"', body })
  expect(await api.documents.get(made.id)).toEqual({ ...made, body })
  for (const damage of ["? || '}'", "? || char(0) || 'x'", 'substr(?, 1, 70000)']) {
    workspace.db.prepare(`UPDATE documents SET body = ${damage}`).run(JSON.stringify(body))
    expect((await api.documents.get(made.id))?.body).toEqual({ type: 'doc', content: [{ type: 'paragraph' }] })
  }
})
