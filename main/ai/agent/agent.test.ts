import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTestDatabase } from '../../db/testing.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { enforceAgentStatus, parseAgentEnvelope, parseVerifyResult, readAgentStep, runAgentStep, verifyAgentGoal } from './index.ts'

let database: ReturnType<typeof openTestDatabase>
beforeEach(() => {
  database = openTestDatabase()
})
afterEach(() => database.end())

test.each([
  ['blocked', '', 0, 0, 'x', 'working', null],
  ['done', null, 0, 1, 'All set.', 'blocked', '1 action failed last round and was not addressed.'],
  ['done', null, 0, 2, 'All set.', 'blocked', '2 actions failed last round and were not addressed.'],
  ['done', null, 0, 1, 'I retried it.', 'done', null],
  ['done', null, 1, 1, 'Here it is.', 'done', null],
  ['need_input', 'Which?', 0, 0, '', 'need_input', 'Which?'],
] as const)('%s with %j after %i actions and %i failures', (status, blocker, actionCount, priorFailedCount, narration, to, why) => {
  expect(enforceAgentStatus({ status, blocker, actionCount, priorFailedCount, narration })).toEqual({ status: to, blocker: why })
})

test.each([
  ['{"score": 0.95}', { met: true, score: 0.95, gaps: [] }],
  ['So: {"score": 1.7, "met": false, "gaps": [" a ", "", 3]} ok', { met: false, score: 1, gaps: ['a'] }],
  ['nonsense', { met: false, score: 0, gaps: [] }],
])('the verdict %j', (raw, verdict) => expect(parseVerifyResult(raw)).toEqual(verdict))

test('a round brings its actions, and the next one keeps goal and prompt', async () => {
  const reply =
    '```json\n{"reply": "A desk first.", "actions": [{"kind": "create-task", "id": "d", "title": "Kiln"}], "status": "odd"}\n```'
  const client = answerWith([reply, 'no JSON', { content: [], stop_reason: 'refusal' }])
  try {
    const first = await runAgentStep(readAgentStep({ goal: 'Build a kiln', context: 'MAIL', messages: 'x' }))
    expect(first).toMatchObject({
      ok: true,
      narration: 'A desk first.',
      status: 'working',
      actions: [{ kind: 'create-task', title: 'Kiln' }],
    })
    const messages = [
      { role: 'assistant', content: first.rawAssistant },
      { role: 'user', content: 'OBSERVATIONS' },
    ]
    const second = await runAgentStep(readAgentStep({ goal: 'Build a kiln', systemPrompt: first.systemPrompt, messages }))
    expect(second).toMatchObject({ ok: false, status: 'blocked', rawAssistant: 'no JSON', systemPrompt: first.systemPrompt })
    expect(client.bodies[0]?.messages).toEqual([{ role: 'user', content: 'GOAL: Build a kiln\n\nMAIL' }])
    expect(client.bodies[1]?.messages).toHaveLength(3)
    expect(client.bodies[1]?.system).toEqual(client.bodies[0]?.system)
    expect(await verifyAgentGoal({ goal: 'x', applied: '' })).toMatchObject({ gaps: ['Verification was declined by the model.'] })
  } finally {
    client.end()
  }
  expect(parseAgentEnvelope('{"narration": "Hi", "actions": 5}', 0)).toMatchObject({ narration: 'Hi', actions: [] })
})
