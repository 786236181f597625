// One turn of a conversation with the assistant: prepared, answered, checked.
import type { ChatFailure, ChatRequest, ChatResponse, ChatStreamPayloads, ChatSuccess } from '../../../shared/assistant/types.ts'
import { contextWindowError, groundChatResponse } from '../prompt/index.ts'
import { getClient, NO_ANTHROPIC_KEY, type RoutedAiClient, replyText } from '../runtime/index.ts'
import { failureSentence } from './failures.ts'
import { latestOnly } from './latestOnly.ts'
import { maybeExtractChatMemory } from './memory.ts'
import { chatBody, isAbort, messageOf, streamAnswer } from './modelCall.ts'
import { logSlowRetrieval } from './pools.ts'
import { lastUserText, type PreparedChatCall, prepareChatCall, userTurns } from './prepare.ts'
import { repairMissingActions } from './repair.ts'
import { buildChatResponse, chatGateContext, needsActionRepair, unparseableChatResponse } from './replyChecks.ts'
import { createChatStreamConsumer } from './streamConsumer.ts'

const REFUSED = 'Claude declined this request. Try rephrasing or breaking it into smaller steps.'
/** The whole text goes out each time, so not with every word. */
const DELTA_MS = 40

const failure = (error: string): ChatFailure => ({ ok: false, error })
const NO_CLIENT: ChatFailure = { ok: false, needsApiKey: true, error: NO_ANTHROPIC_KEY }

export function withFitNotice<Response extends ChatResponse>(response: Response, notice: string | null): Response {
  if (!notice || !response.ok) return response
  const { content } = response.message
  return { ...response, message: { ...response.message, content: content ? `${content}\n\n${notice}` : notice } }
}

function refusalOf(stopReason: string | null, request: ChatRequest): string | null {
  if (stopReason === 'refusal') return REFUSED
  return stopReason === 'model_context_window_exceeded' ? contextWindowError(userTurns(request.messages)) : null
}

interface Answer {
  text: string
  stopReason: string | null
  model: string
}
/** The checked answer. After a stop nothing more is asked. */
async function finish(
  client: RoutedAiClient,
  request: ChatRequest,
  prepared: PreparedChatCall,
  { text, stopReason, model }: Answer,
  stopped?: AbortSignal,
): Promise<ChatResponse> {
  const { sources, mentions, groundingSupplied, fitNotice } = prepared
  const gate = { ...chatGateContext(request), stopped: stopped?.aborted }
  let response: ChatResponse | null = buildChatResponse(text, sources, mentions, gate)
  if (response && needsActionRepair(response) && stopReason !== 'aborted' && !stopped?.aborted) {
    response = (await repairMissingActions(client, prepared, text, gate, stopped)) ?? response
  }
  const isData = request.wantsData && stopReason !== 'max_tokens' && /[[{]/.test(text)
  response ??= isData ? stoppedAnswer(text) : unparseableChatResponse(text, stopReason, sources, mentions)
  const asked = { question: lastUserText(request.messages), supplied: groundingSupplied }
  return withFitNotice(groundChatResponse(response, model, asked), fitNotice)
}

export type ChatSink = <Type extends keyof ChatStreamPayloads>(type: Type, payload: ChatStreamPayloads[Type]) => void

const stoppedAnswer = (content = ''): ChatSuccess => ({ ok: true, message: { role: 'assistant', content, ts: Date.now() } })

/** Settles once a turn was stopped, so that nobody waits for slow searches. */
const whenAborted = (signal: AbortSignal): Promise<null> =>
  new Promise((done) => {
    if (signal.aborted) done(null)
    else signal.addEventListener('abort', () => done(null), { once: true })
  })

/** Tells each step; exactly one `error` or `complete` ends the turn. Aborting `stopped` keeps what has been written. */
export async function sendChatStream(request: ChatRequest, tell: ChatSink, stopped = new AbortController().signal): Promise<void> {
  const start = Date.now()
  const deltas = latestOnly<string>(DELTA_MS, (text) => tell('reply-delta', text))
  try {
    const client = getClient()
    if (!client) return tell('error', NO_CLIENT)
    const prepared = await Promise.race([prepareChatCall(request), whenAborted(stopped)])
    if (!prepared || stopped.aborted) return tell('complete', stoppedAnswer())
    tellPrepared(prepared, tell)

    const consumer = createChatStreamConsumer({
      onReplyDelta: deltas.push,
      onReply(text) {
        deltas.end()
        tell('reply', text)
      },
      onTool: (line) => tell('tool', line),
      onActivity: (line) => tell('activity', line),
      onQuestion: (question) => tell('question', question),
    })
    const body = chatBody(prepared)
    const { message, firstTokenMs, streamed } = await streamAnswer(client, body, stopped, consumer.push)
    deltas.end()
    logLatency({ start, prepared, firstTokenMs, streamed, message })
    const refusal = refusalOf(message?.stop_reason ?? null, request)
    if (refusal) return tell('error', failure(refusal))

    let text = ((message && replyText(message)) || consumer.text()).trim()
    if (!message && !text) return tell('complete', stoppedAnswer())
    if (message && !text && !stopped.aborted) text = await askAgain(client, body, message.stop_reason, stopped)
    const answer = { text, stopReason: message ? message.stop_reason : 'aborted', model: message?.model || body.model }
    const response = await finish(client, request, prepared, answer, stopped)
    if (!response.ok) {
      // Stopped before anything readable had come: that is no failure.
      return stopped.aborted ? tell('complete', stoppedAnswer()) : tell('error', response)
    }
    tell('complete', response)
    if (!stopped.aborted) void maybeExtractChatMemory(request, response)
  } catch (fault) {
    deltas.end()
    if (stopped.aborted && isAbort(fault)) tell('complete', stoppedAnswer())
    else tell('error', failure(failureSentence(fault)))
  }
}

function tellPrepared({ mentions, sources, retrievalMs, finds }: PreparedChatCall, tell: ChatSink): void {
  const { searched, timings, semantic, semanticCoverage } = finds
  if (mentions.length) tell('mentions', mentions)
  logSlowRetrieval(retrievalMs, timings)
  tell('sources', {
    sources,
    elapsedMs: retrievalMs,
    searched,
    ...(semantic !== undefined && { semantic }),
    ...(semanticCoverage !== undefined && { semanticCoverage }),
    ...(timings.length && { poolTimings: timings }),
  })
}

/** An empty answer is mostly a hiccup of the provider. */
async function askAgain(
  client: RoutedAiClient,
  body: ReturnType<typeof chatBody>,
  stopReason: string | null,
  stopped: AbortSignal,
): Promise<string> {
  try {
    const message = await client.messages.create(body, { signal: stopped })
    const text = replyText(message).trim()
    console.info(
      `[chat] empty response, retried once — recovered=${text ? 'yes' : 'no'} out=${message.usage.output_tokens} stop=${stopReason}`,
    )
    return text
  } catch (fault) {
    console.warn('[chat] retry after empty response failed:', messageOf(fault))
    return ''
  }
}

interface Latency extends Pick<Awaited<ReturnType<typeof streamAnswer>>, 'firstTokenMs' | 'streamed' | 'message'> {
  start: number
  prepared: PreparedChatCall
}
function logLatency({ start, prepared, firstTokenMs, streamed, message }: Latency): void {
  const total = Date.now() - start
  const usage = message?.usage
  const figures = {
    total: `${total}ms`,
    prepare: `${prepared.retrievalMs}ms`,
    firstToken: `${firstTokenMs ?? -1}ms`,
    generation: `${firstTokenMs === null ? -1 : total - prepared.retrievalMs - firstTokenMs}ms`,
    streamed: streamed ? 'yes' : 'no',
    system: prepared.system.reduce((sum, { text }) => sum + text.length, 0),
    in: usage?.input_tokens ?? 0,
    out: usage?.output_tokens ?? 0,
    cached: usage?.cache_read_input_tokens ?? 0,
    model: message?.model ?? 'none',
  }
  console.info(
    `[ask-latency] ${Object.entries(figures)
      .flatMap(([name, value]) => `${name}=${value}`)
      .join(' ')}`,
  )
}

/** The whole answer at once, for whoever has no window to show it while it grows. */
export async function sendChat(request: ChatRequest): Promise<ChatResponse> {
  try {
    const client = getClient()
    if (!client) return NO_CLIENT
    const prepared = await prepareChatCall(request)
    const message = await client.messages.create(chatBody(prepared))
    const refusal = refusalOf(message.stop_reason, request)
    if (refusal) return failure(refusal)
    const answer = { text: replyText(message, '\n').trim(), stopReason: message.stop_reason, model: message.model }
    const response = await finish(client, request, prepared, answer)
    void maybeExtractChatMemory(request, response)
    return response
  } catch (fault) {
    return failure(failureSentence(fault))
  }
}
