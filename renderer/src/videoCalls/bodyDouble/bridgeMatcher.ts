// Pairs windows of this application on one computer, without any service.
import { isObject } from '../../../../shared/records/common.ts'
import { type LookRequest, type Matcher, type MatcherEvents, type Partner, shortId, textOr } from './matcher.ts'

const ANNOUNCE_MS = 1500
const SESSION_ID_LENGTH = 14

export interface DoubleTransport {
  broadcast(message: object): void
  subscribe(take: (message: unknown) => void): void
  close(): void
}
interface Announcement {
  fromHandle: string
  mode: string
  workingOn: string | null
  sessionId: string
  ts: number
}

export class BridgeMatcher implements Matcher {
  readonly #sessionId = shortId(SESSION_ID_LENGTH)
  readonly #open: () => DoubleTransport
  #transport: DoubleTransport | null = null
  #timer: ReturnType<typeof setInterval> | undefined
  readonly #pool = new Map<string, Announcement>()
  #own: Announcement | null = null
  #partner: string | null = null
  #events: MatcherEvents | null = null

  constructor(open: () => DoubleTransport) {
    this.#open = open
  }
  async startLooking({ handle, mode, workingOn }: LookRequest, events: MatcherEvents): Promise<void> {
    this.#clear()
    this.#events = events
    this.#own = { fromHandle: handle, mode, workingOn, sessionId: this.#sessionId, ts: Date.now() }
    this.#transport = this.#open()
    this.#transport.subscribe((message) => this.#take(message))
    const announce = () => this.#own && !this.#partner && this.#say('announce', this.#own)
    announce()
    this.#timer = setInterval(announce, ANNOUNCE_MS)
  }
  #say(type: string, payload: object): void {
    this.#transport?.broadcast({ type, payload })
  }
  #sayTo(toSessionId: string, type: string, more: object = {}): void {
    this.#say(type, { toSessionId, fromSessionId: this.#sessionId, ...more })
  }
  #take(message: unknown) {
    if (!isObject(message) || !isObject(message.payload)) return
    const { payload } = message
    const isForMe = payload.toSessionId === this.#sessionId
    const from = textOr(payload.fromSessionId, '')
    switch (message.type) {
      case 'announce':
        return this.#pooled(payload)
      case 'match-offer':
        return isForMe && from ? this.#offered(from, payload) : undefined
      case 'match-accept':
        if (!isForMe || !from || from === this.#partner) return
        // Somebody else was quicker: without a word that one would sit with nobody.
        if (this.#partner || !this.#own) return this.#sayTo(from, 'end')
        return this.#match(from, payload)
      case 'leave-pool': {
        const sessionId = textOr(payload.sessionId, '')
        this.#pool.delete(sessionId)
        return sessionId && sessionId === this.#partner ? this.#left() : undefined
      }
      case 'chat':
        if (!isForMe || from !== this.#partner || typeof payload.text !== 'string') return
        return this.#events?.onChatMessage({
          id: textOr(payload.id, shortId()),
          senderHandle: textOr(payload.fromHandle, ''),
          text: payload.text,
          ts: Date.now(),
        })
      case 'end':
        if (isForMe && from === this.#partner) this.#left()
    }
  }
  #pooled(payload: Record<string, unknown>): void {
    const { sessionId, ts, mode, fromHandle } = payload
    if (typeof sessionId !== 'string' || sessionId === this.#sessionId || typeof ts !== 'number') return
    const workingOn = textOr(payload.workingOn, null)
    this.#pool.set(sessionId, { sessionId, ts, workingOn, mode: textOr(mode, ''), fromHandle: textOr(fromHandle, '') })
    this.#try()
  }
  #try(): void {
    if (this.#partner || !this.#own) return
    const { mode, fromHandle, workingOn } = this.#own
    const [longest] = [...this.#pool.values()].filter((one) => one.mode === mode).sort((a, b) => a.ts - b.ts)
    if (longest) this.#sayTo(longest.sessionId, 'match-offer', { fromHandle, fromMode: mode, fromWorkingOn: workingOn })
  }
  #offered(from: string, payload: Record<string, unknown>): void {
    if (this.#partner || !this.#own || payload.fromMode !== this.#own.mode) return
    const { fromHandle, workingOn } = this.#own
    this.#sayTo(from, 'match-accept', { fromHandle, fromWorkingOn: workingOn })
    this.#match(from, payload)
  }
  #match(from: string, { fromHandle, fromWorkingOn }: Record<string, unknown>): void {
    this.#partner = from
    const partner: Partner = { handle: textOr(fromHandle, 'Somebody'), workingOn: textOr(fromWorkingOn, null), joinedAt: Date.now() }
    this.#events?.onPartnerMatched(partner, null)
  }
  #left(): void {
    const events = this.#events
    this.#clear()
    events?.onPartnerLeft()
  }
  #clear(): void {
    clearInterval(this.#timer)
    this.#transport?.close()
    this.#transport = null
    this.#pool.clear()
    this.#partner = null
    this.#own = null
    this.#events = null
  }
  stopLooking(): void {
    this.#say('leave-pool', { sessionId: this.#sessionId })
    this.#clear()
  }
  endSession(): void {
    if (this.#partner) this.#sayTo(this.#partner, 'end')
    this.#clear()
  }
  block(): void {
    this.endSession()
  }
  sendChat(text: string): void {
    if (this.#partner && this.#own)
      this.#sayTo(this.#partner, 'chat', { fromHandle: this.#own.fromHandle, text, id: shortId(), ts: Date.now() })
  }
}
