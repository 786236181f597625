import type { chat } from '../../bridge/families/chat.ts'
import { chatStreamChannel } from '../../bridge/streams.ts'
import { isObject } from '../../shared/records/common.ts'
import { readChatRequest, sendChat, sendChatStream } from '../ai/chat/index.ts'
import { getLocalRuntime } from '../ai/device/index.ts'
import { generateProactiveWelcome } from '../ai/features/welcome.ts'
import { effectiveRouteFor, getClient } from '../ai/runtime/index.ts'
import { tellStream } from './events.ts'
import type { Handlers } from './handlers.ts'

/** Turns that can be stopped, by request id. */
const live = new Map<string, AbortController>()

export const handlers: Handlers<typeof chat> = {
  send(request) {
    return sendChat(readChatRequest(request))
  },
  proactiveWelcome: generateProactiveWelcome,
  /** Also with AI on this device: there a model has to be. */
  hasApiKey: () => getClient() !== null && (effectiveRouteFor('assistant') !== 'local' || getLocalRuntime().installed()),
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
    // Once the page is gone or loaded anew, nobody would read the answer that the user pays for. The first "ready" is
    // that of the page which asked.
    let pages = 0
    const removers = [window.on('closed', () => turn.abort()), window.on('ready', () => void (++pages > 1 && turn.abort()))]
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
      for (const remove of removers) remove()
      live.delete(requestId)
    }
  },
}
