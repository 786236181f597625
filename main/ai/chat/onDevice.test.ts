// Turns whose model runs on this device and reads only so much.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatRequest } from '../../../shared/assistant/types.ts'
import { createDocument } from '../../db/documents.ts'
import { createNode } from '../../db/nodes.ts'
import { forgetSettings, setAiMode } from '../../db/settings.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget } from '../../db/widgets.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform } from '../../platform/standIn.ts'
import { type LocalGenerateRequest, setLocalRuntime } from '../device/index.ts'
import { localPromptCharBudget, promptSize } from '../prompt/index.ts'
import { startLocalAi } from '../setup/localAi.start.ts'
import { prepareChatCall } from './prepare.ts'
import { sendChat } from './turn.ts'

let workspace: TestDatabase
const asked: LocalGenerateRequest[] = []
function useDevice(contextTokens: number, text: string): void {
  const generate = async (request: LocalGenerateRequest) => {
    asked.push(request)
    return { text, stopReason: 'end_turn', inputTokens: 3, outputTokens: 4, totalMs: 5 } as const
  }
  setLocalRuntime({
    installed: () => true,
    modelLabel: () => 'small',
    contextTokens: () => contextTokens,
    engine: async () => ({ generate }),
  })
}
beforeEach(() => {
  vi.stubEnv('ANTHROPIC_API_KEY', '')
  vi.stubEnv('OPENAI_API_KEY', '')
  asked.length = 0
  workspace = openTestDatabase()
  forgetSettings()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
  startLocalAi()
  setAiMode('local')
})
afterEach(() => {
  vi.unstubAllEnvs()
  workspace.end()
  setPlatform(null)
})

function fullDesk(): ChatRequest {
  const desk = createNode({ kind: 'task', title: 'Full' })
  for (let at = 0; at < 45; at++)
    createWidget({ taskId: desk.id, kind: 'note', title: `Note ${at}`, content: `Puffins and ${at} words. `.repeat(60), x: 0, y: 0 })
  const document = createDocument({ docType: 'doc', title: 'Puffins', body: { type: 'doc', content: [] } })
  return {
    taskId: desk.id,
    messages: [{ role: 'user', content: 'What do my notes say about puffins?', ts: 1 }],
    mentions: [
      { kind: 'desk', id: desk.id, title: 'Full', taskId: null },
      { kind: 'document', id: document.id, title: 'Puffins', taskId: null },
    ],
    attachments: [{ kind: 'PDF', title: 'Birds', text: 'Puffins breed in burrows. '.repeat(400) }],
    webSearch: true,
    supportsQuestions: true,
  }
}

test.each([8192, 16_384, 32_768])('a full desk fits a model that reads %i tokens', async (tokens) => {
  useDevice(tokens, '')
  const { system, msgs, fitNotice, finds } = await prepareChatCall(fullDesk())
  const size = [...system.map(({ text }) => text), ...msgs.map(({ content }) => String(content))].reduce(
    (sum, text) => sum + promptSize(text),
    0,
  )
  expect(size).toBeLessThanOrEqual(localPromptCharBudget(tokens))
  expect(fitNotice).toContain(`about ${tokens / 1024}k tokens at once, so `)
  expect(system.map(({ text }) => text).join('')).toContain('WEB ACCESS: none.')
  expect(finds.searched).toEqual({ workspace: true, web: false })
})

test('its answer says what was not read, and invents nothing', async () => {
  useDevice(16_384, '{"reply": "They cost $4,310 a pair.", "actions": []}')
  const answer = await sendChat(fullDesk())
  expect(answer).toMatchObject({ ok: true, grounding: { path: 'local', repaired: [{ kind: 'money' }] } })
  expect(answer.ok && answer.message.content).toMatch(/^They cost \[not in your documents\] a pair\.\n\n\*Not everything was read/)
})
