// The client of the user's Anthropic key. The library is loaded with the first request.
import type Anthropic from '@anthropic-ai/sdk'
import { anthropicAddress } from '../../../shared/ai/addresses.ts'
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import { modelFamily } from '../../../shared/ai/models.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { LocalMessageStream } from './messageStream.ts'
import { Patience } from './patience.ts'
import { errorWithoutKey } from './refusals.ts'
import type { AiClient, CallOptions } from './types.ts'

type Fetch = typeof globalThis.fetch
type Body = Record<string, unknown>

/** The small model thinks before it answers unless told otherwise, which our short questions don't pay for. */
export function withModelDefaults<T extends Body>(body: T): T | (T & { thinking: { type: 'disabled' } }) {
  const { model, thinking } = body
  if (typeof model !== 'string' || thinking !== undefined) return body
  return modelFamily(model) === 'haiku' && /haiku-5/i.test(model) ? { ...body, thinking: { type: 'disabled' } } : body
}

export function rewriteJsonBody(init: RequestInit | undefined, change: (body: Body) => Body): RequestInit | undefined {
  const body = parseJson(init?.body)
  const changed = isObject(body) ? change(body) : body
  if (changed === body) return init
  const headers = new Headers(init?.headers)
  headers.delete('content-length')
  return { ...init, headers, body: JSON.stringify(changed) }
}

export const defaultsFetch =
  (base: Fetch): Fetch =>
  (input, init) => {
    const address = typeof input === 'string' ? input : input instanceof URL ? input.href : input.url
    return base(input, /\/messages(?:\?|$)/.test(address) ? rewriteJsonBody(init, withModelDefaults) : init)
  }

/** Above this the library refuses a request that is not streamed. */
const MOST_AT_ONCE = 21_333

function makeClient(key: string, baseURL: string): AiClient {
  let made: Promise<Anthropic> | null = null
  const library = () => {
    // Looked up at each request: the guard that keeps AI on this device stands in front of the global one.
    const fetch = defaultsFetch((...request) => globalThis.fetch(...request))
    made ??= import('@anthropic-ai/sdk').then(({ default: Client }) => new Client({ apiKey: key, authToken: null, baseURL, fetch }))
    return made
  }
  const refused = (error: unknown): never => {
    throw errorWithoutKey(error, key)
  }
  async function stream(body: AiRequest, { signal, onText }: CallOptions): Promise<AiMessage> {
    const client = await library()
    const patience = new Patience(signal)
    const answer = client.messages.stream(body as Anthropic.MessageStreamParams, { signal: patience.signal })
    answer.on('connect', patience.heard)
    answer.on('streamEvent', patience.heard)
    if (onText) answer.on('text', (piece) => onText(piece))
    const message = (await answer
      .finalMessage()
      .catch((fault: unknown) => refused(patience.faultOf(fault)))
      .finally(() => patience.end())) as AiMessage
    // A connection that closes early leaves half an answer that looks like a whole one.
    if (message.stop_reason === null) throw new Error('The connection to Anthropic broke off before the answer was complete.')
    return message
  }
  return {
    baseURL,
    messages: {
      async create(body, { signal } = {}) {
        if (body.max_tokens > MOST_AT_ONCE) return stream(body, { signal })
        const { messages } = await library()
        return (await messages.create(body as Anthropic.MessageCreateParamsNonStreaming, { signal }).catch(refused)) as AiMessage
      },
      stream: (body) => new LocalMessageStream((signal, onText) => stream(body, { signal, onText })),
    },
  }
}

const clients = new Map<string, AiClient>()
export function getModelClient(key: string): AiClient {
  const address = anthropicAddress(process.env)
  const name = `${address} ${key}`
  const client = clients.get(name) ?? makeClient(key, address)
  clients.set(name, client)
  return client
}
export const invalidateModelClients = (): void => clients.clear()
