import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { Widget, WidgetLink, WireType } from '../../../shared/records/widget.ts'
import { parseWireConfig } from '../lib/agentContent.ts'
import { resolveAgentProfile, useAgentProfileStore } from '../lib/agentProfiles.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { useAgentRunStore } from './agentRuns.ts'
import { followAgents, runAgentWidget } from './runAgents.ts'
import { followWires } from './runWires.ts'

const widget = (id: string, kind = 'note', content = ''): Widget =>
  ({ id, taskId: 'desk', kind, title: id, content, x: 0, y: 0, width: 1, height: 1, syncGroupId: null, archived: false }) as Widget
const agent = (id: string, settings = {}) => widget(id, 'agent', JSON.stringify({ instruction: 'Sum up', ...settings }))
const wire = (source: string, target: string, type: WireType = 'context'): WidgetLink =>
  ({
    id: `${source}>${target}`,
    sourceWidgetId: source,
    targetWidgetId: target,
    taskId: 'desk',
    type,
    verb: '',
    enabled: true,
  }) as WidgetLink

let core: FakeCore
let stops: (() => void)[]
let away: Record<string, Widget>
function openDesk(widgets: Widget[], links: WidgetLink[]) {
  useWidgetStore.setState({ widgets, deskId: 'desk', layoutHydratedFor: 'desk' })
  useWidgetLinkStore.setState({ links })
}
const contentOf = (id: string) => widgetById(id)?.content ?? ''
const runOf = (id: string) => parseWireConfig(contentOf(id))
const answerRuns = (...answers: object[]) =>
  core.answer({ agents: { run: () => (answers.length > 1 ? answers.shift() : answers[0]) as { ok: true; output: string } } })

beforeEach(() => {
  vi.useFakeTimers()
  away = {}
  const find = (id: string) => widgetById(id) ?? away[id] ?? null
  core = answerCalls({
    widgets: {
      get: find,
      update: (id, patch) => {
        const next = { ...(find(id) as Widget), ...patch }
        if (away[id]) away[id] = next
        return next
      },
    },
    widgetLinks: { update: () => null, listByTask: () => [] },
    wireRuns: { record: () => undefined },
    snapshots: { create: () => null as never },
  })
  stops = [followWires(), followAgents()]
})
afterEach(() => {
  for (const stop of stops) stop()
  useAgentRunStore.setState({ running: {}, proposals: {} })
  vi.useRealTimers()
})

test('what an agent proposes still waits after the next start, until it is decided', async () => {
  const afterStart = async () => {
    vi.resetModules()
    return (await import('./agentRuns.ts')).useAgentRunStore.getState()
  }
  const proposal = { id: 'p', kind: 'edit-document', documentId: 'offer', label: 'Offer', body: 'Milk' } as const
  useAgentRunStore.getState().setProposals('a', [proposal], { invocationId: 'i', agentSlug: 's' })
  const next = await afterStart()
  expect([next.proposals, next.attribution]).toEqual([{ a: [proposal] }, { a: { invocationId: 'i', agentSlug: 's' } }])
  next.clearProposals('a')
  expect((await afterStart()).proposals).toEqual({})
})

test('what an agent makes goes along its wires, notes for the user and failures do not', async () => {
  openDesk([widget('in'), agent('a'), widget('out', 'note', 'Mine')], [wire('in', 'a'), wire('a', 'out')])
  answerRuns({ ok: false, error: 'No key' }, { ok: true, output: 'Tea\n\nOne change was dropped.', text: 'Tea' })
  await runAgentWidget('a')
  await vi.advanceTimersByTimeAsync(5000)
  expect([contentOf('out'), runOf('a').lastError]).toEqual(['Mine', 'No key'])
  await runAgentWidget('a')
  await vi.advanceTimersByTimeAsync(5000)
  expect(contentOf('out')).toBe('Tea')
  expect(runOf('a')).toMatchObject({
    lastError: null,
    lastOutput: 'Tea\n\nOne change was dropped.',
    history: [{ inputCount: 1 }, { error: 'No key' }],
  })
  // A changed setting is no new result.
  await useWidgetStore.getState().update('out', { content: 'Mine again' })
  await useWidgetStore.getState().update('a', { content: JSON.stringify({ ...runOf('a'), trigger: 'interval' }) })
  await vi.advanceTimersByTimeAsync(5000)
  expect(contentOf('out')).toBe('Mine again')
})

test('an agent starts when its inputs change or its time has come, and never itself', async () => {
  const destination = { destinationWidgetId: 'in', destinationAutoApply: true }
  openDesk(
    [
      widget('in'),
      agent('a', { trigger: 'onChange', ...destination }),
      agent('b', { trigger: 'onChange' }),
      agent('c', { trigger: 'interval', intervalSec: 60 }),
    ],
    [wire('in', 'a'), wire('a', 'in'), wire('a', 'b')],
  )
  answerRuns({ ok: true, output: 'Tea' })
  const started = () => core.argsOf('agents:run').map(([id, , , , , , unattended]) => [id, unattended])
  await useWidgetStore.getState().update('in', { content: 'No' })
  await useWidgetStore.getState().update('in', { content: 'Noon' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(started()).toEqual([['a', true]])
  expect(contentOf('in')).toBe('Noon\nTea')
  expect(runOf('a').lastOutput).toBe('Written to in.\n\nTea')
  await vi.advanceTimersByTimeAsync(110_000)
  expect(started().slice(1)).toEqual(Array(2).fill(['c', true]))
  useWidgetStore.setState({ widgets: [], deskId: 'other' })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(started()).toHaveLength(3)
})

test('an agent that writes into the document it reads starts by what others write there, not by its own', async () => {
  const destination = { destinationWidgetId: 'doc', destinationMode: 'append', destinationAutoApply: true }
  openDesk([widget('doc', 'doc', 'offer'), agent('a', { trigger: 'onChange', ...destination })], [wire('doc', 'a')])
  answerRuns({ ok: true, output: 'Tea' })
  const change = () => core.tell('widgets:shownChanged', { recordId: 'offer', widgetIds: ['doc'], at: Date.now(), isReceived: false })
  let document = { id: 'offer', docType: 'doc', title: 'Offer', body: { type: 'doc', content: [] as unknown[] }, bodyRev: 0 }
  core.answer({
    documents: {
      get: () => document as never,
      updateBody: (_id, body) => {
        document = { ...document, body: body as typeof document.body, bodyRev: document.bodyRev + 1 }
        change()
        setTimeout(change, 1000)
        return { ok: true, doc: document as never }
      },
    },
  })
  change()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([core.argsOf('agents:run').length, document.bodyRev]).toEqual([1, 1])
  change()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.argsOf('agents:run')).toHaveLength(2)

  // What the user accepts is the agent's as well.
  const proposal = { id: 'p', kind: 'edit-document', documentId: 'offer', label: 'Offer', body: 'Milk' } as const
  useAgentRunStore.getState().setProposals('a', [proposal])
  change()
  useAgentRunStore.getState().clearProposals('a')
  change()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.argsOf('agents:run')).toHaveLength(2)
})

test('on a desk that others can change, no agent begins by itself before the user has agreed', async () => {
  useNodeStore.setState({ nodes: [{ id: 'desk', sharedRootId: 'desk', orgId: 'personal' } as Node] })
  openDesk([widget('in'), agent('a', { trigger: 'onChange' })], [wire('in', 'a')])
  answerRuns({ ok: true, output: 'Tea' })
  const type = async (content: string) => {
    await useWidgetStore.getState().update('in', { content })
    await vi.advanceTimersByTimeAsync(5000)
  }
  await type('Leaves')
  expect(core.argsOf('agents:run')).toEqual([])
  void useNoticeStore.getState().notice?.action?.run()
  usePromptStore.getState().settle('')
  await type('More leaves')
  expect(core.argsOf('agents:run')).toHaveLength(1)
  useNodeStore.setState({ nodes: [] })
})

test('the result is offered for its destination, in place of what the model proposes there', async () => {
  const own = { id: 'm', kind: 'update-widget', widgetId: 'out', label: 'out', content: 'x' }
  openDesk([agent('a', { destinationWidgetId: 'out' }), widget('out')], [])
  answerRuns(
    { ok: true, output: 'Tea', proposals: [own, { ...own, id: 'n', widgetId: 'other' }] },
    { ok: true, output: "I've written the plan." },
  )
  await runAgentWidget('a')
  expect(contentOf('out')).toBe('')
  expect(useAgentRunStore.getState().proposals.a).toMatchObject([{ widgetId: 'out', content: 'Tea', operation: 'append' }, { id: 'n' }])
  await runAgentWidget('a')
  expect(runOf('a')).toMatchObject({ lastOutput: 'Tea', lastError: expect.stringContaining('described its work instead of writing it') })
  expect(useAgentRunStore.getState().proposals).toEqual({})
})

test('a run that is stopped leaves no trace, and one that outlives the visit of its desk is kept', async () => {
  openDesk([agent('a'), agent('idle', { instruction: ' ' })], [])
  answerRuns({ ok: false, error: 'Stopped.', stopped: true })
  await runAgentWidget('a')
  expect(runOf('a').history).toEqual([])
  await runAgentWidget('idle')
  expect(runOf('idle').lastError).toBe('Give the agent an instruction first.')
  let answer = (_: { ok: true; output: string }) => {}
  core.answer({ agents: { run: () => new Promise((done) => (answer = done)) } })
  const run = runAgentWidget('a')
  await vi.advanceTimersByTimeAsync(0)
  away.a = widgetById('a') as Widget
  useWidgetStore.setState({ widgets: [], deskId: 'other' })
  answer({ ok: true, output: 'Late tea' })
  await run
  expect(parseWireConfig(away.a.content).lastOutput).toBe('Late tea')
  expect(useAgentRunStore.getState().running).toEqual({})
})

test('own profiles stay in their order, and an unknown one works as the first', () => {
  const { upsert, remove } = useAgentProfileStore.getState()
  const profile = (id: string, name: string) => ({ id, name, blurb: '', icon: 'rule', systemPrompt: 'You.', builtIn: false })
  for (const one of [profile('x', 'Clerk'), profile('y', 'Cook'), profile('x', 'Judge')]) upsert(one)
  useAgentProfileStore.getState().load()
  expect(useAgentProfileStore.getState().custom.map(({ name }) => name)).toEqual(['Judge', 'Cook'])
  remove('x')
  expect(resolveAgentProfile('x', useAgentProfileStore.getState().custom).name).toBe('Generalist')
  localStorage.setItem('zv.agent.profiles', '{"no":"list"}')
  useAgentProfileStore.getState().load()
  expect(useAgentProfileStore.getState().custom).toEqual([])
})
