import { expect, test } from 'vitest'
import type { AgentStepInput, AgentStepResult, AgentVerdict } from '../../../../shared/assistant/agent.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useAutonomyStore } from '../cards/autonomy.ts'
import { formatObservations, runAgentLoop } from './loop.ts'
import { inboxDigest, runWorkspaceAgent } from './run.ts'

const table: ChatProposal = { id: 't', kind: 'create-table', title: 'Leads', columns: [] }
const event = (id: string, taskId: string): ChatProposal => {
  return { id, kind: 'schedule-event', title: 'Call', startMs: 1, durationMinutes: 30, recurrence: null, taskId, reason: id }
}
const round = (more: Partial<AgentStepResult>): AgentStepResult => {
  return { ok: true, narration: 'n', actions: [], status: 'working', blocker: null, rawAssistant: 'raw', systemPrompt: 'p', ...more }
}

async function run(rounds: AgentStepResult[], verdicts: AgentVerdict[], stopAfter = Number.POSITIVE_INFINITY) {
  const asked: AgentStepInput[] = []
  const verified: string[] = []
  const narrated: string[] = []
  let open = 0
  const result = await runAgentLoop(
    { goal: 'g', taskId: 'd', maxRounds: 4 },
    {
      async step(input) {
        asked.push(input)
        return rounds.shift() ?? round({ status: 'done' })
      },
      async applyAction({ kind, id }, _, resolvedIds) {
        expect(open).toBe(1)
        resolvedIds.set(id, `real-${id}`)
        return { kind, ok: true, message: 'Made', createdId: `real-${id}` }
      },
      isGated: ({ kind }) => kind === 'schedule-event',
      async verify(_, applied) {
        expect(open).toBe(0)
        verified.push(applied)
        return verdicts.shift() ?? { met: false, score: 0, gaps: [] }
      },
      onStep: ({ narration }) => narrated.push(narration),
      isStopped: () => asked.length >= stopAfter,
      beginBatch: () => open++,
      endBatch: () => open--,
    },
  )
  return { result, asked, verified, narrated }
}

test('what waits for approval counts as done, is held once, and knows what the run has made', async () => {
  const rounds = [round({ actions: [table, event('a', '$t')] }), round({ actions: [event('b', '$t')], status: 'done' })]
  const { result, asked, verified } = await run(rounds, [{ met: true, score: 1, gaps: [] }])
  expect(result).toMatchObject({ status: 'done', rounds: 2, pendingApprovals: [{ id: 'a', taskId: 'real-t' }] })
  expect(verified[0]).toMatch(/^create-table \(id=real-t\): Made\nawaiting approval: [^\n]+$/)
  expect(asked[1]?.messages.at(-1)?.content).toContain('- [deferred] schedule-event')
})

test('an unmet goal goes back to work twice, then ends with what is missing', async () => {
  const { result, asked } = await run([], [{ met: false, score: 0.5, gaps: ['no rows'] }])
  expect(result).toMatchObject({ status: 'blocked', blocker: 'Completed as far as I could. Remaining gaps: unclear', rounds: 3 })
  expect(asked[1]?.messages.map(({ role }) => role)).toEqual(['assistant', 'user'])
  expect(asked[1]?.messages[1]?.content).toContain('- no rows')
})

test('it can be stopped, and ends by itself after its last round', async () => {
  const works = () => Array.from({ length: 9 }, () => round({}))
  expect((await run(works(), [], 2)).result).toMatchObject({
    status: 'blocked',
    rounds: 2,
    blocker: 'You stopped it in round 2. What it has done stays.',
  })
  // The answer that was under way changes nothing any more.
  expect((await run([round({ actions: [table], status: 'done' })], [], 1)).narrated).toEqual([])
  expect((await run(works(), [])).result).toMatchObject({ status: 'blocked', rounds: 4 })
  expect((await run([round({ ok: false, status: 'blocked', error: 'No key' })], [])).result).toMatchObject({ blocker: 'No key', rounds: 1 })
})

test('the model hears what happened, and which mail is unread', () => {
  expect(formatObservations([], [])).toBe('OBSERVATIONS: no actions were applied this round.')
  expect(formatObservations([{ kind: 'x', ok: false, message: 'Gone', createdId: null }], [])).toContain('- [FAILED] x -> error: Gone')
  expect(inboxDigest([{ seen: true }])).toBeUndefined()
  expect(inboxDigest([{ fromAddress: 'a@b.c', subject: 'x'.repeat(101) }])).toContain(`- from a@b.c: "${'x'.repeat(97)}…"`)
})

test('it writes over its own words, and waits where somebody else has written since', async () => {
  const note = (id: string, content: string) => ({ id, kind: 'note', taskId: 'd', title: '', content, archived: false }) as never
  const contents = () => useWidgetStore.getState().widgets.map(({ content }) => content)
  const rewrite = (widgetId: string, content: string): ChatProposal => ({
    id: content,
    kind: 'update-widget',
    widgetId,
    label: 'Calls',
    content,
  })
  useAutonomyStore.setState({ systemChoice: 'auto' })
  useWidgetStore.setState({ widgets: [note('own', 'Ann'), note('typed', 'Ben')] })
  const rounds = [[rewrite('own', 'Ann, 9:00')], [rewrite('own', 'Ann, 10:00'), rewrite('typed', 'Ben, 11:00')]]
  answerCalls({
    mail: { list: () => [] },
    agent: {
      step() {
        const actions = rounds.shift() ?? []
        if (!rounds.length) useWidgetStore.setState({ widgets: [note('own', contents()[0] ?? ''), note('typed', 'Ben, and Mum')] })
        return round({ actions, status: rounds.length ? 'working' : 'done' })
      },
      verify: () => ({ met: true, score: 1, gaps: [] }),
    },
    widgets: { update: (id: string, patch: object) => ({ ...useWidgetStore.getState().widgets.find((one) => one.id === id), ...patch }) },
  } as object)
  const { pendingApprovals } = await runWorkspaceAgent('Plan the calls')
  expect([contents(), pendingApprovals]).toEqual([['Ann, 10:00', 'Ben, and Mum'], [rewrite('typed', 'Ben, 11:00')]])
})
