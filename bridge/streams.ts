// Calls whose answer arrives in pieces: each request has an event channel of its own, named after its id.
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
/** The types make the event's payload; whoever serves the assistant narrows them. */
export interface ChatStreamCallbacks {
  onMentions?: (payload: unknown) => void
  onSources?: (payload: unknown) => void
  onReply?: (payload: unknown) => void
  onReplyDelta?: (payload: unknown) => void
  onActivity?: (payload: unknown) => void
  onTool?: (payload: unknown) => void
  onQuestion?: (payload: unknown) => void
  onError?: (payload: unknown) => void
  onComplete?: (payload: unknown) => void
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
  (request: { requestId: string }, callbacks: ChatStreamCallbacks): (() => void) => {
    let settled = false
    // The listener stands before the request goes out, or the first events are lost.
    const remove = link.on(chatStreamChannel(request.requestId), (event) => {
      const { type, payload } = event as StreamEvent
      if (type === 'error' || type === 'complete') settled = true
      const name = Object.hasOwn(callbackOf, type) && callbackOf[type]
      if (name) callbacks[name]?.(payload)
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
  async (question: string, history: unknown[] | null, requestId: string, onDelta: (text: string) => void, openDocument?: object | null) => {
    const remove = link.on(askStreamChannel(requestId), (event) => {
      const { type, payload } = event as StreamEvent
      if (type === 'delta') onDelta(payload as string)
    })
    try {
      return await link.call('workspace:askStream', [question, history, requestId, openDocument])
    } finally {
      remove()
    }
  }
