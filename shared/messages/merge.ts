// How the messages that a window holds change when something happens to one of them. All functions leave what they are given as it is.
import type { TeamMessage } from '../service/messages.ts'

export interface HeldMessages {
  /** By conversation: the messages outside threads, oldest first. Only loaded conversations are there. */
  messagesByConv: Readonly<Record<string, readonly TeamMessage[]>>
  /** The replies of each loaded thread, by the message above them. */
  threadsByParent: Readonly<Record<string, readonly TeamMessage[]>>
}

/** At its time, so that all devices show one order; a message that is there already stays once. */
export function insertMessage(list: readonly TeamMessage[], message: TeamMessage): readonly TeamMessage[] {
  let at = list.length
  while (at > 0 && (list[at - 1] as TeamMessage).createdAt > message.createdAt) at--
  // Two that were sent in the same moment can stand in either order.
  for (let near = at - 1; near >= 0 && (list[near] as TeamMessage).createdAt === message.createdAt; near--) {
    if (list[near]?.id === message.id) return list
  }
  return [...list.slice(0, at), message, ...list.slice(at)]
}

/** Earlier and later pages of one conversation as one list. */
export function joinMessages(earlier: readonly TeamMessage[], later: readonly TeamMessage[]): readonly TeamMessage[] {
  const known = new Set(later.map(({ id }) => id))
  const added = earlier.filter(({ id }) => !known.has(id))
  return added.length ? [...added, ...later] : later
}

export function appendIncomingMessage<State extends HeldMessages>(state: State, conversationId: string, message: TeamMessage): State {
  const { messagesByConv, threadsByParent } = state
  const own = messagesByConv[conversationId]
  const { parentId } = message
  if (!parentId) {
    const list = insertMessage(own ?? [], message)
    return list === own ? state : { ...state, messagesByConv: { ...messagesByConv, [conversationId]: list } }
  }
  const thread = threadsByParent[parentId]
  const replies = thread && insertMessage(thread, message)
  if (thread && replies === thread) return state
  return {
    ...state,
    threadsByParent: replies ? { ...threadsByParent, [parentId]: replies } : threadsByParent,
    messagesByConv: own
      ? {
          ...messagesByConv,
          [conversationId]: changeOne(own, parentId, (above) => ({ ...above, replyCount: (above.replyCount ?? 0) + 1 })),
        }
      : messagesByConv,
  }
}

function changeOne(list: readonly TeamMessage[], id: string, change: (message: TeamMessage) => TeamMessage): readonly TeamMessage[] {
  const at = list.findLastIndex((message) => message.id === id)
  const found = list[at]
  return found ? list.with(at, change(found)) : list
}

/** In the conversation and in whichever thread holds it. */
export function changeMessage<State extends HeldMessages>(
  state: State,
  { conversationId, messageId }: { conversationId: string; messageId: string },
  change: (message: TeamMessage) => TeamMessage,
): State {
  const own = state.messagesByConv[conversationId]
  const list = own && changeOne(own, messageId, change)
  const thread = Object.entries(state.threadsByParent).find(([, replies]) => replies.some(({ id }) => id === messageId))
  return {
    ...state,
    messagesByConv: list && list !== own ? { ...state.messagesByConv, [conversationId]: list } : state.messagesByConv,
    threadsByParent: thread ? { ...state.threadsByParent, [thread[0]]: changeOne(thread[1], messageId, change) } : state.threadsByParent,
  }
}

export interface ReactionChange {
  conversationId: string
  messageId: string
  emoji: string
  accountId: string
  added: boolean
}

export const applyReaction = <State extends HeldMessages>(state: State, reaction: ReactionChange): State =>
  changeMessage(state, reaction, (message) => ({ ...message, reactions: changedReactions(message.reactions ?? [], reaction) }))

function changedReactions(before: TeamMessage['reactions'], { emoji, accountId, added }: ReactionChange): TeamMessage['reactions'] {
  const isKnown = before.some((reaction) => reaction.emoji === emoji)
  const all = isKnown || !added ? before : [...before, { emoji, accountIds: [] }]
  return all
    .map((reaction) => {
      if (reaction.emoji !== emoji) return reaction
      const others = reaction.accountIds.filter((id) => id !== accountId)
      if (!added) return { emoji, accountIds: others }
      return reaction.accountIds.includes(accountId) ? reaction : { emoji, accountIds: [...others, accountId] }
    })
    .filter(({ accountIds }) => accountIds.length)
}

export const deletedMessage = (message: TeamMessage, deletedAt: number): TeamMessage => ({
  ...message,
  body: '',
  attachment: null,
  proposals: [],
  deletedAt,
})
