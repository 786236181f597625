// The client of the user's OpenAI key. Key and model names are read at every request.

import { setTimeout as pause } from 'node:timers/promises'
import { openAIAddress } from '../../../shared/ai/addresses.ts'
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { OpenAIModels } from '../../../shared/records/settings.ts'
import { LocalMessageStream } from './messageStream.ts'
import { fromOpenAIResponse, openaiModelFor, toOpenAIRequest } from './openaiMessages.ts'
import { Patience } from './patience.ts'
import { hideKey } from './refusals.ts'
import type { AiClient, CallOptions } from './types.ts'

export class OpenAIError extends Error {
  override readonly name = 'OpenAIError'
  readonly status: number
  constructor(status: number, message: string) {
    super(`OpenAI (${status}): ${message}`)
    this.status = status
  }
}
const messageIn = (json: unknown): string | null => {
  const { error } = isObject(json) ? json : {}
  return isObject(error) && typeof error.message === 'string' ? error.message : null
}
export async function failure(response: Response, key: string): Promise<OpenAIError> {
  const text = hideKey(await response.text().catch(() => ''), key)
  return new OpenAIError(response.status, messageIn(parseJson(text)) ?? text.slice(0, 300))
}

async function* linesOf(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of body) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    yield* lines
  }
  // The last line may lack its line break.
  yield rest + decoder.decode()
}

interface ToolCall {
  id: string
  function: { name: string; arguments: string }
}
/** Puts the pieces of a streamed answer together. */
class Collector {
  readonly #calls = new Map<unknown, ToolCall>()
  #text = ''
  #refusal = ''
  #about: Record<string, unknown> = {}
  finished: unknown = null

  add(event: Record<string, unknown>): string {
    for (const key of ['id', 'model', 'usage']) if (event[key]) this.#about[key] = event[key]
    const choice = Array.isArray(event.choices) ? event.choices[0] : null
    if (!isObject(choice)) return ''
    this.finished = choice.finish_reason ?? this.finished
    const delta = isObject(choice.delta) ? choice.delta : {}
    for (const call of Array.isArray(delta.tool_calls) ? delta.tool_calls : []) if (isObject(call)) this.#addCall(call)
    if (typeof delta.refusal === 'string') this.#refusal += delta.refusal
    const piece = typeof delta.content === 'string' ? delta.content : ''
    this.#text += piece
    return piece
  }
  /** Pieces of one call share its index; only the first carries the id. */
  #addCall({ index, id, function: asked }: Record<string, unknown>): void {
    const call = this.#calls.get(index) ?? { id: '', function: { name: '', arguments: '' } }
    this.#calls.set(index, call)
    if (typeof id === 'string' && id) call.id = id
    if (!isObject(asked)) return
    if (typeof asked.name === 'string') call.function.name += asked.name
    if (typeof asked.arguments === 'string') call.function.arguments += asked.arguments
  }
  message(): AiMessage {
    const message = { content: this.#text, refusal: this.#refusal, tool_calls: [...this.#calls.values()] }
    return fromOpenAIResponse({ ...this.#about, choices: [{ message, finish_reason: this.finished }] })
  }
}

const MOST_TRIES = 3
const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 8000
const PASSING = new Set([408, 409, 429])
/** Faults that mostly pass by themselves. An empty account does not fill up in seconds. */
const passes = async (response: Response): Promise<boolean> =>
  response.headers.get('x-should-retry') !== 'false' &&
  (response.status >= 500 || PASSING.has(response.status)) &&
  !/insufficient_quota/.test(
    await response
      .clone()
      .text()
      .catch(() => ''),
  )

/** Tries again as the other provider's library does. */
async function patiently(send: () => Promise<Response>, signal?: AbortSignal): Promise<Response> {
  for (let tries = 1; ; tries++) {
    const answer = await send().catch((fault: unknown) => {
      if (signal?.aborted || tries >= MOST_TRIES) throw fault
      return null
    })
    if (answer && (answer.ok || tries >= MOST_TRIES || !(await passes(answer)))) return answer
    const wished = Number(answer?.headers.get('retry-after')) * 1000
    const wait = wished > 0 ? wished : FIRST_PAUSE_MS * 2 ** (tries - 1)
    // Whoever is asked to wait for minutes had better hear why.
    if (answer && wait > LONGEST_PAUSE_MS) return answer
    await pause(wait, undefined, { signal })
  }
}

interface Needs {
  key(): string | null
  models(): Required<OpenAIModels>
  fetch?: typeof globalThis.fetch
}

export function createOpenAIClient({ key, models, fetch }: Needs): AiClient {
  async function ask(body: AiRequest, stream: boolean, signal?: AbortSignal): Promise<Response> {
    const secret = key()
    if (!secret) throw new Error('No OpenAI API key set. Add one in Settings → AI · API keys.')
    const model = /^(?:gpt|o\d|chatgpt)/.test(body.model) ? body.model : openaiModelFor(body.model, models())
    const request = {
      method: 'POST',
      headers: { authorization: `Bearer ${secret}`, 'content-type': 'application/json' },
      body: JSON.stringify(toOpenAIRequest(body, model, stream)),
      signal,
    }
    const response = await patiently(() => (fetch ?? globalThis.fetch)(`${openAIAddress(process.env)}/chat/completions`, request), signal)
    if (!response.ok) throw await failure(response, secret)
    return response
  }
  async function stream(body: AiRequest, signal: AbortSignal, onText: NonNullable<CallOptions['onText']>): Promise<AiMessage> {
    const patience = new Patience(signal)
    const collected = new Collector()
    let spoke = false
    try {
      const response = await ask(body, true, patience.signal)
      if (!response.body) throw new Error('OpenAI sent no answer.')
      for await (const line of linesOf(response.body)) {
        patience.heard()
        const event = parseJson(/^\s*data:(.*)$/s.exec(line)?.[1])
        if (!isObject(event)) continue
        const fault = messageIn(event)
        if (fault !== null) throw new Error(`OpenAI: ${fault}`)
        const piece = collected.add(event)
        if (!piece) continue
        spoke = true
        onText(piece)
      }
    } catch (error) {
      // What was heard before a stop is kept. Nothing at all would pass for an empty answer.
      if (!signal.aborted || !spoke) throw patience.faultOf(error)
    } finally {
      patience.end()
    }
    if (collected.finished === null && !signal.aborted)
      throw new Error('The connection to OpenAI broke off before the answer was complete.')
    return collected.message()
  }
  return {
    get baseURL() {
      return openAIAddress(process.env)
    },
    messages: {
      create: async (body, { signal } = {}) => fromOpenAIResponse(await (await ask(body, false, signal)).json()),
      stream: (body) => new LocalMessageStream((signal, onText) => stream(body, signal, onText)),
    },
  }
}
