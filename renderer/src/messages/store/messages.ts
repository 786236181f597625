// What can be done with messages.
import { applyReaction, changeMessage, deletedMessage, joinMessages } from '../../../../shared/messages/merge.ts'
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import { sendTyping } from '../../lib/realtime/socket.ts'
import { personName } from '../../lib/services/personName.ts'
import { keepUnchanged } from '../../lib/storeKit/keepUnchanged.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { checkMeetingBrief } from './briefs.ts'
import type { Outbox } from './outbox.ts'
import { chatResult } from './requests.ts'
import type { Get, MessagingActions, Set as SetState } from './state.ts'

/**
 * The part of the store's actions that `messageActions` has to supply. A name added here without
 * its method fails the type check.
 */
type Actions = Pick<
  MessagingActions,
  | 'setActive'
  | 'openConversation'
  | 'ensureConversationLoaded'
  | 'loadEarlier'
  | 'send'
  | 'sendToConversation'
  | 'sendThreadReply'
  | 'react'
  | 'editMessage'
  | 'deleteMessage'
  | 'consumeProposal'
  | 'openThread'
  | 'loadThread'
  | 'notifyTyping'
  | 'search'
  | 'loadPins'
  | 'pin'
  | 'unpin'
  | 'loadActivity'
>

/**
 * Has to stay well below `TYPING_SHOWS_MS` in live.ts, or the name would vanish on the other side
 * between two signals.
 */
const TYPING_EVERY_MS = 2000
/** Enough for a few screens, so that a conversation shows at once. */
const FIRST_PAGE = 200
const EARLIER_PAGE = 1000

/** What was read anew, with the earlier pages and what has come in the meantime. */
function withHeld(read: readonly TeamMessage[], held: readonly TeamMessage[] = []): readonly TeamMessage[] {
  // Both lists have to run from oldest to newest, because the first and last message read mark the
  // span that the service has just answered for.
  const first = read[0]
  const last = read.at(-1)
  // The service knows of no messages here. Of what is held, only the last ten seconds stay, since
  // those may have arrived while the request was under way.
  if (!first || !last) return held.length ? held.filter(({ createdAt }) => createdAt > Date.now() - 10_000) : read
  const known = new Set(read.map(({ id }) => id))
  // Held messages survive only outside the span that was read. If the answer runs from 100 to 200,
  // held ones from 50 and 250 stay before and after it, while one from 150 that the answer lacks
  // is dropped as no longer there.
  const other = held.filter(({ id }) => !known.has(id))
  return [
    ...other.filter(({ createdAt }) => createdAt < first.createdAt),
    ...read,
    ...other.filter(({ createdAt }) => createdAt > last.createdAt),
  ]
}

/**
 * Requests here take the token first and, where they write a whole answer into the store, mostly
 * compare it again after the wait. `typedAt` lives in this closure and not in the state, so typing
 * causes no update.
 */
export function messageActions(set: SetState, get: Get, outbox: Outbox): Actions {
  let typedAt = 0
  const inConversation = (given?: string) => given ?? get().activeId

  // Reads the end of a conversation and merges it into what is held. It never throws for a
  // refusal: the outcome stands in `loadState`.
  async function load(id: string): Promise<void> {
    const { token, loadState } = get()
    if (!token) return
    // A conversation that is ready does not go back to `loading`, so its messages stay visible
    // while they are refreshed.
    if (loadState[id] !== 'ready') set((state) => ({ loadState: { ...state.loadState, [id]: 'loading' } }))
    const read = await chatResult(token, 'messages', { conversationId: id, limit: FIRST_PAGE })
    // The user may have signed out or changed accounts during the request. The answer then belongs
    // to a session whose data is already cleared, and must not be written into the new one.
    if (get().token !== token) return
    if (!read) {
      // What is there already stays.
      return set((state) => ({ loadState: { ...state.loadState, [id]: state.loadState[id] === 'ready' ? 'ready' : 'failed' } }))
    }
    // What is held is looked up only now, inside the update, because messages may have come over
    // the socket during the request.
    set(({ messagesByConv, loadState: before }) => {
      const held = messagesByConv[id] ?? []
      // Of a long conversation only its end is read anew, and mostly it is known.
      const end = held.slice(-read.length)
      // With 500 held and 200 read, only the last 200 are compared. If `keepUnchanged` hands back
      // that very slice, nothing is new.
      const kept = keepUnchanged(end, read)
      // The second condition makes sure that a conversation without messages still gets its empty
      // list after the first read. When all is known and ready, the update is empty and
      // `messagesByConv` stays the same object.
      const isKnown = kept === end && id in messagesByConv
      return {
        ...(!isKnown && { messagesByConv: { ...messagesByConv, [id]: withHeld(kept, held) } }),
        ...(before[id] !== 'ready' && { loadState: { ...before, [id]: 'ready' } }),
      }
    })
  }

  // Goes over everything held, on each opening, while live.ts does the same for single messages as
  // they arrive. The name is passed as a function, so the member is looked up only if it is asked
  // for.
  function checkBriefs(id: string): void {
    const members = get().conversations.find((one) => one.id === id)?.members ?? []
    for (const message of get().messagesByConv[id] ?? []) {
      checkMeetingBrief(message, () => {
        const sender = members.find(({ accountId }) => accountId === message.fromAccount)
        return (sender && personName(sender)) || 'Someone'
      })
    }
  }

  // The conversation becomes active before its messages are read, so the screen need not wait. An
  // open thread closes only on a change of conversation: `catchUp` opens the same one again and
  // must not close it.
  async function open(id: string): Promise<void> {
    const { token, activeId } = get()
    if (!token) return
    set({ activeId: id, ...(activeId === id ? {} : { activeThreadId: null }) })
    await load(id)
    checkBriefs(id)
  }

  return {
    setActive: open,
    openConversation: open,
    // Loads without making the conversation active. One that failed is tried again; one that is
    // loading is left alone, so there is no second request beside the first.
    async ensureConversationLoaded(id) {
      const state = get().loadState[id]
      if (state !== 'ready' && state !== 'loading') await load(id)
    },
    async loadEarlier(id) {
      const { token, messagesByConv, fromStart } = get()
      const first = messagesByConv[id]?.[0]
      if (!token || !first || fromStart[id]) return false
      // One more millisecond: another message of the same moment may stand on the earlier page.
      const earlier = await chatResult(token, 'messages', { conversationId: id, before: first.createdAt + 1, limit: EARLIER_PAGE })
      // Nothing is written after a failure, and `fromStart` stays unset, so the same page can be
      // asked for again.
      if (!earlier || get().token !== token) return false
      // Taken again after the wait, since the list from before the request may lack messages that
      // have come in since.
      const held = get().messagesByConv[id] ?? []
      const joined = joinMessages(earlier, held)
      // An answer that is not empty proves nothing: with the first held message at 1000 the
      // request says 1001, so that message itself can come back. Only when `joinMessages` returns
      // the same list was nothing added, and then the beginning is reached.
      const isMore = joined !== held
      set((state) => ({
        messagesByConv: { ...state.messagesByConv, [id]: joined },
        ...(isMore ? {} : { fromStart: { ...state.fromStart, [id]: true as const } }),
      }))
      return isMore
    },

    // The answer tells whether the message was put in the outbox, not whether it arrived.
    send(text, attachment = null) {
      const { activeId } = get()
      return activeId !== null && outbox.add({ conversationId: activeId, parentId: null, text, attachment })
    },
    sendToConversation: (conversationId, text, attachment = null) => outbox.add({ conversationId, parentId: null, text, attachment }),
    sendThreadReply(parentId, text, given) {
      const conversationId = inConversation(given)
      return conversationId !== null && outbox.add({ conversationId, parentId, text, attachment: null })
    },

    async react(messageId, emoji, given) {
      const { token, messagesByConv, threadsByParent } = get()
      const conversationId = inConversation(given)
      const accountId = useAccountStore.getState().account?.id
      if (!token || !conversationId || !accountId) return
      // A message can stand in the conversation and in a thread. Each list gives at most one
      // match, and the conversation's copy comes first.
      const held = [messagesByConv[conversationId] ?? [], ...Object.values(threadsByParent)]
      const message = held.flatMap((list) => list.findLast(({ id }) => id === messageId) ?? [])[0]
      if (!message) return
      // The same call adds and removes: if the user's account already stands under this emoji, the
      // reaction is taken away.
      const added = !message.reactions.some((reaction) => reaction.emoji === emoji && reaction.accountIds.includes(accountId))
      const change = { conversationId, messageId, emoji, accountId }
      // Shown before the service answers. If it refuses, the opposite change is applied to the
      // state of that moment, so reactions that others gave meanwhile remain.
      set((state) => applyReaction(state, { ...change, added }))
      const answer = await chatResult(token, added ? 'addReaction' : 'removeReaction', { conversationId, messageId, emoji })
      if (!answer) set((state) => applyReaction(state, { ...change, added: !added }))
    },
    async editMessage(messageId, text, given) {
      const { token } = get()
      const conversationId = inConversation(given)
      // Blank text is no edit. Unlike a reaction, an edit or deletion shows only after the service
      // has agreed, so there is nothing to undo.
      if (!token || !conversationId || !text.trim()) return false
      const edited = await chatResult(token, 'editMessage', { conversationId, messageId, text: text.trim() })
      if (!edited) return false
      const { body, editedAt = Date.now() } = edited
      set((state) => changeMessage(state, { conversationId, messageId }, (message) => ({ ...message, body, editedAt })))
      return true
    },
    async deleteMessage(messageId, given) {
      const { token } = get()
      const conversationId = inConversation(given)
      if (!token || !conversationId || !(await chatResult(token, 'deleteMessage', { conversationId, messageId }))) return false
      set((state) => changeMessage(state, { conversationId, messageId }, (message) => deletedMessage(message, Date.now())))
      void get().refreshConversations()
      return true
    },
    consumeProposal(conversationId, messageId, proposalId) {
      const { token } = get()
      // The proposal goes at once, even without a session, and does not come back if the request
      // fails.
      set((state) =>
        changeMessage(state, { conversationId, messageId }, (message) => ({
          ...message,
          proposals: message.proposals.filter(({ id }) => id !== proposalId),
        })),
      )
      // Nobody else need decide about it.
      if (token) void chatResult(token, 'consumeProposal', { conversationId, messageId, proposalId })
    },

    async openThread(parentId) {
      const { token, activeId } = get()
      if (!token || !activeId) return
      // Set before the replies are read, so the thread can open at once with what is already held.
      set({ activeThreadId: parentId })
      await get().loadThread(activeId, parentId)
    },
    async loadThread(conversationId, parentId) {
      const { token } = get()
      // Without a token this is null and nothing changes. An empty list is still an answer and is
      // stored, replacing the replies held before.
      const replies = token && (await chatResult(token, 'thread', { conversationId, parentId }))
      if (!replies || get().token !== token) return
      set((state) => ({ threadsByParent: { ...state.threadsByParent, [parentId]: replies } }))
    },
    notifyTyping() {
      const { activeId } = get()
      // One clock for all conversations: after a signal at 0, a key press at 1500 sends nothing,
      // even in another conversation, and one at 2000 sends again.
      if (!activeId || Date.now() - typedAt < TYPING_EVERY_MS) return
      typedAt = Date.now()
      sendTyping(activeId)
    },

    async search(query) {
      const { token } = get()
      const words = query.trim()
      // A blank query, a missing session and a failed request all give an empty list, and a blank
      // query asks the service nothing.
      return (token && words && (await chatResult(token, 'search', { query: words }))) || []
    },
    async loadPins(conversationId) {
      const { token } = get()
      // If the request fails, the pins from before stay.
      const pins = token && (await chatResult(token, 'pins', { conversationId }))
      if (pins) set((state) => ({ pinsByConv: { ...state.pinsByConv, [conversationId]: pins } }))
    },
    async pin(conversationId, messageId) {
      const { token } = get()
      // The pins are read again whatever the answer was, so the list shows what the service holds
      // and not what was hoped for. `unpin` does the same.
      if (token) await chatResult(token, 'pin', { conversationId, messageId })
      await get().loadPins(conversationId)
    },
    async unpin(conversationId, messageId) {
      const { token } = get()
      if (token) await chatResult(token, 'unpin', { conversationId, messageId })
      await get().loadPins(conversationId)
    },
    async loadActivity() {
      const { token } = get()
      const activity = token && (await chatResult(token, 'activity', {}))
      // A failed read leaves the earlier activity in place.
      if (activity) set({ activity })
    },
  }
}
