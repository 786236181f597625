// Team chat: conversations, their messages, and what was written and not sent yet.
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { conversationActions } from './conversations.ts'
import { followLine } from './live.ts'
import { messageActions } from './messages.ts'
import { Outbox } from './outbox.ts'
import { type MessagingState, NOTHING } from './state.ts'
import { readUnsent, UnsentKeeper } from './unsent.ts'

/**
 * One for the window, outside the store, because `connect`, `disconnect`, the flush and the
 * subscription below all use it.
 */
const unsent = new UnsentKeeper()
onFlush(() => unsent.save())

export const useMessagingStore = createWindowStore<MessagingState>((set, get) => {
  const outbox = new Outbox(set, get)
  // Ends the handlers of the present session. Null while nobody is connected.
  let unfollow: (() => void) | null = null

  return {
    ...NOTHING,
    activity: [],
    pendingDraft: null,
    landOnMessage: null,
    ...conversationActions(set, get),
    ...messageActions(set, get, outbox),

    // May be called again with the same token. It then does its work only if the account is known
    // by now and the unsent words have not been taken up yet.
    async connect(token) {
      const accountId = useAccountStore.getState().account?.id
      const isNew = get().token !== token
      // After a start without a line the account is known later than the session.
      if (!isNew && (unsent.isBegun || !accountId)) return
      if (isNew) {
        // Has to come before the new token is set, because it clears the token along with
        // everything else. It also removes the old handlers before `followLine` adds new ones.
        get().disconnect()
        set({ token, connected: true })
        unfollow = followLine(set, get, outbox)
      }
      if (accountId) {
        // A failed read becomes null and not an empty result, so `begin` is not called and a later
        // `connect` can try again.
        const kept = await readUnsent(accountId).catch(() => null)
        // During the read another session may have begun, or a second call may have got here
        // first. Going on would add the kept messages twice.
        if (get().token !== token || unsent.isBegun) return
        // Without knowing what was kept, nothing must be written over it.
        if (kept) {
          // Before the update below, since that changes `outgoing` and `drafts` and so calls
          // `unsent.note` through the subscription.
          unsent.begin(accountId)
          // Kept messages go ahead of those written during the read, which preserves their order.
          // For drafts the later spread wins: what was typed meanwhile replaces the kept words of
          // the same place.
          set((state) => ({ outgoing: [...kept.outgoing, ...state.outgoing], drafts: { ...kept.drafts, ...state.drafts } }))
          outbox.sendWaiting()
        }
      }
      await get().refreshConversations()
    },
    // The order matters: `set(NOTHING)` empties `outgoing` and `drafts`, which the subscription
    // passes to `unsent.note`. The keeper is told to end first, so that signing out is not taken
    // for words being thrown away.
    disconnect() {
      unfollow?.()
      unfollow = null
      void unsent.end()
      set(NOTHING)
    },
    setPendingDraft: (pendingDraft) => set({ pendingDraft }),
    keepDraft: (place, text) =>
      set(({ drafts }) => {
        const { [place]: before, ...others } = drafts
        // No draft and an empty one count as the same. The empty update leaves `drafts` the same
        // object, so nothing is noted for saving. Clearing the text removes the entry instead of
        // storing an empty string.
        if ((before ?? '') === text) return {}
        return { drafts: text ? { ...others, [place]: text } : others }
      }),
    closeThread: () => set({ activeThreadId: null }),
    // `at` tells a second jump to the same message from the first. A null id clears the target.
    landOn: (messageId, parentId = null) => set({ landOnMessage: messageId ? { messageId, parentId, at: Date.now() } : null }),
    sendAgain: (id) => outbox.sendAgain(id),
    discard: (id) => outbox.discard(id),
  }
})

useMessagingStore.subscribe((state, before) => {
  // Stands before the early return, because drafts mostly change while the conversations do not.
  // Comparing references is enough, as every change makes a new object.
  if (state.outgoing !== before.outgoing || state.drafts !== before.drafts) unsent.note(state)
  if (state.conversations === before.conversations) return
  const list = state.conversations.map(({ id, title }) => ({ id, label: title || id }))
  // Sent only when the list was replaced. A rejected promise is dropped, so chat goes on without
  // the snapshot.
  void Promise.resolve(api.ai.setConversationSnapshot(list)).catch(() => {})
})

declare global {
  interface Window {
    __zvMessaging?: typeof useMessagingStore
  }
}
// The check lets the module load where there is no window.
if (typeof window !== 'undefined') window.__zvMessaging = useMessagingStore

/** Brings a message of the open conversation into view, in its thread where it stands in one. */
export const jumpToMessage = (messageId: string, parentId: string | null = null): void =>
  useMessagingStore.getState().landOn(messageId, parentId)
