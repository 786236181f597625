import type { chat } from '../../bridge/families/chat.ts'
import { chatStreamChannel } from '../../bridge/streams.ts'
import { isObject } from '../../shared/records/common.ts'
import { readChatRequest, sendChat, sendChatStream } from '../ai/chat/index.ts'
import { getClient } from '../ai/runtime/index.ts'
import { tellStream } from './events.ts'
import type { Handlers } from './handlers.ts'

/** Turns that can be stopped, by request id. */
const live = new Map<string, AbortController>()

export const handlers: Omit<Handlers<typeof chat>, 'proactiveWelcome'> = {
  send: (request) => sendChat(readChatRequest(request)),
  hasApiKey: () => getClient() !== null,
  cancelStream(requestId) {
    const turn = live.get(requestId)
    turn?.abort()
    return { ok: turn !== undefined }
  },
  async sendStream(request) {
    const requestId = isObject(request) && typeof request.requestId === 'string' ? request.requestId : ''
    if (!requestId || live.has(requestId)) throw new Error('This question could not be told from another one. Please ask again.')
    const { window } = this
    const turn = new AbortController()
    live.set(requestId, turn)
    // Nobody would read the answer that the user pays for.
    const remove = window.on('closed', () => turn.abort())
    try {
      await sendChatStream(
        readChatRequest(request),
        (type, payload) => {
          if (window.gone) turn.abort()
          tellStream(window, chatStreamChannel(requestId), { type, payload })
        },
        turn.signal,
      )
      return { ok: true }
    } finally {
      remove()
      live.delete(requestId)
    }
  },
}
