// Sends what was written, one message after the other in each conversation. What does not arrive stays, also over a restart:
// each message has its id from here, so the service takes a second try for the same one.
import { appendIncomingMessage } from '../../../../shared/messages/merge.ts'
import { newId } from '../../../../shared/newId.ts'
import type { MessageAttachment } from '../../../../shared/service/messages.ts'
import { askChat } from './requests.ts'
import type { Get, Outgoing, Set as SetState } from './state.ts'

export interface Written {
  conversationId: string
  parentId: string | null
  text: string
  attachment: MessageAttachment | null
}

export class Outbox {
  readonly #set: SetState
  readonly #get: Get
  readonly #busy = new Set<string>()
  constructor(set: SetState, get: Get) {
    this.#set = set
    this.#get = get
  }

  /** False: there was nothing to send, or nobody is signed in. */
  add({ text, ...written }: Written): boolean {
    const words = text.trim()
    if (!this.#get().token || (!words && !written.attachment)) return false
    const message: Outgoing = { ...written, id: newId(), text: words, createdAt: Date.now(), state: 'sending' }
    this.#set(({ outgoing }) => ({ outgoing: [...outgoing, message] }))
    void this.#deliver(written.conversationId)
    return true
  }

  sendAgain(id: string): void {
    const message = this.#get().outgoing.find((one) => one.id === id)
    if (!message) return
    // Those behind it waited for the same line.
    this.#mark(({ conversationId, refusal }) => conversationId === message.conversationId && !refusal, 'sending')
    this.#mark((one) => one.id === id, 'sending')
    void this.#deliver(message.conversationId)
  }

  discard(id: string): void {
    this.#set(({ outgoing }) => ({ outgoing: outgoing.filter((one) => one.id !== id) }))
  }

  /** There is a line again. */
  sendWaiting(): void {
    this.#mark(({ refusal }) => !refusal, 'sending')
    for (const id of new Set(this.#get().outgoing.map(({ conversationId }) => conversationId))) void this.#deliver(id)
  }

  #mark(which: (message: Outgoing) => boolean, state: Outgoing['state'], refusal?: string): void {
    this.#set(({ outgoing }) => ({
      outgoing: outgoing.map((message) => (which(message) ? { ...message, state, refusal } : message)),
    }))
  }

  async #deliver(conversationId: string): Promise<void> {
    if (this.#busy.has(conversationId)) return
    this.#busy.add(conversationId)
    try {
      for (;;) {
        const { token, outgoing } = this.#get()
        const next = outgoing.find((one) => one.conversationId === conversationId && one.state === 'sending')
        if (!token || !next) return
        await this.#sendOne(token, next)
      }
    } finally {
      this.#busy.delete(conversationId)
    }
  }

  async #sendOne(token: string, { id, conversationId, parentId, text, attachment }: Outgoing): Promise<void> {
    const answer = await askChat(token, 'sendMessage', { conversationId, text, id, attachment, ...(parentId ? { parentId } : {}) })
    if (this.#get().token !== token) return
    if (answer.ok) {
      this.#set((state) => ({
        ...appendIncomingMessage(state, conversationId, answer.result),
        outgoing: state.outgoing.filter((one) => one.id !== id),
      }))
      void this.#get().refreshConversations()
    } else if (answer.isRefused) this.#mark((one) => one.id === id, 'failed', answer.error)
    // The others would wait as long for the same line, and would overtake this one if it came back meanwhile.
    else this.#mark((one) => one.conversationId === conversationId && !one.refusal, 'failed')
  }
}
