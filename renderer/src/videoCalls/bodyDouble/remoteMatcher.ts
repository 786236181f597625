// Finds a partner among all members who look for one, through the account service.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { type OpenSocket, openServiceSocket } from '../../lib/realtime/serviceSocket.ts'
import { type LookRequest, type Matcher, type MatcherEvents, numberOr, textOr } from './matcher.ts'

/**
 * One ping leaves every 25 seconds, from the moment the socket opens until #close clears the
 * timer.
 */
const HEARTBEAT_MS = 25_000
/**
 * Only these codes end the search. An error with another code is logged, and the socket stays
 * open.
 */
const FATAL: ReadonlySet<string> = new Set(['bd_sign_in', 'bd_bad_request'])
export const UNREACHABLE = 'The service that finds a body double could not be reached. Try again in a moment.'

export class RemoteMatcher implements Matcher {
  #socket: OpenSocket | null = null
  #beat: ReturnType<typeof setInterval> | undefined

  /**
   * Resolves once the socket is open and the announcement is sent, not when a partner is found;
   * matches arrive later through events. A search still running is closed first, so one matcher
   * holds at most one socket.
   */
  startLooking(request: LookRequest, events: MatcherEvents): Promise<void> {
    this.#close()
    return new Promise((done, fail) => {
      let isOpen = false
      const socket = openServiceSocket('/body-double', {
        opened: () => {
          isOpen = true
          const { mode, workingOn, handle, token } = request
          this.#send('announce', { mode, workingOn, handle, ...(token && { token }) })
          this.#beat = setInterval(() => this.#send('ping'), HEARTBEAT_MS)
          done()
        },
        // Texts from a socket that #close has let go of, or that a newer search has replaced, are
        // dropped by this comparison.
        text: (text) => this.#socket === socket && this.#take(text, events),
        closed: () => {
          // #close empties the field before it closes the socket, so a close from this side ends
          // here and is not reported as a lost connection.
          if (this.#socket !== socket) return
          this.#close()
          if (isOpen) events.onConnectionLost()
          else fail(new Error(UNREACHABLE))
        },
      })
      // The callbacks above compare with this field and send through it, so it has to be set
      // before the first of them runs.
      this.#socket = socket
    })
  }
  #take(text: string, events: MatcherEvents) {
    const message = parseJson(text)
    if (!isObject(message)) return
    const payload = isObject(message.payload) ? message.payload : {}
    switch (message.type) {
      case 'matched': {
        const partner = isObject(payload.partner) ? payload.partner : {}
        const roomId = isObject(payload.meeting) ? textOr(payload.meeting.roomId, '') : ''
        // Missing fields don't stop a match: a message without a partner still yields the handle
        // 'Somebody', no task and the present time.
        const about = { workingOn: textOr(partner.workingOn, null), joinedAt: numberOr(partner.joinedAt, Date.now()) }
        events.onPartnerMatched({ handle: textOr(partner.handle, 'Somebody'), ...about }, roomId ? { roomId } : null)
        break
      }
      case 'chat': {
        const { id, senderHandle, text: words, ts } = payload
        if (typeof id !== 'string' || typeof words !== 'string') return
        events.onChatMessage({ id, text: words, senderHandle: textOr(senderHandle, ''), ts: numberOr(ts, Date.now()) })
        break
      }
      case 'partnerLeft':
        // Closing comes before the event. If the handler starts a new search at once, that new
        // socket is not the one closed here.
        this.#close()
        events.onPartnerLeft()
        break
      case 'error': {
        const fault = { code: textOr(payload.code, ''), message: textOr(payload.message, UNREACHABLE) }
        if (!FATAL.has(fault.code)) return console.warn('[RemoteMatcher]', fault.code, fault.message)
        this.#close()
        events.onError(fault)
      }
    }
  }
  #send(type: string, payload?: object): void {
    // Without a socket the message is silently dropped; nothing is queued for later.
    this.#socket?.send(JSON.stringify({ type, ...(payload && { payload }) }))
  }
  #close(): void {
    clearInterval(this.#beat)
    const socket = this.#socket
    this.#socket = null
    socket?.close()
  }
  #end(type: 'cancel' | 'end' | 'block'): void {
    // The order matters: after #close there is no socket left to carry the last message.
    this.#send(type)
    this.#close()
  }
  stopLooking = () => this.#end('cancel')
  endSession = () => this.#end('end')
  block = () => this.#end('block')
  sendChat = (text: string) => this.#send('chat', { text })
}
