// For tests: a client that answers from prepared replies and keeps what it was asked.
import type { AiMessage, AiRequest, ReplyBlock, StopReason } from '../../../../shared/ai/messages.ts'
import { replaceClient } from '../client.ts'
import { LocalMessageStream } from '../messageStream.ts'
import type { CallOptions, RoutedAiClient } from '../types.ts'

/** A text, blocks, a fault to fail with, or what makes one of these from the request. */
export type ScriptedReply =
  | string
  | Error
  | { content: ReplyBlock[]; stop_reason?: StopReason; model?: string }
  | ((body: AiRequest) => ScriptedReply | Promise<ScriptedReply>)

export interface ScriptedClient extends RoutedAiClient {
  /** The requests, in order. */
  readonly bodies: AiRequest[]
  /** Replies still to be given. */
  readonly waiting: ScriptedReply[]
}

/** The last reply answers every further request. Streams give their text word by word. */
export function scriptedClient(replies: readonly ScriptedReply[]): ScriptedClient {
  const bodies: AiRequest[] = []
  const waiting = [...replies]
  let last: ScriptedReply | undefined

  async function answer(body: AiRequest, { signal, onText }: CallOptions): Promise<AiMessage> {
    bodies.push(structuredClone(body))
    last = waiting.shift() ?? last
    if (last === undefined) throw new Error('No reply was prepared for this request.')
    let reply = last
    while (typeof reply === 'function') reply = await reply(body)
    if (reply instanceof Error) throw reply
    const given = typeof reply === 'string' ? { content: [{ type: 'text', text: reply } satisfies ReplyBlock] } : reply
    if (onText)
      for (const block of given.content)
        if (block.type === 'text')
          for (const piece of block.text.match(/\s*\S+\s*$|\s*\S+/g) ?? []) {
            await Promise.resolve()
            if (!signal?.aborted) onText(piece)
          }
    if (signal?.aborted) throw new DOMException('This operation was aborted', 'AbortError')
    return {
      id: `scripted_${bodies.length}`,
      type: 'message',
      role: 'assistant',
      model: body.model,
      stop_reason: 'end_turn',
      stop_sequence: null,
      usage: { input_tokens: 10, output_tokens: 20, cache_creation_input_tokens: 0, cache_read_input_tokens: 0 },
      ...given,
    }
  }
  return {
    baseURL: null,
    bodies,
    waiting,
    messages: {
      create: (body, options = {}) => answer(body, options),
      stream: (body) => new LocalMessageStream((signal, onText) => answer(body, { signal, onText })),
    },
  }
}

/** Every feature's `getClient()` gives this client until `end()`. */
export function answerWith(replies: readonly ScriptedReply[]): ScriptedClient & { end(): void } {
  const client = scriptedClient(replies)
  return { ...client, end: replaceClient(client) }
}
