// The client of the user's OpenAI key. Key and model names are read at every request.
import { openAIAddress } from '../../../shared/ai/addresses.ts'
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { OpenAIModels } from '../../../shared/records/settings.ts'
import { LocalMessageStream } from './messageStream.ts'
import { fromOpenAIResponse, openaiModelFor, toOpenAIRequest } from './openaiMessages.ts'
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
    const response = await (fetch ?? globalThis.fetch)(`${openAIAddress(process.env)}/chat/completions`, {
      method: 'POST',
      headers: { authorization: `Bearer ${secret}`, 'content-type': 'application/json' },
      body: JSON.stringify(toOpenAIRequest(body, model, stream)),
      signal,
    })
    if (!response.ok) throw await failure(response, secret)
    return response
  }
  async function stream(body: AiRequest, signal: AbortSignal, onText: NonNullable<CallOptions['onText']>): Promise<AiMessage> {
    const response = await ask(body, true, signal)
    if (!response.body) throw new Error('OpenAI sent no answer.')
    const collected = new Collector()
    try {
      for await (const line of linesOf(response.body)) {
        const event = parseJson(/^\s*data:(.*)$/s.exec(line)?.[1])
        if (!isObject(event)) continue
        const fault = messageIn(event)
        if (fault !== null) throw new Error(`OpenAI: ${fault}`)
        const piece = collected.add(event)
        if (piece) onText(piece)
      }
    } catch (error) {
      if (!signal.aborted) throw error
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
