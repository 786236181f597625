// Flows against a real workspace and a real server.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { FlowAction, FlowTrigger } from '../../../shared/automation/flows.ts'
import { answerWith } from '../../ai/runtime/testing/index.ts'
import { setAutomationDispatcher } from '../../db/automation.ts'
import { listNodes } from '../../db/nodes.ts'
import { getActiveOrgId, setActiveOrgId } from '../../db/session.ts'
import { createRow, createTable, listRows } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidgetFile, trashWidgetFile } from '../../db/widgetFiles.ts'
import { setApiConfig } from '../../localApi/config.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform } from '../../platform/standIn.ts'
import { followWorkspaceEvents } from '../schedule.start.ts'
import { asWorkOfFlows } from './atWork.ts'
import { runDueFlows, runFlow, runFlowsForEvent } from './run.ts'
import { createFlow, deleteFlow, getFlow, updateFlow } from './store.ts'

let workspace: TestDatabase
let server: Server
let address: string
let reply: (request: IncomingMessage, response: ServerResponse, body: string) => unknown

beforeAll(async () => {
  server = createServer(async (request, response) => {
    let body = ''
    for await (const piece of request) body += piece
    await reply(request, response, body)
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())
beforeEach(() => {
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  setAutomationDispatcher(null)
  workspace.end()
  setPlatform(null)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function makeFlow(actions: Omit<FlowAction, 'id'>[], trigger: FlowTrigger = { kind: 'manual' }) {
  const { id } = createFlow({})
  updateFlow(id, { trigger, actions: actions.map((action, at) => ({ id: `a-${at}`, ...action }) as FlowAction) })
  return id
}
const settled = () => new Promise((done) => setTimeout(done, 50))

test('a failed step says why, and the others go on with what there was', async () => {
  const asked: string[] = []
  reply = (request, response, body) => {
    asked.push(`${request.method} ${request.headers['content-type'] ?? ''} ${request.headers['x-note'] ?? ''} ${body}`.trim())
    if (request.url === '/gone') response.statusCode = 410
    response.end('kiln '.repeat(10_000))
  }
  const id = makeFlow([
    { type: 'http-request', url: `${address}/notes`, method: 'GET', body: 'unsent', headers: 'X-Note: {{ai}}hello\nno header' },
    { type: 'http-request', url: `${address}/gone`, method: 'POST', body: '{{AI}}' },
    { type: 'create-task', title: 'Fire:\n {{ ai }}' },
    { type: 'send-email', to: 'a@b.example', subject: '', body: '' },
    { type: 'add-table-row', tableId: 'none' },
    { type: 'dance' },
  ])
  const { ok, steps } = await runFlow(id)
  const title = `Fire: ${'kiln '.repeat(39).trim()}`.slice(0, 200).trim()
  expect(steps.map(({ message }) => message)).toEqual([
    `Called ${new URL(address).host} (HTTP 200).`,
    'Request failed: HTTP 410.',
    `Created desk "${title}".`,
    'No mail account connected.',
    'That table no longer exists.',
    'Unknown action type "dance".',
  ])
  expect(asked).toEqual(['GET  hello', 'POST application/json  {{AI}}'])
  expect(listNodes().map((node) => node.title)).toContain(title)
  expect(ok).toBe(false)
  expect(getFlow(id)).toMatchObject({ lastStatus: 'error', lastLog: steps })
})

test.for([
  ['{"text":"{{ai}}","n":1}', { text: 'He said "bring it\nback" \\ 5 €', n: 1 }],
  ['[{{ ai }}]', 'He said'],
] as const)('an answer goes into the body %s', async ([body, expected]) => {
  const bodies: string[] = []
  reply = (request, response, got) => {
    if (request.method === 'POST') bodies.push(got)
    response.end('He said "bring it\nback" \\ 5 €')
  }
  await runFlow(
    makeFlow([
      { type: 'http-request', url: address, method: 'GET' },
      { type: 'http-request', url: address, method: 'POST', body },
    ]),
  )
  if (typeof expected === 'string') expect(bodies[0]).toMatch(`[${expected}`)
  else expect(JSON.parse(bodies[0] ?? '')).toEqual(expected)
})

test('a circle through another service comes to a stop and says why', async () => {
  followWorkspaceEvents()
  const { id: tableId } = createTable({})
  let asked = 0
  reply = (_request, response) => {
    asked++
    response.end()
    // As a service does that answers with a new row.
    setImmediate(() => createRow({ tableId, cells: { a: asked } }))
  }
  const id = makeFlow([{ type: 'http-request', url: address }], { kind: 'event', event: 'row-added', tableId })
  createRow({ tableId, cells: { a: 1 } })
  await expect.poll(() => getFlow(id)?.enabled, { timeout: 10_000 }).toBe(false)
  expect(getFlow(id)?.lastLog.at(-1)).toMatchObject({ actionId: '', ok: false, message: expect.stringContaining('switched off') })
  const before = asked
  await settled()
  expect([before, asked - before]).toEqual([30, 0])
})

test('a flow writes nothing into an organisation that was opened while it ran', async () => {
  reply = (_request, response) => {
    setActiveOrgId('work')
    response.end()
  }
  const { steps } = await runFlow(
    makeFlow([
      { type: 'http-request', url: address },
      { type: 'create-task', title: 'Private' },
    ]),
  )
  expect(steps).toMatchObject([{ ok: true }, { ok: false, message: expect.stringContaining('another organisation') }])
  expect(listNodes()).toEqual([])
})

test.for([
  { kind: 'schedule', every: 'daily' },
  { kind: 'event', event: 'row-added' },
] as const)('another organisation is opened while a flow ($kind) waits for its turn: it waits for its own', async (trigger) => {
  const home = getActiveOrgId()
  reply = (_request, response) => {
    setActiveOrgId('work')
    response.end()
  }
  makeFlow([{ type: 'create-task', title: 'Private' }], trigger)
  // The one changed last comes first.
  const due = getFlow(makeFlow([{ type: 'http-request', url: address }], trigger))?.nextRunAt ?? 0
  await (trigger.kind === 'event' ? runFlowsForEvent({ name: 'row-added', tableId: 'any' }) : runDueFlows(due))
  expect([getActiveOrgId(), listNodes()]).toEqual(['work', []])
  setActiveOrgId(home)
  expect(await runDueFlows(due)).toEqual({ ran: 1 })
  expect(listNodes()).toMatchObject([{ title: 'Private', orgId: home }])
})

test.for([
  ['switched off', (id: string) => updateFlow(id, { enabled: false })],
  ['deleted', deleteFlow],
] as const)('a flow that is %s while it runs goes no further', async ([, stop]) => {
  let id = ''
  reply = (_request, response) => {
    stop(id)
    response.end()
  }
  id = makeFlow([
    { type: 'http-request', url: address },
    { type: 'create-task', title: 'Too late' },
    { type: 'create-task', title: 'Later still' },
  ])
  expect((await runFlow(id)).steps).toMatchObject([
    { ok: true },
    { actionId: 'a-1', ok: false, message: expect.stringContaining('switched off') },
  ])
  expect(listNodes()).toEqual([])
  // By hand it runs all the same.
  reply = (_request, response) => response.end()
  if (getFlow(id)) expect(await runFlow(id)).toMatchObject({ ok: true })
})

test('what an AI wrote goes into later steps', async () => {
  const scripted = answerWith([JSON.stringify({ reply: 'Glaze the bowls' })])
  const id = makeFlow([
    { type: 'ai-step', prompt: 'Plan my day' },
    { type: 'create-task', title: 'Today: {{ai}}' },
  ])
  expect(await runFlow(id)).toMatchObject({ ok: true, steps: [{}, { message: 'Created desk "Today: Glaze the bowls".' }] })
  expect(JSON.stringify(scripted)).not.toBe('')
})

test('a due flow runs once, whoever asks and however long it takes', async () => {
  let finish = () => {}
  reply = (_request, response) => {
    finish = () => response.end()
  }
  const id = makeFlow([{ type: 'http-request', url: address }], { kind: 'schedule', every: 'daily' })
  const due = getFlow(id)?.nextRunAt ?? 0
  expect(new Date(due).getDate()).not.toBe(new Date().getDate())
  expect(await runDueFlows(due - 1)).toEqual({ ran: 0 })
  const first = runDueFlows(due)
  expect(await runDueFlows(due)).toEqual({ ran: 0 })
  await expect.poll(() => String(finish)).toContain('end')
  // Changed while it runs: the new trigger holds.
  updateFlow(id, { trigger: { kind: 'manual' } })
  finish()
  expect(await first).toEqual({ ran: 1 })
  expect(getFlow(id)).toMatchObject({ lastStatus: 'ok', nextRunAt: null })
})

test('a daily flow keeps to its time, however late it runs and whoever runs it in between', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 3, 10, 15), toFake: ['Date'] })
  const id = makeFlow([], { kind: 'schedule', every: 'daily' })
  const next = () => new Date(getFlow(id)?.nextRunAt ?? 0).toString()
  for (const now of [new Date(2026, 2, 4, 10, 19), new Date(2026, 2, 7, 8, 0)]) {
    vi.setSystemTime(now)
    expect(await runDueFlows()).toEqual({ ran: 1 })
  }
  expect(next()).toBe(new Date(2026, 2, 7, 10, 15).toString())
  await runFlow(id)
  expect(next()).toBe(new Date(2026, 2, 7, 10, 15).toString())
})

test('a monthly flow set on the 31st has the last day of a shorter month, and the 31st again after it', async () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 31, 9), toFake: ['Date'] })
  const id = makeFlow([], { kind: 'schedule', every: 'monthly' })
  const days: string[] = []
  for (let month = 0; month < 5; month++) {
    const next = new Date(getFlow(id)?.nextRunAt ?? 0)
    days.push(`${next.getMonth() + 1}-${next.getDate()} ${next.getHours()}`)
    vi.setSystemTime(next)
    expect(await runDueFlows()).toEqual({ ran: 1 })
  }
  expect(days).toEqual(['2-28 9', '3-31 9', '4-30 9', '5-31 9', '6-30 9'])
})

test('a daily flow set for a time that one night in spring lacks is back at its time after it', async () => {
  const usualZone = process.env.TZ
  process.env.TZ = 'Europe/Berlin'
  vi.useFakeTimers({ now: new Date(2027, 2, 26, 2, 30), toFake: ['Date'] })
  const id = makeFlow([], { kind: 'schedule', every: 'daily' })
  const times: string[] = []
  for (let day = 0; day < 3; day++) {
    const next = new Date(getFlow(id)?.nextRunAt ?? 0)
    times.push(`${next.getDate()} ${next.toTimeString().slice(0, 5)}`)
    vi.setSystemTime(next)
    expect(await runDueFlows()).toEqual({ ran: 1 })
  }
  if (usualZone) process.env.TZ = usualZone
  else delete process.env.TZ
  expect(times).toEqual(['27 02:30', '28 03:30', '29 02:30'])
})

test('a run that ended with the application says at which step, and is not begun again', async () => {
  let finish = () => {}
  reply = (_request, response) => {
    finish = () => response.end()
  }
  const steps = [{ type: 'create-task', title: 'One' }, { type: 'http-request', url: address }, { type: 'dance' }]
  const id = makeFlow(steps, { kind: 'schedule', every: 'daily' })
  const due = getFlow(id)?.nextRunAt ?? 0
  const run = runDueFlows(due)
  await expect.poll(() => String(finish)).toContain('end')
  expect(getFlow(id)).toMatchObject({ lastStatus: null, lastLog: [{ ok: true }] })
  // What the next start finds, had this one ended here.
  const [stored] = workspace.db.prepare('SELECT last_status, last_log, next_run_at FROM zv_flows').all() as Record<string, unknown>[]
  finish()
  await run
  expect(stored).toMatchObject({ last_status: 'error' })
  expect(stored?.next_run_at).toBeGreaterThan(due)
  expect(JSON.parse(String(stored?.last_log))).toMatchObject([
    { ok: true },
    { actionId: 'a-1', ok: false, message: expect.stringContaining('was closed') },
  ])
})

test('no row is added to a table that lies in the trash', async () => {
  const { id: tableId } = createTable({})
  const file = createWidgetFile({ kind: 'table', content: tableId })
  const flow = makeFlow([{ type: 'add-table-row', tableId }])
  expect((await runFlow(flow)).steps).toMatchObject([{ ok: true }])
  trashWidgetFile(file.id)
  expect((await runFlow(flow)).steps).toMatchObject([{ ok: false, message: 'That table is in the Trash.' }])
  expect(listRows(tableId)).toHaveLength(1)
})

test('new rows start a flow, its own never do, and many at once are one more run', async () => {
  followWorkspaceEvents()
  const { id: tableId } = createTable({})
  const { id: other } = createTable({})
  makeFlow([{ type: 'add-table-row', tableId }], { kind: 'event', event: 'row-added', tableId })
  createRow({ tableId: other, cells: { a: 1 } })
  await settled()
  expect(listRows(tableId)).toHaveLength(0)
  createRow({ tableId, cells: { a: 1 } })
  await expect.poll(() => listRows(tableId)).toHaveLength(2)
  await settled()
  expect(listRows(tableId)).toHaveLength(2)
  for (let row = 0; row < 50; row++) createRow({ tableId, cells: { a: 1 } })
  const own = () => listRows(tableId).length - 52
  await expect.poll(own).toBeGreaterThan(0)
  await settled()
  expect(own()).toBeLessThan(3)
})

test('what happens while a flow runs outlives the application, and starts the flow once', async () => {
  followWorkspaceEvents()
  let runs = 0
  let finish = () => {}
  reply = (_request, response) => {
    runs++
    finish = () => response.end()
  }
  const { id: tableId } = createTable({})
  const id = makeFlow([{ type: 'http-request', url: address }], { kind: 'event', event: 'row-added', tableId })
  const isKept = () => workspace.db.prepare('SELECT event_waits FROM zv_flows').pluck().get()
  createRow({ tableId, cells: { a: 1 } })
  await expect.poll(() => runs).toBe(1)
  expect(isKept()).toBe(0)
  createRow({ tableId, cells: { a: 1 } })
  await expect.poll(isKept).toBe(1)
  // The timer leaves it to the run that is waited for.
  expect(await runDueFlows()).toEqual({ ran: 0 })
  finish()
  await expect.poll(() => runs).toBe(2)
  finish()
  await expect.poll(() => getFlow(id)?.lastStatus).toBe('ok')

  // As the next start finds it, had the application ended in between.
  workspace.db.exec('UPDATE zv_flows SET event_waits = 1')
  const started = runDueFlows()
  await expect.poll(() => runs).toBe(3)
  finish()
  expect(await started).toEqual({ ran: 1 })
  expect(await runDueFlows()).toEqual({ ran: 0 })
})

test('a flow that calls itself over the API of the workspace is stopped', async () => {
  setApiConfig({ port: Number(new URL(address).port) })
  let later: unknown
  reply = async (request, response) => {
    later = request.headers['x-ombrix-flows']
    response.end()
  }
  const id = makeFlow([])
  const circle = { id: 'a', type: 'http-request', url: `${address}/webhooks/${id}` }
  updateFlow(id, { actions: [circle, { ...circle, url: `${address}/webhooks/other` }] })
  const { steps } = await runFlow(id)
  expect(steps).toMatchObject([{ ok: false, message: expect.stringContaining('circle') }, { ok: true }])
  expect(later).toBe(id)
  expect(await asWorkOfFlows(later, () => runFlow(id))).toMatchObject({
    ok: false,
    steps: [{ message: expect.stringContaining('circle') }],
  })
})
