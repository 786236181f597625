import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { AgentDraft, AgentInvocationRequest } from '../../../bridge/families/agents.ts'
import { getNode } from '../../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget, listWidgetsByTask } from '../../db/widgets.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { createAgent } from './create.ts'
import { listAvailableAgents } from './folder.ts'
import { splitFrontmatter } from './frontMatter.ts'
import { invokeAgent, parseInvokeResult } from './invoke.ts'
import { recordAgentOutcome, statsForSlug, undoLastApply } from './records.ts'
import { suggestAgentsForNode } from './suggest.ts'

let workspace: TestDatabase
let roots: string[]
beforeAll(() => {
  workspace = openTestDatabase()
  roots = [workspace.folder]
  const insert = workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)")
  for (const id of ['desk', 'made']) insert.run(id, id)
})
afterAll(() => workspace.end())
let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())
const script = (...replies: Parameters<typeof answerWith>[0]) => {
  client?.end()
  client = answerWith(replies)
}
const list = () => listAvailableAgents((text) => splitFrontmatter(text).frontmatter, roots)
const draft: AgentDraft = {
  slug: ' Copy Builder!! ',
  description: 'Says "hi"\nmodel: opus',
  model: 'haiku',
  tools: ['Read', 'Grep'],
  purpose: 'Write',
  contextPath: ['Shop', 'Page'],
}
const request: AgentInvocationRequest = {
  agentPath: 'copy-builder.md',
  rootPath: ['Shop'],
  nodeLabel: 'Page',
  nodeKind: 'idea',
  nodeId: 'n',
  userMessage: '',
}

test('an agent is written once, and only the model says how it works', async () => {
  expect(list()).toMatchObject({ source: 'none', agents: [] })
  expect(await createAgent({ ...draft, slug: '!?' }, roots)).toMatchObject({ reason: 'fs' })
  expect(existsSync(join(workspace.folder, '.claude'))).toBe(false)
  script('# Copy Builder')
  const made = await createAgent(draft, roots)
  expect(made).toMatchObject({ ok: true, slug: 'copy-builder' })
  expect(readFileSync(made.ok ? made.path : '', 'utf8')).toBe(`---
name: copy-builder
description: "Says \\"hi\\" model: opus"
model: haiku
tools: Read, Grep
maxTurns: 20
# Generated via the mindmap work widget's agent-creation wizard.
# Originating context: Shop › Page
---

# Copy Builder
`)
  expect(await createAgent(draft, roots)).toMatchObject({ reason: 'exists' })
  expect(client?.bodies).toHaveLength(1)
  expect(list()).toMatchObject({ source: 'userData-existing', agents: [{ slug: 'copy-builder', description: 'Says "hi" model: opus' }] })
})

test.each([
  ['---\nname: A\ndescription: |\n  one\n  two\nmodel: x\n---\n\nBody', { name: 'A', description: 'one two', model: 'x' }, 'Body'],
  ["\ufeff---\ndescription: 'it''s'\n---", { description: "it's" }, ''],
  ['No front matter', {}, 'No front matter'],
])('the file %j', (text, frontmatter, body) => expect(splitFrontmatter(text)).toEqual({ frontmatter, body }))

test('an agent proposes in at most five turns, and reads no other file', async () => {
  writeFileSync(join(workspace.folder, 'secret.md'), 'Secret')
  script('{"reply":"Yes","proposals":[{"kind":"create-task","title":"Launch"}]}')
  expect(await invokeAgent({ ...request, agentPath: '../../secret.md' }, roots)).toMatchObject({ reason: 'agent_unreadable' })
  expect(await invokeAgent({ ...request, agentPath: 'C:\\elsewhere\\copy-builder.md' }, roots)).toMatchObject({
    ok: true,
    agentName: 'copy-builder',
    proposals: [{ kind: 'create-task', title: 'Launch' }],
    conversationTurn: 1,
    conversationCapped: false,
  })
  expect(client?.bodies[0]).toMatchObject({ model: expect.stringContaining('haiku'), system: expect.stringMatching(/^# Copy Builder\n/) })
  const history = (count: number) =>
    Array.from({ length: count }, (_, at) => ({ role: at % 2 ? ('user' as const) : ('agent' as const), content: 'x' }))
  const reply = { ...request, userMessage: 'More' }
  expect(await invokeAgent({ ...reply, conversationHistory: history(8) }, roots)).toMatchObject({
    conversationTurn: 2,
    conversationCapped: true,
  })
  expect(client?.bodies.at(-1)?.messages[0]?.role).toBe('user')
  expect(await invokeAgent({ ...reply, conversationHistory: history(10) }, roots)).toMatchObject({
    error: expect.stringContaining('5-turn cap'),
  })
  expect(client?.bodies).toHaveLength(2)
})

test('of the first six proposals those that are sound are kept', () => {
  const proposals = [
    { kind: 'create-widget', widgetKind: 'table' },
    { kind: 'create-todo-list', title: 'L', items: ['a', 7] },
    { kind: 'create-page', title: 'P', content: 'a\n\n  b' },
    { kind: 'delete-widget', widgetId: 'x', label: 'x' },
    ...Array(4).fill({ kind: 'add-subtask', title: 'S' }),
  ]
  const parsed = parseInvokeResult(`Sure: ${JSON.stringify({ reply: 'r', proposals })} done`)
  expect(parsed).toMatchObject({
    ok: true,
    proposals: [{ items: ['a'] }, { content: expect.stringMatching(/"a".*"b"/) }, { kind: 'add-subtask' }, { kind: 'add-subtask' }],
  })
  expect(parseInvokeResult('no')).toMatchObject({ error: 'Agent did not return a JSON object.' })
})

test('what was applied can be taken back, and goes to the trash', async () => {
  script('{"reply":"","proposals":[]}')
  const run = await invokeAgent(request, roots)
  const invocationId = run.ok ? run.invocationId : ''
  const note = createWidget({ taskId: 'desk', kind: 'note' })
  const outcome = { invocationId, agentSlug: 'copy-builder', proposalKind: 'create-task' }
  expect(undoLastApply()).toEqual({ ok: false, message: 'Nothing to undo.' })
  recordAgentOutcome({ ...outcome, proposalId: 'a', action: 'applied', createdEntityRef: 'task:made' })
  recordAgentOutcome({ ...outcome, proposalId: 'b', action: 'applied', createdEntityRef: `widget:${note.id}` })
  recordAgentOutcome({ ...outcome, proposalId: 'c', action: 'dismissed' })
  expect(undoLastApply('a')).toMatchObject({ ok: true, entityRef: 'task:made' })
  expect(getNode('made')?.trashedAt).toBeGreaterThan(0)
  expect(undoLastApply()).toMatchObject({ ok: true, entityRef: `widget:${note.id}` })
  expect(listWidgetsByTask('desk')).toEqual([])
  expect(undoLastApply().ok).toBe(false)
  expect(statsForSlug('copy-builder')).toMatchObject({
    invocations: 3,
    totalProposals: 2,
    applied: 2,
    dismissed: 1,
    undone: 2,
    applyRate: 2 / 3,
  })
  expect(() => recordAgentOutcome({ ...outcome, invocationId: 'x', proposalId: 'a', action: 'applied' })).toThrow()
})

test('only listed agents are suggested', async () => {
  script('[{"slug":"nobody"},{"slug":"copy-builder","rationale":" Fits "}]')
  mkdirSync(join(workspace.folder, '.claude/agents/folder.md'))
  const { agents: candidates } = list()
  expect(await suggestAgentsForNode({ rootPath: [], nodeLabel: 'Page', candidates })).toEqual({
    ok: true,
    suggestions: [{ slug: 'copy-builder', name: 'copy-builder', rationale: 'Fits' }],
  })
  expect(await suggestAgentsForNode({ rootPath: [], nodeLabel: 'Page', candidates: [] })).toMatchObject({ reason: 'no_agents' })
})
