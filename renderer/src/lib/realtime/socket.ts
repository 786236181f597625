// The window's one connection to the account service. It stays open while somebody is signed in and comes back by itself.
import { isTalking } from '../peers/talking.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import type { RealtimeHandlers, RealtimeMessage, SentKind } from './frames.ts'
import { dispatch, onRealtime, readFrame, tellOfNewLine, tellRealtime } from './handlers.ts'
import { type OpenSocket, openServiceSocket } from './serviceSocket.ts'

const FIRST_WAIT_MS = 1000
const LONGEST_WAIT_MS = 30_000
/** The others in a meeting soon take somebody for gone. */
const LONGEST_WAIT_TALKING_MS = 3000
const PING_EVERY_MS = 25_000
/** After frames have passed: one that got lost is missed soon. */
const PING_AFTER_MS = 2500
const SIGNED_OUT = 4401
/** Later the others have noticed by themselves. */
const LAST_WORD_MS = 30_000

/** Open: the service has accepted the session. */
export const useRealtimeStore = createWindowStore<{ state: 'closed' | 'connecting' | 'open' }>(() => ({ state: 'closed' }))
onRealtime('reconnect', () => useRealtimeStore.setState({ state: 'open' }))

class Connection {
  token: string | null = null
  #socket: OpenSocket | null = null
  #isOpen = false
  #wait = FIRST_WAIT_MS
  #retry: ReturnType<typeof setTimeout> | undefined
  #pings: ReturnType<typeof setInterval> | undefined
  #soon: ReturnType<typeof setTimeout> | undefined
  /** Frames of this socket, without the pings. */
  #said = 0
  #heard = 0

  connect(token: string): void {
    if (this.#socket && this.token === token) return
    this.drop()
    this.token = token
    this.#open()
  }

  drop(): void {
    this.token = null
    this.#forget()
    clearTimeout(this.#retry)
    this.#retry = undefined
    this.#socket?.close()
    this.#socket = null
    useRealtimeStore.setState({ state: 'closed' })
  }

  send(frame: object): void {
    if (!this.#isOpen) return
    this.#said++
    this.#socket?.send(JSON.stringify(frame))
    this.#pingSoon()
  }
  #ping(): void {
    clearTimeout(this.#soon)
    this.#soon = undefined
    this.#socket?.send(JSON.stringify({ type: 'ping', payload: { said: this.#said } }))
  }
  #pingSoon(): void {
    this.#soon ??= setTimeout(() => this.#ping(), PING_AFTER_MS)
  }

  #take(text: string): void {
    const frame = readFrame(text)
    if (!frame) return
    if (frame.type !== 'pinged') {
      this.#heard++
      this.#pingSoon()
      dispatch(frame)
      return
    }
    const { told, isWhole } = frame.payload
    const isLossy = told !== this.#heard || isWhole === false
    this.#heard = Number(told)
    if (!isLossy) return
    console.warn('[realtime] the line has lost something: what is followed is asked for anew')
    tellOfNewLine()
  }

  #open(): void {
    const { token } = this
    if (!token) return
    useRealtimeStore.setState({ state: 'connecting' })
    this.#socket = openServiceSocket('/ws', {
      opened: () => {
        this.#isOpen = true
        this.#said = 0
        this.#heard = 0
        this.#wait = FIRST_WAIT_MS
        this.send({ type: 'authenticate', payload: { token } })
        this.#pings = setInterval(() => this.#ping(), PING_EVERY_MS)
      },
      text: (text) => this.#take(text),
      closed: (code) => this.#closed(code),
    })
  }

  #closed(code: number): void {
    this.#forget()
    this.#socket = null
    useRealtimeStore.setState({ state: 'closed' })
    if (code === SIGNED_OUT) {
      // Asking again with the same session would be refused for ever.
      this.token = null
      tellRealtime('signedOut')
      return
    }
    if (this.#retry !== undefined) return
    this.#retry = setTimeout(() => {
      this.#retry = undefined
      this.#open()
    }, this.#wait)
    this.#wait = Math.min(this.#wait * 2, isTalking() ? LONGEST_WAIT_TALKING_MS : LONGEST_WAIT_MS)
  }

  #forget(): void {
    this.#isOpen = false
    clearInterval(this.#pings)
    clearTimeout(this.#soon)
    this.#soon = undefined
  }
}

const connection = new Connection()
let endMessages: (() => void) | null = null

/** With the same session it only changes who gets the chat's messages; without a handler the present one stays. */
export function connectRealtime(token: string, onMessage?: RealtimeHandlers['message']): void {
  if (onMessage) {
    endMessages?.()
    endMessages = onRealtime('message', onMessage)
  }
  connection.connect(token)
}

export function disconnectRealtime(): void {
  endMessages?.()
  endMessages = null
  connection.drop()
}

/** Without an open socket the frame is lost: announce again in `reconnect`. */
export function sendRealtimeFrame<Kind extends SentKind>(frame: RealtimeMessage<Kind>): void {
  connection.send(frame)
}
/**
 * For a last word, which nobody would ask for again: it is repeated once when the line has lost something or comes back soon.
 * `isMeant`: it may have been taken back by then.
 */
export function sendLastWord<Kind extends SentKind>(frame: RealtimeMessage<Kind>, isMeant: () => boolean = () => true): void {
  sendRealtimeFrame(frame)
  const end = onRealtime('reconnect', () => {
    stop()
    if (isMeant()) sendRealtimeFrame(frame)
  })
  const timer = setTimeout(() => stop(), LAST_WORD_MS)
  const stop = () => {
    end()
    clearTimeout(timer)
  }
}
export const sendTyping = (conversationId: string): void => sendRealtimeFrame({ type: 'typing', payload: { conversationId } })
export const sendKnock = (accountId: string, note: string): void => sendRealtimeFrame({ type: 'knock', payload: { to: accountId, note } })
