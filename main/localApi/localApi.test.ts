// Outside programs at the door: the official client and plain requests over HTTP, on a real workspace.
import { request } from 'node:http'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFlow, updateFlow } from '../automation/flows/store.ts'
import { getContextEngine } from '../db/events.ts'
import { createNode, listNodes, updateNode } from '../db/nodes.ts'
import { setActiveOrgId } from '../db/session.ts'
import { createRows, createTable, listRows } from '../db/tables.ts'
import { trashNode } from '../db/trash.ts'
import { createWidget, listWidgetsByTask } from '../db/widgets.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { apiStatus, readApiStatus, setApiEnabled, setApiPort, startIfEnabled } from './access.ts'
import { setApiConfig } from './config.ts'
import { TOOL_ORDER } from './mcp/order.ts'
import { workspaceTools } from './mcp/workspaceServer.ts'
import { MAX_BODY_BYTES } from './requestBody.ts'
import { callTool, type OpenApi, occupyPort, openApi } from './testClient.ts'
import { createToken, hashToken, listTokens, revokeToken, verifyToken } from './tokens.ts'

let api: OpenApi<StandIn>
beforeEach(async () => {
  api = await openApi(createStandInPlatform)
})
afterEach(() => api.end())

const writer = () => createToken('Agent', ['read', 'write']).secret
const reader = () => createToken('Reader', ['read']).secret

interface Asked {
  method?: string
  token?: string
  headers?: Record<string, string | string[]>
  body?: string | Buffer
}
/** Sends headers as they are, which `fetch` would not. */
function ask(path: string, { method = 'GET', token, headers = {}, body }: Asked = {}): Promise<{ status: number; body: unknown }> {
  const auth = token ? { Authorization: `Bearer ${token}` } : {}
  return new Promise((done, fail) => {
    const asked = request({ host: '127.0.0.1', port: apiStatus().port, path, method, headers: { ...auth, ...headers } }, (answer) => {
      let text = ''
      answer.on('data', (piece) => {
        text += piece
      })
      answer.on('end', () => done({ status: answer.statusCode ?? 0, body: text ? JSON.parse(text) : undefined }))
    })
    asked.on('error', fail)
    asked.end(body)
  })
}

test('the official client finds the tools its token allows, reads a desk and writes on it', async () => {
  const desk = createNode({ kind: 'task', title: 'Kiln' })
  createWidget({ taskId: desk.id, kind: 'note', title: 'Glaze', content: 'Celadon, two coats' })
  const table = createTable({
    title: 'Firings',
    schema: {
      columns: [
        { id: 'what', type: 'text-short', label: 'What', config: {} },
        { id: 'day', type: 'date', label: 'Day', config: {} },
        { id: 'state', type: 'single-select', label: 'State', config: { options: [{ id: 'o1', label: 'Done' }] } },
      ],
    },
  })
  const client = await api.connect(writer())
  expect(client.getServerVersion()).toEqual({ name: 'ombrix', version: api.core.host.version })
  const shown = workspaceTools.map(({ name, description, inputSchema, annotations }) => ({ name, description, inputSchema, annotations }))
  expect((await client.listTools()).tools).toEqual(JSON.parse(JSON.stringify(shown)))

  expect((await callTool(client, 'ombrix_read_desk', { deskId: desk.id })).text).toContain('Celadon, two coats')
  const note = await callTool(client, 'ombrix_create_widget', { deskId: desk.id, content: 'Open the lid at 80°' })
  expect(listWidgetsByTask(desk.id).find(({ id }) => id === note.id)).toMatchObject({ kind: 'note', content: 'Open the lid at 80°' })
  const row = await callTool(client, 'ombrix_add_table_row', {
    tableId: table.id,
    cells: { what: 'Bisque', Day: '2026-03-04', state: 'done', Who: 1 },
  })
  expect(row.text).toBe(`Added row ${row.id} to Firings (ignored unknown columns: Who)`)
  expect(listRows(table.id)[0]?.cells).toEqual({ what: 'Bisque', day: Date.UTC(2026, 2, 4), state: 'o1' })
  expect((await callTool(client, 'ombrix_table_rows', { tableId: table.id })).text).toContain(`${row.id}\tBisque\t2026-03-04\tDone`)
  const item = await callTool(client, 'ombrix_create_work_item', { title: 'Order clay', deskId: desk.id, dueAt: '2026-03-05' })
  expect((await callTool(client, 'ombrix_list_work_items')).text).toContain(
    `${item.id} · [open] Order clay · intent=to_do · due=2026-03-05 · origin=ai`,
  )

  const noted = getContextEngine()
    .events.since(0)
    .filter(({ eventType }) => eventType === 'ObjectWrittenByAgent')
  expect(noted.map(({ actor, objectId, deskId, currentState }) => ({ actor, objectId, deskId, currentState }))).toEqual([
    { actor: 'agent:mcp', objectId: note.id, deskId: desk.id, currentState: { tool: 'ombrix_create_widget', client: 'Agent' } },
    { actor: 'agent:mcp', objectId: row.id, deskId: null, currentState: { tool: 'ombrix_add_table_row', client: 'Agent' } },
    { actor: 'agent:mcp', objectId: item.id, deskId: desk.id, currentState: { tool: 'ombrix_create_work_item', client: 'Agent' } },
  ])
  await expect
    .poll(() => api.core.sent.map(({ channel }) => channel))
    .toEqual(expect.arrayContaining(['widgets:externalChange', 'api:written']))
})

test('a token that may only read sees no tool that writes and is refused one; taken back, it is refused everything', async () => {
  const { secret, token } = createToken('Reader', ['read'])
  const client = await api.connect(secret)
  const { tools } = await client.listTools()
  expect(tools.every(({ annotations }) => annotations?.readOnlyHint)).toBe(true)
  expect(tools).toHaveLength(27)
  await expect(client.callTool({ name: 'ombrix_create_desk', arguments: { title: 'X' } })).rejects.toThrow(/needs the "write" scope/)
  expect(revokeToken(token.id)).toBe(true)
  await expect(client.listTools()).rejects.toThrow()
  expect(revokeToken(token.id)).toBe(false)
})

test('tokens are stored as hashes, with the rights that are known', () => {
  const { secret, token } = createToken('  ', ['admin'])
  expect(token).toMatchObject({ name: 'Token', scopes: ['read'], lastUsedAt: null })
  expect(secret).toMatch(/^omb_[0-9a-f]{64}$/)
  const stored = api.workspace.db.prepare('SELECT * FROM zv_api_tokens').all()
  expect(JSON.stringify(stored)).not.toContain(secret)
  expect(stored).toMatchObject([{ token_hash: hashToken(secret) }])
  expect(createToken('Two', ['write', 'read', 'write']).token.scopes).toEqual(['write', 'read'])
  expect(verifyToken(secret, 5000)).toMatchObject({ id: token.id })
  expect(listTokens().find(({ id }) => id === token.id)?.lastUsedAt).toBe(5000)
  expect([verifyToken(''), verifyToken('omb_x')]).toEqual([null, null])
})

test('pages, other names for this computer and unknown tokens stay outside', async () => {
  const [token, read] = [writer(), reader()]
  const table = createTable({ title: 'T' }).id
  const json = (value: unknown) => JSON.stringify(value)
  const cases: [path: string, asked: Asked, status: number][] = [
    ['/api/health', {}, 200],
    ['/api/tasks', {}, 401],
    ['/api/tasks', { token: 'omb_wrong' }, 401],
    ['/api/tasks', { headers: { Authorization: [`Bearer ${token}`, `Bearer ${token}`] } }, 401],
    ['/api/tasks', { headers: { Authorization: `bearer   ${token} ` } }, 200],
    ['/api/tasks', { token, headers: { Origin: 'http://127.0.0.1' } }, 403],
    ['/api/tasks', { token, headers: { Host: 'desk.example:80' } }, 403],
    ['/api/tasks', { token, headers: { Host: '[::1]:8787' } }, 200],
    ['/api/tasks', { token: read, method: 'POST', body: '{}' }, 403],
    ['/api/tasks', { token: read, method: 'PUT' }, 404],
    ['/api/tasks', { token, method: 'POST', body: '{' }, 400],
    ['/api/tasks', { token, method: 'POST', body: json({ title: 'x'.repeat(MAX_BODY_BYTES - 12) }) }, 201],
    ['/api/tasks', { token, method: 'POST', body: json({ title: 'x'.repeat(MAX_BODY_BYTES - 11) }) }, 413],
    ['/api/tasks', { token, method: 'POST', body: Buffer.alloc(9 * MAX_BODY_BYTES, 'x') }, 413],
    [`/api/tables/${table}/rows`, { token, method: 'POST', body: json({ cells: { a: 1 } }) }, 201],
    [`/api/tables/%/rows`, { token }, 404],
    ['/mcp', { token: read }, 405],
    ['//x/mcp', { token, method: 'POST' }, 404],
    ['/mcp', { token: read, method: 'POST', body: json([{ jsonrpc: '2.0', method: 'notifications/initialized' }]) }, 202],
    ['/webhooks/none', { token: read, method: 'POST' }, 403],
    ['/webhooks/none', { token, method: 'POST' }, 404],
  ]
  for (const [path, asked, status] of cases)
    expect([path, asked.method, (await ask(path, asked)).status]).toEqual([path, asked.method, status])
  const two = json(['ping', 'tools/list'].map((method, id) => ({ jsonrpc: '2.0', id, method })))
  expect(await ask('/mcp', { token: read, method: 'POST', body: two })).toMatchObject({
    body: [
      { id: 0, result: {} },
      { id: 1, result: { tools: expect.any(Array) } },
    ],
  })
  const many = json(Array.from({ length: 9000 }, (_, id) => ({ jsonrpc: '2.0', id, method: 'tools/list' })))
  expect(await ask('/mcp', { token: read, method: 'POST', body: many })).toMatchObject({ body: { error: { code: -32600 } } })
  expect(await ask('/mcp', { token: read, method: 'POST' })).toMatchObject({ status: 200, body: { id: null, error: { code: -32600 } } })
  expect(await ask(`/api/tables/${table}/rows`, { token: read })).toMatchObject({ body: { rows: [{ cells: { a: 1 } }] } })
})

test('the rows of a long table come in pages that leave none out', async () => {
  const token = reader()
  const { id } = createTable({ title: 'Long' })
  createRows(
    id,
    [0, 1, 2, 3, 4].map((a) => ({ cells: { a } })),
  )
  const read = async (query: string) => {
    const { body } = await ask(`/api/tables/${id}/rows${query}`, { token })
    const { rows, ...rest } = body as { rows?: { cells: { a: number } }[] }
    return [rows?.map(({ cells }) => cells.a), rest]
  }
  expect(await read('')).toEqual([[0, 1, 2, 3, 4], {}])
  expect(await read('?limit=2')).toEqual([[0, 1], { next: 2 }])
  expect(await read('?limit=3&offset=2')).toEqual([[2, 3, 4], { next: null }])
  expect(await read('?offset=4')).toEqual([[4], {}])
  for (const query of ['?limit=0', '?limit=-1', '?limit=2&offset=x'])
    expect((await ask(`/api/tables/${id}/rows${query}`, { token })).status).toBe(400)
})

test('a row is written by the names of its columns, and what would be lost is refused', async () => {
  const token = writer()
  const options = [{ id: 'o1', label: 'Today' }]
  const columns = [
    { id: 'c1', type: 'text-short' as const, label: 'Customer', config: {} },
    { id: 'c2', type: 'single-select' as const, label: 'Urgency', config: { options } },
  ]
  const { id } = createTable({ title: 'Orders', schema: { columns } })
  const { body } = await ask('/api/tables', { token })
  expect(body).toMatchObject({ tables: [{ id, columns: [{ id: 'c1', label: 'Customer' }, { label: 'Urgency' }] }] })
  const post = (cells: object) => ask(`/api/tables/${id}/rows`, { token, method: 'POST', body: JSON.stringify({ cells }) })
  expect(await post({ customer: 'Lena', Urgency: 'Today' })).toMatchObject({
    status: 201,
    body: { row: { cells: { c1: 'Lena', c2: 'o1' } } },
  })
  expect(await post({ c1: 'Max', c2: 'o1' })).toMatchObject({ status: 201, body: { row: { cells: { c1: 'Max', c2: 'o1' } } } })
  expect(await post({ Costumer: 'Lena' })).toEqual({ status: 400, body: { error: 'No column "Costumer". Columns: Customer, Urgency.' } })
  expect((await post({ Urgency: 'Never' })).status).toBe(400)
  expect((await ask(`/api/tables/${id}/rows`, { token, method: 'POST', body: '{"Customer":"Lena"}' })).status).toBe(400)
  expect(listRows(id)).toHaveLength(2)
})

test('a port that is taken at the start is told, and taken once it is free', async () => {
  const other = await occupyPort()
  await setApiEnabled(false)
  await setApiPort(other.port)
  setApiConfig({ enabled: true })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  try {
    await startIfEnabled()
    expect(apiStatus()).toMatchObject({ enabled: true, running: false, error: expect.stringContaining(`Port ${other.port} is in use.`) })
    await new Promise((done) => other.server.close(done))
    await vi.advanceTimersByTimeAsync(60_000)
    await vi.waitFor(() => expect(apiStatus()).toMatchObject({ running: true }))
    expect(apiStatus().error).toBeUndefined()
  } finally {
    vi.useRealTimers()
    warned.mockRestore()
  }
})

test('whoever looks at a server that is switched on sees it run, also when nobody has begun it yet', async () => {
  await setApiEnabled(false)
  setApiConfig({ enabled: true })
  expect(await readApiStatus()).toMatchObject({ enabled: true, running: true })
  await setApiEnabled(false)
  expect(await readApiStatus()).toMatchObject({ enabled: false, running: false })
  await setApiEnabled(true)
})

test('a port that is taken leaves the switch off, and a running server where it was', async () => {
  const { port } = apiStatus()
  const other = await occupyPort()
  expect(await setApiPort(other.port)).toMatchObject({ port, running: true, error: `Port ${other.port} is in use.` })
  expect((await ask('/api/health')).status).toBe(200)
  expect(await setApiPort(80)).toMatchObject({ port, error: 'Port must be a whole number between 1024 and 65535.' })
  await setApiEnabled(false)
  expect(await setApiPort(other.port)).toMatchObject({ port: other.port, running: false })
  expect(await setApiEnabled(true)).toMatchObject({ enabled: false, running: false, error: `Port ${other.port} is in use.` })
  await new Promise((done) => other.server.close(done))
  const both = await Promise.all([setApiEnabled(true), setApiPort(port)])
  expect(both.map((status) => [status.running, status.port, status.error])).toEqual([
    [true, other.port, undefined],
    [true, port, undefined],
  ])
})

test('a webhook runs its flow, when it is switched on and of the open organisation', async () => {
  const token = writer()
  const { id } = createFlow({ title: 'Ring' })
  updateFlow(id, { trigger: { kind: 'webhook' }, actions: [{ id: 'a', type: 'create-task', title: 'Rung' }] })
  const post = () => ask(`/webhooks/${id}`, { token, method: 'POST', body: 'anything' })
  expect(await post()).toEqual({ status: 200, body: { ok: true, ran: true } })
  expect(listNodes().map(({ title }) => title)).toEqual(['Rung'])
  // Each is a ring of its own.
  await Promise.all([post(), post(), post()])
  expect(listNodes()).toHaveLength(4)
  setActiveOrgId('other')
  expect((await post()).status).toBe(404)
  setActiveOrgId(null)
  updateFlow(id, { enabled: false })
  expect((await post()).status).toBe(404)
})

test('what is in the trash or in another organisation is not there', async () => {
  const desk = createNode({ kind: 'task', title: 'Old' })
  const widget = createWidget({ taskId: desk.id, kind: 'note', content: 'x' })
  const client = await api.connect(writer())
  const refusals = async () => [
    (await callTool(client, 'ombrix_create_widget', { deskId: desk.id, content: 'y' })).text,
    (await callTool(client, 'ombrix_update_widget', { id: widget.id, content: 'y' })).text,
  ]
  const expected = ['No desk with that deskId.', 'No work widget with that id.']
  setActiveOrgId('other')
  expect(await refusals()).toEqual(expected)
  setActiveOrgId(null)
  updateNode(desk.id, { title: 'Older' })
  trashNode(desk.id)
  expect(await refusals()).toEqual(expected)
})

test('each tool stands once in the order, and says what its lists hold', () => {
  expect(workspaceTools.map(({ name }) => name)).toEqual(TOOL_ORDER)
  expect(TOOL_ORDER).toHaveLength(62)
  const lists = JSON.stringify(workspaceTools.map(({ inputSchema }) => inputSchema)).match(
    /"type":"array"(?!,("description":"(\\"|[^"])*",)?"items")/g,
  )
  expect(lists).toBeNull()
})
