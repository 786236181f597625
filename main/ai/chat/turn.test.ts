// The whole road of a question: from the page's `api` through the guard to a provider on this computer, and back in events.
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type Api, makeApi } from '../../../bridge/api.ts'
import type { StreamEvent } from '../../../bridge/streams.ts'
import type { ChatRequest, ChatStreamPayloads } from '../../../shared/assistant/types.ts'
import { startCalls } from '../../calls/calls.start.ts'
import { createDocument } from '../../db/documents.ts'
import { createNode, updateNode } from '../../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createKnowledge } from '../../knowledge/entries/index.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../../platform/standIn.ts'
import type { UsageSummary } from '../../upkeep/usage.ts'
import { type ProviderReply, type ProviderServer, startProviderServer } from '../runtime/testing/index.ts'
import { startLocalAi } from '../setup/localAi.start.ts'

let provider: ProviderServer
let workspace: TestDatabase
let core: StandIn
let api: Api
let listeners: Map<string, (event: StreamEvent) => void>

beforeAll(async () => {
  provider = await startProviderServer()
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterAll(async () => {
  vi.restoreAllMocks()
  await provider.end()
})
beforeEach(() => {
  vi.stubEnv('ANTHROPIC_API_KEY', 'key')
  provider.requests.length = 0
  workspace = openTestDatabase()
  core = createStandInPlatform({ folder: workspace.folder })
  listeners = new Map()
  const { bridge } = core
  Object.assign(bridge, {
    send: (_: unknown, channel: string, event: StreamEvent) => listeners.get(channel)?.(structuredClone(event)),
  })
  setPlatform(core)
  startLocalAi()
  startCalls()
  api = makeApi({
    os: 'linux',
    call: (channel, args) => core.call(channel, ...args),
    post: core.post,
    on(channel, run) {
      listeners.set(channel, run)
      return () => void listeners.delete(channel)
    },
  })
})
afterEach(() => {
  vi.unstubAllEnvs()
  workspace.end()
  setPlatform(null)
})

let asked = 0
interface Turn {
  id: string
  events: [keyof ChatStreamPayloads, unknown][]
  ended: Promise<ChatStreamPayloads['complete'] | ChatStreamPayloads['error']>
}
function ask(content: string, more: Partial<ChatRequest> = {}): Turn {
  const id = `chat-${++asked}`
  const events: Turn['events'] = []
  let resolve: (answer: Awaited<Turn['ended']>) => void
  const ended: Turn['ended'] = new Promise((done) => {
    resolve = done
  })
  const note =
    <Type extends keyof ChatStreamPayloads>(type: Type) =>
    (payload: ChatStreamPayloads[Type]) => {
      events.push([type, payload])
      if (type === 'complete' || type === 'error') resolve(payload as Awaited<Turn['ended']>)
    }
  api.chat.sendStream(
    { requestId: id, taskId: null, messages: [{ role: 'user', content, ts: 1 }], supportsQuestions: true, ...more },
    {
      onMentions: note('mentions'),
      onSources: note('sources'),
      onReply: note('reply'),
      onReplyDelta: note('reply-delta'),
      onActivity: note('activity'),
      onTool: note('tool'),
      onQuestion: note('question'),
      onError: note('error'),
      onComplete: note('complete'),
    },
  )
  return { id, events, ended }
}
const sent = () => JSON.stringify(provider.requests.at(-1)?.body)

test('a question streams back with its sources and its actions, and is kept', async () => {
  createKnowledge({ title: 'Opening hours', body: 'The studio opening hours are 9 to 17.' })
  const reply = 'The studio opens at 9 [1], says nobody [7].'
  provider.answer(JSON.stringify({ reply, actions: [{ kind: 'create-todo-list', title: 'Visit', items: ['Ring'] }] }))
  const { events, ended } = ask('What are the studio opening hours?')
  const answer = await ended
  expect(answer).toMatchObject({
    ok: true,
    message: { content: 'The studio opens at 9 [1], says nobody.' },
    sources: [{ n: 1, title: 'Opening hours', docType: 'knowledge' }],
    proposals: [{ kind: 'create-todo-list', title: 'Visit' }],
  })
  const types = events.map(([type]) => type)
  expect(types.filter((type) => type !== 'reply-delta')).toEqual(['sources', 'activity', 'reply', 'tool', 'complete'])
  expect(types).toContain('reply-delta')

  const { id } = await api.aiChat.createConversation({ title: ' Hours ' })
  await api.aiChat.appendMessage(id, { role: 'user', content: 'What are the hours?', ts: 1 })
  if (answer.ok) await api.aiChat.appendMessage(id, { ...answer.message, proposals: answer.proposals, sources: answer.sources })
  expect(await api.aiChat.getConversation(id)).toMatchObject({
    meta: { title: 'Hours', webSearch: false },
    messages: [{ role: 'user' }, { role: 'assistant', proposals: [{ title: 'Visit' }], sources: [{ n: 1 }] }],
  })
})

test('the document on the screen is read before everything else, also where it is long', async () => {
  const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const content = [line('How we fire.'), ...Array.from({ length: 60 }, () => line('Filling. '.repeat(80))), line('Ash comes last.')]
  const { id } = createDocument({ docType: 'doc', title: 'Firing', body: { type: 'doc', content } })
  provider.answer('{"reply":"Ash."}')
  await ask('What about ash?', { open: { kind: 'document', id } }).ended
  const prompt = sent()
  expect(prompt).toContain('The user has opened \\"Firing\\" as the primary reference')
  expect(prompt).toMatch(/document: \\"Firing\\" \(documentId .+How we fire\..+Ash comes last\./)
})

test('with a plan on the screen its days and its order are known', async () => {
  const { id } = createNode({ kind: 'folder', title: 'Wedding', isPlan: true })
  const at = (day: number) => new Date(2027, 2, day).getTime()
  const { id: tarts } = createNode({ kind: 'task', title: 'Bake tarts', parentId: id })
  updateNode(tarts, { planStart: at(11), dueDate: at(13) - 1 })
  provider.answer('{"reply":"On Thursday."}')
  await ask('What happens when?', { open: { kind: 'plan', id } }).ended
  expect(sent()).toContain('- Bake tarts: 2027-03-11 to 2027-03-12 (to do)')
})

test.each([
  ['When did the moon landing happen?', 'On 20 July 1969, when Neil Armstrong walked for 150 minutes.', undefined],
  ['How much does the florist take?', 'Greta Blum takes 77 euros for two bunches.', ['77 euros']],
  ['Who is my florist?', 'It is Greta Blum.', ['Greta Blum']],
])('asked "%s", "%s" is to be checked: %j', async (question, reply, spans) => {
  provider.answer(JSON.stringify({ reply, actions: [] }))
  const answer = await ask(question).ended
  expect('grounding' in answer ? answer.grounding?.flagged.map(({ span }) => span) : undefined).toEqual(spans)
})

test('an answer cut off in its third action gives its text and two actions', async () => {
  const actions = ['A', 'B', 'C'].map((title) => ({ kind: 'create-task', title }))
  const text = JSON.stringify({ reply: 'Three desks.', actions }).slice(0, -6)
  provider.answer({ text, stop: 'length' })
  expect(await ask('Make desks A, B and C').ended).toMatchObject({
    ok: true,
    message: { content: expect.stringMatching(/^Three desks\.\n\nYour request was large, so I set up the first 2 items that fit\./) },
    proposals: [{ title: 'A' }, { title: 'B' }],
  })
})

test('Stop ends the turn with what was written and asks nothing more', async () => {
  provider.answer({ text: `{"reply": "I have created a table. ${'word '.repeat(5000)}", "actions": []}`, pieceMs: 5 })
  const turn = ask('Tell me a lot')
  await vi.waitFor(() => expect(turn.events.at(-1)).toEqual(['reply-delta', expect.stringContaining('a table. word')]))
  expect(await api.chat.cancelStream(turn.id)).toEqual({ ok: true })
  expect(await turn.ended).toMatchObject({ ok: true, message: { content: expect.stringMatching(/^I have created/) } })
  expect(provider.requests).toHaveLength(1)
  await vi.waitFor(async () => expect(await api.chat.cancelStream(turn.id)).toEqual({ ok: false }))
})

test('every answer is counted once, whoever asked, and a stopped one too', async () => {
  const used = async () => {
    const { aiInputTokens, aiOutputTokens, aiCalls } = (await api.ai.collectTelemetry()) as UsageSummary
    return [aiInputTokens, aiOutputTokens, aiCalls]
  }
  provider.answer('{"reply":"Hi."}', '# Fair')
  await ask('Hello').ended
  await api.documents.generate({ docType: 'doc', prompt: 'the fair' })
  expect(await used()).toEqual([14, 10, 2])
  provider.answer({ text: `{"reply": "${'word '.repeat(5000)}"}`, pieceMs: 5 })
  const turn = ask('Tell me a lot')
  await vi.waitFor(() => expect(turn.events.at(-1)?.[0]).toBe('reply-delta'))
  await api.chat.cancelStream(turn.id)
  await turn.ended
  await vi.waitFor(async () => expect((await used())[0]).toBeGreaterThan(1000))
})

test('Stop before the answer began ends it at once and without text', async () => {
  const turn = ask('Tell me')
  await api.chat.cancelStream(turn.id)
  expect(await turn.ended).toMatchObject({ ok: true, message: { content: '' } })
  expect(turn.events.map(([type]) => type)).toEqual(['complete'])
  expect(provider.requests).toHaveLength(0)
})

test.each([
  [
    'a broken connection',
    { text: '{"reply": "One two three four five"}', broken: { after: 3, how: 'early' } },
    /^The connection .* broke off/,
  ],
  ['a torn one', { text: '{"reply": "One two three four five"}', broken: { after: 3, how: 'socket' } }, /^The connection .* broke off/],
  ['a refused key', { status: 401, error: 'invalid x-api-key' }, /^Your Anthropic key was refused\. Check it/],
  ['an empty account', { status: 400, error: 'Your credit balance is too low.' }, /^Your Anthropic key is out of credit\. Add/],
  ['too many questions', { status: 429, error: 'rate_limit_error' }, /^Your Anthropic key has reached its limit for now\. Wait/],
  ['an unknown model', { status: 404, error: 'model: claude-sonnet-5-5' }, /^The model "claude-sonnet-5-5" is not available/],
  ['a provider in trouble', { status: 529, error: 'Overloaded' }, /^The AI provider could not answer right now\./],
  ['a refused request', { status: 400, error: 'prompt is odd' }, /^The AI provider refused this request: prompt is odd\.$/],
] satisfies [string, ProviderReply, RegExp][])('%s is told in a sentence, once', async (_, reply, sentence) => {
  provider.answer(reply)
  const turn = ask('Count')
  expect(await turn.ended).toEqual({ ok: false, error: expect.stringMatching(sentence) })
  expect(turn.events.filter(([type]) => type === 'complete' || type === 'error')).toHaveLength(1)
})

test('a page that loads anew ends its turns', async () => {
  provider.answer({ text: `{"reply": "${'word '.repeat(5000)}"}`, pieceMs: 5 })
  const turn = ask('Tell me a lot')
  await vi.waitFor(() => expect(turn.events.at(-1)?.[0]).toBe('reply-delta'))
  // The real window repeats its "ready" to whoever asks late.
  await core.emit('window.ready')
  await core.emit('window.ready')
  await turn.ended
  await vi.waitFor(() => expect(provider.requests[0]?.left).toBe(true))
})

test('what is marked goes along, and its total is no invention', async () => {
  provider.answer('{"reply": "Together 2,270 euros, and 77 euros for the driver.", "actions": []}')
  const answer = await ask('What do these cost together?', { marked: 'Cells B2:B3\n820\n1450' }).ended
  expect(sent()).toContain('Cells B2:B3\\n820\\n1450')
  expect('grounding' in answer && answer.grounding?.flagged.map(({ span }) => span)).toEqual(['77 euros'])
})

test('AI on this device answers once a model is there', async () => {
  expect(await api.chat.hasApiKey()).toBe(true)
  await api.localAi.setFeatureRoute('assistant', 'local')
  expect(await api.chat.hasApiKey()).toBe(false)
  await api.localAi.setFeatureRoute('assistant', null)
})

test('without a key the user is told where to put one', async () => {
  vi.stubEnv('ANTHROPIC_API_KEY', '')
  expect(await api.chat.hasApiKey()).toBe(false)
  expect(await ask('Hello').ended).toEqual({
    ok: false,
    needsApiKey: true,
    error: 'No Anthropic API key set. Open Settings → AI → API keys and paste your key.',
  })
})

test('a claim without actions is asked for once more, an empty answer too', async () => {
  const claim = { reply: 'I added a table to your desk.', actions: [] }
  provider.answer(
    JSON.stringify(claim),
    JSON.stringify({ reply: 'Here it is.', actions: [{ kind: 'create-table', title: 'T', columns: ['A'] }] }),
  )
  expect(await ask('Add a table').ended).toMatchObject({ message: { content: 'Here it is.' }, proposals: [{ kind: 'create-table' }] })
  provider.answer({ text: '' }, '{"reply":"Late."}')
  expect(await ask('Hello').ended).toMatchObject({ message: { content: 'Late.' } })
  expect(provider.requests).toHaveLength(4)
  provider.answer(JSON.stringify(claim))
  expect(await ask('Add a table').ended).toMatchObject({
    message: { content: expect.stringContaining('**Nothing above was actually created.**') },
  })
})

test('the answer to a question reaches the model with the question, and no blank message', async () => {
  provider.answer('{"reply":"Good."}')
  const question = { prompt: 'Which desk?', options: ['Studio', 'Garden'], allowFreeText: true }
  const messages: ChatRequest['messages'] = [
    { role: 'user', content: 'Add a tracker', ts: 1 },
    { role: 'assistant', content: '', ts: 2, question },
    { role: 'user', content: 'Studio', ts: 3 },
    { role: 'assistant', content: '', ts: 4 },
    { role: 'user', content: 'And quickly', ts: 5 },
  ]
  await ask('', { messages }).ended
  expect(provider.requests[0]?.body.messages).toEqual([
    { role: 'user', content: 'Add a tracker' },
    { role: 'assistant', content: '[question asked this turn: Which desk? Options: Studio | Garden]' },
    { role: 'user', content: 'Studio\n\nAnd quickly' },
  ])
  expect(sent()).toContain('WEB ACCESS: off for this conversation.')
})

test('a picture is still there for the next question, in its own message', async () => {
  provider.answer('{"reply":"Red."}')
  const image = { mediaType: 'image/png', data: 'AAAA' }
  const messages: ChatRequest['messages'] = [
    { role: 'user', content: 'What is this?', ts: 1, images: [image] },
    { role: 'assistant', content: 'A kiln.', ts: 2 },
    { role: 'user', content: 'Which colour?', ts: 3 },
  ]
  await ask('', { messages }).ended
  expect(provider.requests[0]?.body.messages).toEqual([
    {
      role: 'user',
      content: [
        { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } },
        { type: 'text', text: 'What is this?' },
      ],
    },
    { role: 'assistant', content: 'A kiln.' },
    { role: 'user', content: 'Which colour?' },
  ])
})

test('what is open on the desk stands in a question once, and its tasks go along', async () => {
  const desk = await api.nodes.create({ kind: 'task', title: 'Wedding', parentId: null })
  await api.nodes.create({ kind: 'task', title: 'Ring the florist', parentId: desk.id, dueDate: new Date(2026, 4, 9).getTime() } as never)
  const text = 'Greta Blum takes two hundred for the bouquets.'
  const note = await api.widgets.create({ taskId: desk.id, kind: 'note', title: 'Florist', content: text } as never)
  provider.answer('{"reply":"Two hundred."}')
  const attachments = [{ widgetId: note.id, kind: 'note', title: 'Florist', text }]
  await ask('What does Greta Blum take for the bouquets?', { taskId: desk.id, attachments }).ended
  expect(sent().split('two hundred for the bouquets')).toHaveLength(2)
  expect(sent()).toContain('- Ring the florist')
})

test('what the user tells is looked at again only with their leave', async () => {
  const told = 'My florist is Greta Blum, and she wants to be rung in the morning.'
  provider.answer('{"reply":"Good to know."}')
  await ask(told, { includeMemory: true }).ended
  expect(provider.requests).toHaveLength(1)
  await api.privacy.setPrefs({ backgroundAi: true })
  provider.answer('{"reply":"Good."}', '{"facts":[],"preferences":[],"commitments":[]}')
  await ask(told, { includeMemory: true, conversationId: 'c' }).ended
  await vi.waitFor(() => expect(provider.requests).toHaveLength(3))
})

test('a picture that cannot go is refused before anything is sent', async () => {
  const turn = ask('Look', { images: [{ mediaType: 'image/tiff', data: 'AA==' }] })
  expect(await turn.ended).toEqual({ ok: false, error: 'Picture 1 is not a picture the assistant can read (PNG, JPEG, GIF or WebP).' })
  expect(provider.requests).toHaveLength(0)
})
