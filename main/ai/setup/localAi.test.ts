// The whole way of a request, from the settings file to a server that notes everything that arrives.
import * as http from 'node:http'
import { inspect } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type AiRequest, replyText } from '../../../shared/ai/messages.ts'
import { handlers as localAi } from '../../calls/localAi.ts'
import { handlers as settings } from '../../calls/settings.ts'
import { clearSecret, forgetSettings, setAiFeatureRoute, setAiMode, setLocalAiPolicy, setSecret } from '../../db/settings.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../../platform/standIn.ts'
import { type LocalGenerateRequest, type LocalGenerateResult, setLocalRuntime } from '../device/index.ts'
import { GROUNDING_RULE } from '../review/index.ts'
import { getClient, LocalUnavailableError, resolveModel, withCloudGrant } from '../runtime/index.ts'
import { type ProviderServer, startProviderServer } from '../runtime/testing/index.ts'
import { startLocalAi } from './localAi.start.ts'

// A saved key starts one, and nobody here waits for its end.
vi.mock(import('../../knowledge/vectors/install.ts'), async (load) => ({ ...(await load()), kickEmbeddingSweep: () => {} }))

let workspace: TestDatabase
let desk: StandIn
let server: ProviderServer
let asked: LocalGenerateRequest[]

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  workspace = openTestDatabase()
  forgetSettings()
  desk = createStandInPlatform({ folder: workspace.folder })
  setPlatform(desk)
  server = await startProviderServer()
  startLocalAi()
  useDevice(false)
})
afterEach(async () => {
  vi.restoreAllMocks()
  await server.end()
  workspace.end()
})

type Answer = string | Partial<LocalGenerateResult>
function useDevice(installed: boolean, ...answers: Answer[]): void {
  asked = []
  const result = { text: '', stopReason: 'end_turn', inputTokens: 3, outputTokens: 4, totalMs: 5 } as const
  const generate = async (request: LocalGenerateRequest, { onText }: { onText?: (piece: string) => void }) => {
    asked.push(request)
    const answer = (answers.length > 1 ? answers.shift() : answers[0]) ?? ''
    const given = typeof answer === 'string' ? { ...result, text: answer } : { ...result, ...answer }
    onText?.(given.text)
    return given
  }
  setLocalRuntime({ installed: () => installed, modelLabel: () => 'small', engine: async () => ({ generate }) })
}
const question = (purpose: Parameters<typeof resolveModel>[0], more: Partial<AiRequest> = {}): AiRequest => ({
  model: resolveModel(purpose),
  max_tokens: 100,
  messages: [{ role: 'user', content: 'Help me.' }],
  ...more,
})
const told = (channel: string) => desk.sent.filter((message) => message.channel === channel).map(({ values }) => values[0])
/** Answers every question of the core as the user would. */
async function answerConsent(allow: boolean): Promise<Record<string, unknown>> {
  await expect.poll(() => told('localAi:consentRequest').length).toBe(1)
  const request = told('localAi:consentRequest')[0] as Record<string, string>
  localAi.consentReply.call({ window: desk.window, address: '', mainFrame: true }, request.id as string, allow)
  return request
}

test('with AI on this device only, nothing leaves, whatever asks', async () => {
  setAiMode('local')
  useDevice(true, 'From here.')
  const client = getClient()
  expect(replyText((await client?.messages.create(question('title_backfill'))) as never)).toBe('From here.')
  const pieces: string[] = []
  const streamed = client?.messages.stream({ ...question('chat'), model: 'claude-opus-5-5' }).on('text', (piece) => pieces.push(piece))
  expect((await streamed?.finalMessage())?.model).toBe('local:small')
  expect(pieces).toEqual(['From here.'])

  await expect(fetch(`${server.address}/v1/messages`)).rejects.toThrow('Blocked: AI is set to run on this device')
  await expect(fetch('https://eu.api.openai.com/v1/models')).rejects.toMatchObject({ host: 'eu.api.openai.com' })
  expect(() => http.get(server.address)).toThrow('nothing is sent to 127.0.0.1')
  expect(() => http.request({ host: 'html.duckduckgo.com', path: '/' })).toThrow('html.duckduckgo.com')
  expect(server.requests).toEqual([])

  await withCloudGrant({ reason: 'key-test' }, () => fetch(`${server.address}/v1/models`))
  expect(server.requests).toHaveLength(1)
  setAiMode('byok')
  await fetch(`${server.address}/v1/models`)
  expect(server.requests).toHaveLength(2)
})

test('a saved key answers from the next request on and never reaches the window', async () => {
  setAiMode('local')
  const logged: unknown[] = []
  for (const way of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation((...words) => logged.push(words))
  const caller = { window: desk.window, address: '', mainFrame: true }
  await settings.saveAnthropicKey.call(caller, 'sk-secret-1234')
  server.answer('By key.')
  const client = getClient()
  const message = await client?.messages.stream(question('chat')).finalMessage()
  expect(message && replyText(message)).toBe('By key.')
  expect(server.requests).toMatchObject([{ provider: 'anthropic', key: 'sk-secret-1234', body: { model: 'claude-sonnet-5-5' } }])
  expect(told('localAi:answered')).toMatchObject([{ feature: 'assistant', engine: 'anthropic', label: 'Anthropic (your key)' }])
  expect(await settings.testAnthropicKey.call(caller)).toEqual({ ok: true, model: 'claude-haiku-5-5' })
  server.answer({ status: 403, error: 'sk-secret-1234 may not ask that' })
  const refusals = [await settings.testAnthropicKey.call(caller), await client?.messages.create(question('chat')).catch((error) => error)]
  expect(inspect([desk.sent, logged, refusals, await settings.hintAnthropic.call(caller)], { depth: 9 })).not.toContain('sk-secret')

  await settings.saveOpenAIKey.call(caller, 'sk-other')
  server.answer('gpt-5.5 whisper-1 gpt-5-audio o3')
  expect(await settings.testOpenAIKey.call(caller)).toEqual({ ok: true, model: 'whisper available' })
  expect(await localAi.listOpenAIModels.call(caller)).toEqual({ ok: true, models: ['gpt-5.5', 'o3'] })

  const tagged = question('chat')
  clearSecret('anthropic')
  await expect(client?.messages.create(tagged)).rejects.toThrow('Your Anthropic key is no longer saved.')
  await settings.clearOpenAIKey.call(caller)
  setAiMode('byok')
  expect(getClient()).toBeNull()
})

test('a refused key falls back to this device, but never in the middle of an answer', async () => {
  setAiMode('local')
  await setSecret('anthropic', 'sk-bad')
  server.answer({ status: 401, error: 'invalid x-api-key' })
  const client = getClient()
  await expect(client?.messages.create(question('chat'))).rejects.toMatchObject({ status: 401 })

  useDevice(true, 'From here.')
  expect((await client?.messages.create(question('chat')))?.model).toBe('local:small')
  const pieces: string[] = []
  await client?.messages
    .stream(question('chat'))
    .on('text', (piece) => pieces.push(piece))
    .finalMessage()
  expect(pieces).toEqual(['From here.'])
  expect(told('localAi:notice')[0]).toEqual({
    feature: 'assistant',
    message: 'Your Anthropic key was refused, so this was answered by the on-device AI.',
    action: 'keys',
  })
  server.answer({ text: 'One two three.', error: 'quota', broken: { after: 1, how: 'event' } })
  await expect(client?.messages.stream(question('chat')).finalMessage()).rejects.toThrow('quota')
  setAiFeatureRoute('summaries', 'anthropic')
  server.answer({ status: 401 })
  await expect(client?.messages.create(question('trail_summary'))).rejects.toMatchObject({ status: 401 })
})

test('what this device cannot do asks first, and a no sends nothing', async () => {
  setAiMode('local')
  setLocalAiPolicy('measured')
  useDevice(true, 'unused')
  const declined = getClient()?.messages.create(question('document')) as Promise<unknown>
  declined.catch(() => {})
  const request = await answerConsent(false)
  expect(request).toMatchObject({ feature: 'office', cloudAvailable: false })
  expect(request.reason).toMatch(/passed 20% of tasks locally against 68% on cloud AI\.$/)
  await expect(declined).rejects.toThrow(LocalUnavailableError)
  await expect(declined).rejects.toThrow('Nothing was sent anywhere.')
  expect(server.requests).toEqual([])

  desk.sent.length = 0
  await setSecret('openai', 'sk-o')
  server.answer('A picture of a boat.')
  const picture = { type: 'image', source: { type: 'url', url: 'https://example.org/a.png' } } as const
  const allowed = getClient()?.messages.create(question('title_backfill', { messages: [{ role: 'user', content: [picture] }] }))
  expect((await answerConsent(true)).reason).toBe(
    'The on-device model cannot read images. Use cloud AI to include an image. It would go to OpenAI with your key.',
  )
  expect((await allowed)?.content).toMatchObject([{ text: 'A picture of a boat.' }])
  await expect(fetch(`${server.address}/v1/models`)).rejects.toThrow('Blocked')
})

test('JSON is asked for twice, then the whole part of a cut answer is kept; a stopped request is left alone', async () => {
  setAiMode('local')
  const system = 'Reply with JSON only: { "items": ["..."] }'
  useDevice(true, 'Here you are, no list.', '{"items":["a"]}')
  const again = await getClient()?.messages.create(question('doc_rewrite', { system }))
  expect(again).toMatchObject({ content: [{ text: '{"items":["a"]}' }], usage: { input_tokens: 6, output_tokens: 8 } })
  expect(asked[1]?.messages.at(-1)?.content).toContain('That reply was not usable: no JSON object was found.')

  useDevice(true, { text: '{"items":["a","b","c', stopReason: 'max_tokens' }, 'no')
  const saved = await getClient()?.messages.create(question('doc_rewrite', { system }))
  expect(saved?.content).toMatchObject([{ text: '{"items":["a","b"]}' }])

  useDevice(true, 'never JSON')
  const lost = getClient()?.messages.create(question('doc_rewrite', { system })) as Promise<unknown>
  lost.catch(() => {})
  await answerConsent(false)
  await expect(lost).rejects.toThrow('could not write items for this work widget this time. Nothing was sent anywhere.')

  desk.sent.length = 0
  useDevice(true, 'half')
  const control = new AbortController()
  control.abort()
  await getClient()?.messages.create(question('doc_rewrite', { system }), { signal: control.signal })
  expect(asked).toHaveLength(1)
  expect(told('localAi:consentRequest')).toEqual([])
})

test('invented figures are replaced on this device and only pointed out in a cloud answer', async () => {
  setAiMode('local')
  const text = 'Revenue grew 12% to $4.5m. Again 12%.'
  const system = `Write a report.${GROUNDING_RULE}`
  useDevice(true, text)
  const own = await getClient()?.messages.create(question('doc_rewrite', { system }))
  expect(own?.content).toMatchObject([{ text: 'Revenue grew [percentage] to [amount]. Again [percentage].' }])
  expect(asked[0]?.system).not.toContain(GROUNDING_RULE)
  expect(told('localAi:notice')).toHaveLength(1)

  await setSecret('anthropic', 'sk-a')
  server.answer(text)
  const cloud = await getClient()?.messages.create(question('doc_rewrite', { system }))
  expect(cloud?.content).toMatchObject([{ text }])
  expect(told('localAi:grounding')).toMatchObject([
    { path: 'local', repaired: [{ span: '$4.5m' }, { span: '12%' }], flagged: [] },
    { path: 'cloud', repaired: [], flagged: [{ span: '$4.5m' }, { span: '12%' }] },
  ])
})
