import { inspect } from 'node:util'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { type AiRequest, replyText } from '../../../shared/ai/messages.ts'
import { DEFAULT_OPENAI_MODELS, MODEL_HAIKU, MODEL_SONNET } from '../../../shared/ai/models.ts'
import { defaultsFetch, getModelClient } from './anthropic.ts'
import { createOpenAIClient } from './openai.ts'
import { fromOpenAIResponse, toOpenAIRequest } from './openaiMessages.ts'
import { type ProviderServer, startProviderServer } from './testing/index.ts'
import type { AiClient } from './types.ts'

let server: ProviderServer
beforeAll(async () => {
  server = await startProviderServer()
})
afterAll(() => server.end())
beforeEach(() => {
  server.requests.length = 0
})

const clients: [string, () => AiClient][] = [
  ['Anthropic', () => getModelClient('key-a')],
  ['OpenAI', () => createOpenAIClient({ key: () => 'key-o', models: () => DEFAULT_OPENAI_MODELS })],
]
const question = (more: Partial<AiRequest> = {}): AiRequest => ({
  model: MODEL_SONNET,
  max_tokens: 100,
  messages: [{ role: 'user', content: 'Say something.' }],
  ...more,
})

describe.each(clients)('%s', (_, makeClient) => {
  test('a whole answer, a streamed one and one that uses a tool', async () => {
    const client = makeClient()
    const tool = { name: 'find', input: { text: 'boat' } }
    server.answer('One two three.', 'Four five six.', { text: 'I look.', tool })
    expect(replyText(await client.messages.create(question()))).toBe('One two three.')
    const pieces: string[] = []
    const stream = client.messages.stream(question()).on('text', (piece) => pieces.push(piece))
    const message = await stream.finalMessage()
    expect(pieces).toEqual(['Four', ' five', ' six.'])
    expect(replyText(message)).toBe('Four five six.')
    expect(message).toMatchObject({ stop_reason: 'end_turn', usage: { input_tokens: 7, output_tokens: 5 } })
    const answer = await client.messages.create(question({ tools: [{ name: 'find', input_schema: { type: 'object' } }] }))
    expect(answer.stop_reason).toBe('tool_use')
    expect(answer.content[1]).toMatchObject({ type: 'tool_use', id: 'tool_1', ...tool })
  })

  test.each(['socket', 'early', 'event'] as const)('half an answer is never reported as a whole one (%s)', async (how) => {
    server.answer({ text: 'One two three four.', broken: { after: 2, how } })
    const pieces: string[] = []
    const stream = makeClient().messages.stream(question())
    stream.on('text', (piece) => pieces.push(piece))
    await expect(stream.finalMessage()).rejects.toThrow()
    // Node drops what stood right before a broken connection.
    if (how !== 'socket') expect(pieces.join('')).toBe('One two')
  })

  test('stopping leaves the provider alone at once', async () => {
    server.answer({ text: 'word '.repeat(2000), pieceMs: 5 })
    const stream = makeClient().messages.stream(question())
    await new Promise<void>((heard) => stream.on('text', () => heard()))
    stream.abort()
    await stream.finalMessage().catch(() => {})
    await expect.poll(() => server.requests[0]?.left).toBe(true)

    server.answer({ delayMs: 10_000 })
    const control = new AbortController()
    const waiting = makeClient().messages.create(question(), { signal: control.signal })
    await expect.poll(() => server.requests.length).toBe(2)
    control.abort()
    await expect(waiting).rejects.toThrow(/abort/i)

    const silent = makeClient().messages.stream(question())
    await expect.poll(() => server.requests.length).toBe(3)
    silent.abort()
    await expect(silent.finalMessage()).rejects.toThrow(/abort/i)
  })

  test('a refusal says what the provider said', async () => {
    server.answer({ status: 401, error: 'invalid key key-a key-o' })
    const refusal = await makeClient()
      .messages.create(question())
      .catch((error) => error)
    expect(refusal).toMatchObject({ status: 401, message: /invalid key .*…/ })
    expect(inspect(refusal)).not.toContain(server.requests[0]?.key)
    await expect(makeClient().messages.stream(question()).finalMessage()).rejects.toMatchObject({ status: 401 })
  })
})

test('the small model does not think before short answers, unless it was asked to', async () => {
  server.answer('Yes.')
  const client = getModelClient('key-a')
  await client.messages.create(question({ model: MODEL_HAIKU }))
  await client.messages.create(question({ model: MODEL_HAIKU, thinking: { type: 'enabled', budget_tokens: 1024 } }))
  await client.messages.create(question())
  expect(server.requests.map(({ body }) => body.thinking)).toEqual([
    { type: 'disabled' },
    { type: 'enabled', budget_tokens: 1024 },
    undefined,
  ])
  const sent: (RequestInit | undefined)[] = []
  const send = defaultsFetch(async (_, init) => {
    sent.push(init)
    return new Response()
  })
  const init = { method: 'POST', headers: { 'content-length': '9' }, body: JSON.stringify({ model: MODEL_HAIKU }) }
  await send('https://api.anthropic.com/v1/messages?beta=true', init)
  await send('https://api.anthropic.com/v1/messages/count_tokens', init)
  expect(new Headers(sent[0]?.headers).has('content-length')).toBe(false)
  expect(sent[1]).toBe(init)
})

test('an answer too long for one piece is streamed behind the scenes', async () => {
  server.answer('Long.')
  expect(replyText(await getModelClient('key-a').messages.create(question({ max_tokens: 128_000 })))).toBe('Long.')
  expect(server.requests[0]?.body.stream).toBe(true)
})

test('a conversation with tools and pictures in the words of the other provider', () => {
  const request = toOpenAIRequest(
    question({
      system: [{ type: 'text', text: 'Reply with a JSON object.' }],
      messages: [
        { role: 'user', content: [{ type: 'text', text: 'Look' }] },
        { role: 'assistant', content: [{ type: 'tool_use', id: 't1', name: 'find', input: { q: 1 } }] },
        {
          role: 'user',
          content: [
            { type: 'tool_result', tool_use_id: 't1', content: [{ type: 'text', text: 'found' }] },
            { type: 'text', text: 'And this?' },
            { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } },
          ],
        },
      ],
    }),
    'gpt-x',
    false,
  )
  expect(request).toEqual({
    model: 'gpt-x',
    max_completion_tokens: 100,
    response_format: { type: 'json_object' },
    messages: [
      { role: 'system', content: 'Reply with a JSON object.' },
      { role: 'user', content: 'Look' },
      {
        role: 'assistant',
        content: null,
        tool_calls: [{ id: 't1', type: 'function', function: { name: 'find', arguments: '{"q":1}' } }],
      },
      { role: 'tool', tool_call_id: 't1', content: 'found' },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'And this?' },
          { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } },
        ],
      },
    ],
  })
})

test.each([
  [{ message: { content: 'Half' }, finish_reason: 'length' }, 'max_tokens', [{ type: 'text', text: 'Half', citations: null }]],
  [{ message: { refusal: 'No.' }, finish_reason: 'stop' }, 'refusal', [{ type: 'text', text: 'No.', citations: null }]],
  [
    { message: { tool_calls: [{ id: 'a', function: { name: 'f', arguments: '{"broken' } }] }, finish_reason: 'tool_calls' },
    'tool_use',
    [{ type: 'tool_use', id: 'a', name: 'f', input: {} }],
  ],
])('reads %j', (choice, stop, content) => {
  expect(fromOpenAIResponse({ choices: [choice] })).toMatchObject({ stop_reason: stop, content })
})
