import { afterAll, beforeAll, expect, test } from 'vitest'
import { MODEL_SONNET } from '../../../shared/ai/models.ts'
import { withStop } from '../../platform/contract.ts'
import { getModelClient } from './anthropic.ts'
import { endingWithCall } from './stopping.ts'
import { type ProviderServer, startProviderServer } from './testing/index.ts'

let server: ProviderServer
beforeAll(async () => {
  server = await startProviderServer()
})
afterAll(() => server.end())

const body = { model: MODEL_SONNET, max_tokens: 100, messages: [{ role: 'user' as const, content: 'Write ten slides.' }] }

test.each(['whole', 'streamed'] as const)('calling off a call ends its request to the provider (%s)', async (how) => {
  server.requests.length = 0
  server.answer({ text: 'word '.repeat(3000), delayMs: how === 'whole' ? 60_000 : 0, pieceMs: 5 })
  const call = new AbortController()
  const answer = withStop(call.signal, async () => {
    // As every feature does it: the client is taken, and asked after something else.
    const client = endingWithCall(getModelClient('key'))
    await Promise.resolve()
    return how === 'whole' ? client.messages.create(body) : client.messages.stream(body).finalMessage()
  })
  const failed = expect(answer).rejects.toThrow(/abort/i)
  await expect.poll(() => server.requests.length).toBe(1)
  call.abort()
  await failed
  await expect.poll(() => server.requests[0]?.left).toBe(true)
})
