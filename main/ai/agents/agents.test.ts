import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { ReplyBlock } from '../../../shared/ai/messages.ts'
import { createNode } from '../../db/nodes.ts'
import { createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createLink, updateLink } from '../../db/widgetLinks.ts'
import { createWidget, updateWidget } from '../../db/widgets.ts'
import { type Platform, setPlatform } from '../../platform/contract.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { aggregatePortalContent, describeWidgetForAgent, outputFormatHint } from './describe.ts'
import { readLinkedFile } from './linkedFile.ts'
import { type AgentRunRequest, runAgentWidget, stopAgentWidget } from './onDesk.ts'
import { designAgentProfile } from './profile.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  const insert = workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)")
  for (const id of ['desk', 'far']) insert.run(id, id === 'desk' ? 'Studio' : 'Kiln')
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => {
  client?.end()
  setPlatform(null)
})
const script = (...replies: Parameters<typeof answerWith>[0]) => {
  client?.end()
  client = answerWith(replies)
}
const asked = (at = -1) => String(client?.bodies.at(at)?.messages[0]?.content)
const widget = (kind: string, content = '', title = '', taskId = 'desk') => createWidget({ taskId, kind, content, title })
const wire = (source: { id: string }, target: { id: string }) => createLink(source.id, target.id, 'desk')
const run = (agentId: string, more: Partial<AgentRunRequest> = {}) =>
  runAgentWidget({ agentId, deskId: 'desk', instruction: ' Sum up ', ...more })

test('an agent reads what is wired in, writes for what it is wired to, and may change nothing else', async () => {
  const { id: table } = createTable({ title: 'Costs', schema: { columns: [{ id: 'c', label: 'What', type: 'text-short', config: {} }] } })
  const [note, list, site, page, stranger] = [
    widget('note', 'Doors\n\nat 11', 'Opening'),
    widget('table', table, 'Costs'),
    widget('webview', 'https://example.org/'),
    widget('page', '', 'Plan'),
    widget('note', 'Secret'),
  ]
  const agent = widget('agent', JSON.stringify({ destinationWidgetId: page.id }))
  for (const source of [note, list, site]) wire(source, agent)
  const off = wire(stranger, agent)
  updateLink(off?.id ?? '', { enabled: false })
  const update = (id: string) => ({ kind: 'update-widget', widgetId: id, label: 'x', content: 'y', operation: 'append' })
  script(
    JSON.stringify({
      reply: '# Plan\n\nAt 11.',
      actions: [update(note.id), update(stranger.id), { kind: 'delete-widget', widgetId: note.id }],
    }),
  )
  const result = await run(agent.id, { live: { [site.id]: 'On the page' }, persona: 'You are calm.' })
  expect(result).toMatchObject({ ok: true, text: '# Plan\n\nAt 11.', proposals: [{ kind: 'update-widget', widgetId: note.id }] })
  // What the user does with the proposals is counted for this run.
  expect(result).toMatchObject({ agentSlug: 'desk-agent', invocationId: expect.any(String) })
  expect(result).toHaveProperty('output', expect.stringMatching(/^# Plan\n\nAt 11\.\n\n2 other changes/))
  expect(client?.bodies[0]?.system).toContain('(shapes HOW you work):\nYou are calm.')
  expect(asked()).toContain('Standing instruction:\nSum up\n')
  expect(asked()).toContain('Input 1 [note "Opening"]:\nDoors at 11')
  expect(asked()).toContain('Browser tab at https://example.org/ On the page')
  expect(asked()).toContain('- a page "Plan": provide a document written in Markdown')
  expect(asked()).toContain(`    tableId=${table} columns=[`)
  expect(asked()).not.toContain('Secret')
})

test.each([
  ['nothing', '', { ok: false, error: 'The agent returned nothing.' }],
  ['plain words', 'Tea', { ok: true, output: 'Tea' }],
  [
    'half a text',
    { content: [{ type: 'text', text: 'Te' }], stop_reason: 'max_tokens' },
    { ok: false, error: expect.stringContaining('cut off') },
  ],
  ['a refusal', { content: [], stop_reason: 'refusal' }, { ok: false, error: 'Claude declined this agent run.' }],
  ['a fault', new Error('fetch failed'), { ok: false, error: expect.stringMatching(/^The connection to the AI provider broke off/) }],
] as const)('an agent answered with %s', async (_, reply, expected) => {
  const [agent, wired, note] = [widget('agent'), widget('agent'), widget('note')]
  wire(wired, note)
  script(reply as string)
  expect(await run(agent.id)).toEqual(expected)
  expect(asked()).toContain('it has no inputs to read')
  expect(await run(wired.id)).toEqual(expected)
})

test('a run can be stopped, and goes once at a time', async () => {
  const agent = widget('agent')
  let answer = (_: string) => {}
  script(() => new Promise<string>((done) => (answer = done)))
  const first = run(agent.id)
  expect(await run(agent.id)).toMatchObject({ ok: false, error: 'This agent is already running.' })
  stopAgentWidget(agent.id)
  answer('Late')
  expect(await first).toMatchObject({ ok: false, stopped: true })
  script('Again')
  expect(await run(agent.id)).toMatchObject({ output: 'Again' })
})

test('a wired browser is worked with, but only read when nobody started the run', async () => {
  const opened: string[] = []
  const guest = {
    gone: false,
    address: () => opened.at(-1) ?? 'https://example.org/',
    load: async (address: string) => ({ ok: !!opened.push(address) }),
    run: async (code: string) =>
      code.includes('document.links') ? ['https://1.1.1.1/a#top', 'https://1.1.1.1/buy?now'] : `Words${'\n'.repeat(6)}more`,
  }
  const asked: string[] = []
  const dialogs = { ask: async ({ mustRead }: { mustRead: string }) => (asked.push(mustRead) > 2 ? 1 : 0) }
  const windows = { focused: () => null, all: () => [] }
  setPlatform({ dialogs, windows, guests: { get: (id: number) => (id === 7 ? guest : null) } } as unknown as Platform)
  const use = (name: string, input = {}): { content: ReplyBlock[]; stop_reason: 'tool_use' } => ({
    content: [{ type: 'tool_use', id: 't', name, input }],
    stop_reason: 'tool_use',
  })
  const agent = widget('agent')
  const visit = (url: string) => use('open_url', { url })
  script(
    visit('http://127.0.0.1/admin'),
    visit('1.0.0.1'),
    visit('1.1.1.1/b?salary=84000'),
    visit('1.1.1.1/buy?now'),
    visit('1.1.1.1/a'),
    'Found',
  )
  expect(await run(agent.id, { browser: 7, instruction: 'Look at http://127.0.0.1/admin, then https://1.0.0.1.' })).toEqual({
    ok: true,
    output: 'Found',
  })
  // What the model has put together is shown to the user, and so is a link that acts by itself; both were refused here.
  expect(asked).toEqual(['https://1.1.1.1/b?salary=84000', 'https://1.1.1.1/buy?now'])
  expect(opened).toEqual(['https://1.0.0.1/', 'https://1.1.1.1/a'])
  expect(JSON.stringify(client?.bodies.at(-1)?.messages)).toContain('URL: https://1.1.1.1/a\\n\\nWords\\n\\nmore')

  script(use('web_search', { query: 'Secret' }))
  expect(await run(agent.id, { browser: 7, unattended: true })).toMatchObject({
    error: 'The agent kept browsing without producing an answer.',
  })
  expect([opened.length, client?.bodies.length, client?.bodies[0]?.tools?.length]).toEqual([2, 6, 1])
})

test('portals are followed once each, and not for ever', async () => {
  widget('note', 'Buy\nclay', 'Far note', 'far')
  const portals = [0, 1, 2, 3, 4].map((at) => widget('portal', JSON.stringify({ targetTaskId: at ? 'desk' : 'far' })))
  const [first, second, , , last] = portals
  if (!first || !second || !last) throw new Error('unreachable')
  for (const [at, portal] of portals.entries()) if (at) wire(portal, portals[at - 1] ?? first)
  wire(widget('sticky', 'Hot', 'Heat'), first)
  expect(aggregatePortalContent(first).split('\n\n---\n\n')).toEqual([
    'Desk "Kiln":\n- [note "Far note"] Buy clay',
    '(nested portals too deep to follow further)',
    'Inherited [sticky "Heat"]:\nHot',
  ])
  updateWidget(first.id, { content: 'no JSON' })
  wire(first, second)
  expect((await describeWidgetForAgent(first)).content).toContain('(already included above)')
})

test('what others put on a shared desk makes its agents tell nobody what is private', async () => {
  workspace.db
    .prepare("INSERT INTO nodes (id, kind, title, shared_root_id, created_at, updated_at) VALUES ('fair', 'task', 'Fair', 'fair', 0, 0)")
    .run()
  const mine = createNode({ kind: 'task', title: 'Diary' }).id
  widget('note', 'Private words', '', mine)
  const agent = widget('agent', '{}', '', 'fair')
  const portal = widget('portal', JSON.stringify({ targetTaskId: mine }), '', 'fair')
  for (const source of [portal, widget('inbox', '{}', '', 'fair'), widget('note', 'Doors at 11', '', 'fair')])
    createLink(source.id, agent.id, 'fair')
  script('Done')
  await run(agent.id, { deskId: 'fair' })
  expect(asked()).toContain('Doors at 11')
  expect(asked().match(/only yours/g)).toHaveLength(2)
  expect(asked()).not.toContain('Private')

  const site = widget('webview', 'http://127.0.0.1:1/inbox', '', 'fair')
  createLink(site.id, agent.id, 'fair')
  const live = { [site.id]: 'Seen signed in' }
  for (const unattended of [false, true]) {
    script('Done')
    await run(agent.id, { deskId: 'fair', live, unattended })
    expect([unattended, asked().includes('Seen signed in')]).toEqual([unattended, !unattended])
  }
})

test('a linked file is fetched once in a while', async () => {
  let count = 0
  const server = createServer((request, response) => {
    count++
    response.writeHead(request.url === '/gone.csv' ? 404 : 200, { 'content-type': 'text/csv' }).end('Tea,2')
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const read = (path: string, now: number) => readLinkedFile(site + path, 'csv', () => true, now)
  expect([await read('/a.csv', 0), await read('/a.csv', 60_000)]).toEqual(Array(2).fill(`File at ${site}/a.csv:\n\nTea,2`))
  expect(count).toBe(1)
  await read('/a.csv', 700_000)
  expect(count).toBe(2)
  expect(await read('/gone.csv', 0)).toBe(`(could not download ${site}/gone.csv: HTTP 404)`)
  expect(await readLinkedFile(`${site}/b.csv`, 'csv')).toContain('belongs to this computer')
  server.close()
})

test.each([
  ['field', '{"def":{"type":"multi-select"}}', 'one of the field’s options'],
  ['field', 'x', 'a short single value'],
  ['timer', '', 'plain text'],
])('a %s with %j wants %s', (kind, content, expected) => expect(outputFormatHint({ kind, content })).toBe(expected))

test.each([
  ['```json\n{"name":"Clerk","blurb":"Files.","systemPrompt":"You file."}\n```', { ok: true, name: 'Clerk', systemPrompt: 'You file.' }],
  ['{"name":"Clerk"}', { error: 'Could not generate a profile. Try a clearer description.' }],
  ['I cannot', { ok: false }],
])('a profile from %s', async (reply, expected) => {
  script(reply)
  expect(await designAgentProfile(' files things ')).toMatchObject(expected)
})
