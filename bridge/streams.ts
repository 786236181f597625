// Calls whose answer arrives in pieces: each request has an event channel of its own, named after its id.
import type { ResearchOptions } from '../shared/ai/research.ts'
import type { ChatRequest, ChatStreamPayloads } from '../shared/assistant/types.ts'
import type { WorkspaceAnswer } from '../shared/assistant/workspaceAnswer.ts'
import type { Link } from './family.ts'

export interface StreamEvent {
  type: string
  payload: unknown
}
export const chatStreamChannel = (requestId: string) => `chat:stream:${requestId}`
export const askStreamChannel = (requestId: string) => `workspace:askStream:${requestId}`

export interface StreamFailure {
  ok: false
  error: string
}
/** What each event of a turn carries. */
export interface ChatStreamCallbacks {
  onMentions?: (payload: ChatStreamPayloads['mentions']) => void
  onSources?: (payload: ChatStreamPayloads['sources']) => void
  onReply?: (payload: ChatStreamPayloads['reply']) => void
  /** The whole text so far. */
  onReplyDelta?: (payload: ChatStreamPayloads['reply-delta']) => void
  onActivity?: (payload: ChatStreamPayloads['activity']) => void
  onTool?: (payload: ChatStreamPayloads['tool']) => void
  onQuestion?: (payload: ChatStreamPayloads['question']) => void
  onError?: (payload: ChatStreamPayloads['error']) => void
  onComplete?: (payload: ChatStreamPayloads['complete']) => void
}
const callbackOf: Record<string, keyof ChatStreamCallbacks | undefined> = {
  mentions: 'onMentions',
  sources: 'onSources',
  reply: 'onReply',
  'reply-delta': 'onReplyDelta',
  activity: 'onActivity',
  tool: 'onTool',
  question: 'onQuestion',
  error: 'onError',
  complete: 'onComplete',
}

/** Returns what ends the listening. At most one onError, and none after onComplete. */
export const sendStream =
  (link: Link) =>
  (request: { requestId: string } & Partial<ChatRequest>, callbacks: ChatStreamCallbacks): (() => void) => {
    let settled = false
    // The listener stands before the request goes out, or the first events are lost.
    const remove = link.on(chatStreamChannel(request.requestId), (event) => {
      const { type, payload } = event as StreamEvent
      if (type === 'error' || type === 'complete') settled = true
      const name = Object.hasOwn(callbackOf, type) && callbackOf[type]
      // The core sends each type with its own payload.
      if (name) callbacks[name]?.(payload as never)
    })
    link.call('chat:sendStream', [request]).catch((fault: unknown) => {
      if (settled) return
      settled = true
      const error = (fault instanceof Error && fault.message) || 'The assistant request stopped unexpectedly.'
      callbacks.onError?.({ ok: false, error } satisfies StreamFailure)
    })
    return remove
  }

export const askStream =
  (link: Link) =>
  async (
    question: string,
    history: unknown[] | null,
    requestId: string,
    onDelta: (text: string) => void,
    openDocument?: object | null,
    sources?: ResearchOptions,
  ) => {
    const remove = link.on(askStreamChannel(requestId), (event) => {
      const { type, payload } = event as StreamEvent
      if (type === 'delta') onDelta(payload as string)
    })
    try {
      return (await link.call('workspace:askStream', [question, history, requestId, openDocument, sources])) as WorkspaceAnswer
    } finally {
      remove()
    }
  }
