// What comes over the socket into the conversations: messages, edits, reactions, who is typing. It also says when something is read.
import { appendIncomingMessage, applyReaction, changeMessage, deletedMessage } from '../../../../shared/messages/merge.ts'
import { mentionsHandle } from '../../../../shared/people/handles.ts'
import type { TeamConversation, TeamMessage } from '../../../../shared/service/messages.ts'
import type { Person } from '../../../../shared/service/people.ts'
import { postLiveNotification } from '../../lib/notice/liveNotification.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { previewOf } from '../names.ts'
import { checkMeetingBrief } from './briefs.ts'
import type { Outbox } from './outbox.ts'
import { chatResult } from './requests.ts'
import { isBeingRead, onSeen } from './seen.ts'
import type { Get, Set as SetState } from './state.ts'

/**
 * Longer than the 2000 ms that `notifyTyping` leaves between two signals, so the name of someone
 * who types steadily does not blink: with signals at 0, 2000 and 4000, the timer of the first
 * fires at 5000 and finds a newer entry.
 */
const TYPING_SHOWS_MS = 5000

/**
 * Registers its handlers at once and returns the function that removes them. The caller has to
 * keep that function and call it before following again, or each event would be handled twice.
 */
export function followLine(set: SetState, get: Get, outbox: Outbox): () => void {
  function tell(conversation: TeamConversation | undefined, message: TeamMessage): void {
    const { handle } = useAccountStore.getState().account ?? {}
    const isMentioned = mentionsHandle(message.body, handle)
    // A conversation that is not in the list yet counts as `all`. With `mentions` only a message
    // that names the user's handle passes, and with any other level even a mention stays silent.
    const level = conversation?.notifLevel ?? 'all'
    if (level !== 'all' && !(level === 'mentions' && isMentioned)) return
    const member = conversation?.members.find(({ accountId }) => accountId === message.fromAccount)
    const sender = (member && personName(member)) || 'New message'
    const preview = message.body ? previewOf(message) : message.attachment ? 'Shared something' : ''
    postLiveNotification(
      isMentioned ? `${sender} mentioned you` : conversation?.title || sender,
      conversation ? `${sender}: ${preview}` : preview,
      {
        force: isMentioned,
        tag: `msg-${message.conversationId}`,
        // `goMessages` comes first so that the messages view is asked for before the conversation
        // loads. The conversation id comes from the message, so this works for a conversation that
        // was not listed when the message came.
        onClick: () => {
          useViewStore.getState().goMessages()
          void get().openConversation(message.conversationId)
        },
      },
    )
  }

  function takeMessage({ conversationId, message }: { conversationId: string; message: TeamMessage }): void {
    const conversation = get().conversations.find(({ id }) => id === conversationId)
    const isOwn = message.fromAccount === useAccountStore.getState().account?.id
    // Whoever sent the message has stopped typing it. Without this their name would stand beside
    // the finished message until the timer in `takeTyping` runs out.
    const { [message.fromAccount]: _, ...typing } = get().typingByConv[conversationId] ?? {}
    // One update for all of it, so nobody sees the message twice or not at all: as it joins the
    // conversation, the waiting one with the same id leaves `outgoing`. That matters for the
    // user's own message, which may come over the line before the answer to the request that sent
    // it.
    set((state) => ({
      ...appendIncomingMessage(state, conversationId, message),
      typingByConv: { ...state.typingByConv, [conversationId]: typing },
      outgoing: state.outgoing.filter(({ id }) => id !== message.id),
      conversations: state.conversations.map((one) =>
        one.id === conversationId ? { ...one, lastMessage: message, lastMessageAt: message.createdAt } : one,
      ),
    }))
    // What the user wrote, perhaps in another window, needs neither a notice nor marking as read.
    // For others it is one or the other: read if the conversation is before the user's eyes, a
    // notification if not.
    if (!isOwn) {
      const member = conversation?.members.find(({ accountId }) => accountId === message.fromAccount)
      checkMeetingBrief(message, () => (member && personName(member)) || 'Someone')
      if (isBeingRead(conversationId)) void markRead(conversationId)
      else tell(conversation, message)
    }
    // Runs for own messages too. It also covers a conversation that is not listed yet, which the
    // `map` above cannot add.
    void get().refreshConversations()
  }

  async function markRead(conversationId: string): Promise<void> {
    const { token } = get()
    if (!token) return
    // The count goes down before the service is asked. So the change shows at once, and
    // `readWhatIsSeen` running again meanwhile finds 0 and sends no second request. The total is
    // summed anew: with 3 and 2 unread, reading the first leaves 2.
    set(({ conversations }) => {
      const changed = conversations.map((one) => (one.id === conversationId ? { ...one, unreadCount: 0, mentioned: false } : one))
      return { conversations: changed, unreadTotal: changed.reduce((sum, { unreadCount }) => sum + unreadCount, 0) }
    })
    // A refusal comes back as null and is not looked at, so the list is read again either way.
    await chatResult(token, 'markRead', { conversationId })
    await get().refreshConversations()
  }
  // The loop walks the list as it was at the start. `markRead` puts a new array in the store and
  // leaves this one alone, so nothing is skipped.
  function readWhatIsSeen(): void {
    for (const { id, unreadCount } of get().conversations) if (unreadCount > 0 && isBeingRead(id)) void markRead(id)
  }

  function takeTyping(person: Person & { conversationId: string }): void {
    const { conversationId, accountId, handle } = person
    const at = Date.now()
    // An entry sets or renews the person, null takes them out. Both build on the state of that
    // moment, so others who began typing meanwhile are kept.
    const change = (entry: { handle: string; name: string; at: number } | null) =>
      set(({ typingByConv }) => {
        const { [accountId]: _, ...others } = typingByConv[conversationId] ?? {}
        return { typingByConv: { ...typingByConv, [conversationId]: entry ? { ...others, [accountId]: entry } : others } }
      })
    change({ handle, name: personName(person) || handle, at })
    // Every signal starts its own timer, and none is cancelled. Comparing `at` lets only the timer
    // of the latest signal remove the name; the entry may also be gone already, because the
    // message arrived.
    setTimeout(() => {
      if (get().typingByConv[conversationId]?.[accountId]?.at === at) change(null)
    }, TYPING_SHOWS_MS)
  }

  /** What came while there was no line is lost: read the open conversations again. */
  function catchUp(): void {
    // `loadState` is taken before the update below thins it out, because the later question
    // whether the active conversation was ever opened needs the old map.
    const { loadState, activeId, activeThreadId, openConversation, loadThread } = get()
    const listed = get().refreshConversations()
    // Forgets that the other conversations were read, so `ensureConversationLoaded` reads them
    // again when they are next needed. With a and b ready and a active, only a stays. It keeps
    // `ready` so that its messages remain on the screen while they are read anew.
    set(({ loadState: before }) => ({
      loadState: Object.fromEntries(Object.entries(before).filter(([id, state]) => id === activeId && state === 'ready')),
    }))
    const opened = activeId && loadState[activeId] ? openConversation(activeId) : null
    // What came meanwhile into what is on the screen has no socket to say that it was read.
    void Promise.all([listed, opened]).then(readWhatIsSeen)
    if (activeId && activeThreadId) void loadThread(activeId, activeThreadId)
    outbox.sendWaiting()
  }

  // Each registration answers with the function that ends it. Edits, reactions and deletions go
  // through the same merge functions as the user's own actions in `messageActions`.
  const ends = [
    onRealtime('message', takeMessage),
    onRealtime('reaction', (reaction) => set((state) => applyReaction(state, reaction))),
    onRealtime('edited', ({ body, editedAt, ...place }) =>
      set((state) => changeMessage(state, place, (message) => ({ ...message, body, editedAt }))),
    ),
    onRealtime('deleted', (place) => set((state) => changeMessage(state, place, (message) => deletedMessage(message, Date.now())))),
    onRealtime('typing', takeTyping),
    onRealtime('conversations', () => void get().refreshConversations()),
    onRealtime('reconnect', catchUp),
    onSeen(readWhatIsSeen),
  ]
  return () => {
    for (const end of ends) end()
  }
}
