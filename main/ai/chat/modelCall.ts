// One question of the chat to the model, streamed where the route can.
import type { AiMessage, AiRequest } from '../../../shared/ai/messages.ts'
import { type RoutedAiClient, replyText, resolveModel } from '../runtime/index.ts'
import type { PreparedChatCall } from './prepare.ts'

const ANSWER_TOKENS = 16_384
export const LOCAL_GENERATION_BUDGET_MS = 180_000

export const chatBody = ({ system, msgs }: Pick<PreparedChatCall, 'system' | 'msgs'>): AiRequest => ({
  model: resolveModel('chat'),
  max_tokens: ANSWER_TOKENS,
  system,
  messages: msgs,
})

export const messageOf = (fault: unknown): string => (fault instanceof Error && fault.message) || String(fault)
export const isAbort = (fault: unknown): boolean =>
  (fault instanceof Error && (fault.name === 'AbortError' || fault.name === 'APIUserAbortError')) || /aborted/i.test(messageOf(fault))

export interface StreamedAnswer {
  /** null when it was stopped. */
  message: AiMessage | null
  firstTokenMs: number | null
  streamed: boolean
}

/** `stopped` ends the answer early and keeps what has come. */
export async function streamAnswer(
  client: RoutedAiClient,
  body: AiRequest,
  stopped: AbortSignal,
  onText: (piece: string) => void,
): Promise<StreamedAnswer> {
  const start = Date.now()
  let firstTokenMs: number | null = null
  const take = (piece: string) => {
    if (stopped.aborted) return
    firstTokenMs ??= Date.now() - start
    onText(piece)
  }
  const stream = client.messages.stream(body).on('text', take)
  let timer: NodeJS.Timeout | undefined
  let isOver = false
  const ended = new Promise<null>((done) => {
    const end = () => {
      stream.abort()
      done(null)
    }
    if (stopped.aborted) end()
    stopped.addEventListener('abort', end, { once: true })
    if (body.model.startsWith('local:')) {
      timer = setTimeout(() => {
        console.warn(`[chat] on-device generation exceeded ${LOCAL_GENERATION_BUDGET_MS}ms — stopping and keeping what was written`)
        isOver = true
        end()
      }, LOCAL_GENERATION_BUDGET_MS)
    }
  })
  try {
    return { message: await Promise.race([stream.finalMessage(), ended]), firstTokenMs, streamed: true }
  } catch (fault) {
    if (stopped.aborted || isOver || isAbort(fault)) return { message: null, firstTokenMs, streamed: true }
    if (!/streaming is not supported/i.test(messageOf(fault))) throw fault
    const message = await client.messages.create(body, { signal: stopped })
    take(replyText(message))
    return { message, firstTokenMs, streamed: false }
  } finally {
    clearTimeout(timer)
  }
}
