// What the window knows of the team's conversations.

import type { HeldMessages } from '../../../../shared/messages/merge.ts'
import type { InboxItem } from '../../../../shared/service/accounts.ts'
import type {
  ActivityItem,
  ChannelListing,
  MessageAttachment,
  MessageHit,
  TeamConversation,
  TeamMessage,
} from '../../../../shared/service/messages.ts'

/** A message that the service has not acknowledged. It shows at once and stays until it is sent or thrown away. */
export interface Outgoing {
  id: string
  conversationId: string
  parentId: string | null
  text: string
  attachment: MessageAttachment | null
  createdAt: number
  state: 'sending' | 'failed'
  /** Why the service will not take it; without one it goes out by itself when there is a line. */
  refusal?: string
}
export interface MessagePlace {
  messageId: string
  parentId: string | null
  at: number
}
export interface TypingPerson {
  handle: string
  name: string
  at: number
}
export type Done = { ok: true } | { ok: false; error: string }
export type DoneWithId = { ok: true; id: string } | { ok: false; error: string }

export interface MessagingData extends HeldMessages {
  token: string | null
  connected: boolean
  conversations: readonly TeamConversation[]
  /** `loading` until the list was read once. */
  listState: 'loading' | 'ready' | 'failed'
  /** Of each conversation that was opened. */
  loadState: Readonly<Record<string, 'loading' | 'ready' | 'failed'>>
  /** Nothing is earlier than what is held. */
  fromStart: Readonly<Record<string, true>>
  pinsByConv: Readonly<Record<string, readonly TeamMessage[]>>
  typingByConv: Readonly<Record<string, Readonly<Record<string, TypingPerson>>>>
  unreadTotal: number
  inboxItems: readonly InboxItem[]
  activity: readonly ActivityItem[]
  activeId: string | null
  activeThreadId: string | null
  pendingDraft: { conversationId: string; text: string } | null
  landOnMessage: MessagePlace | null
  outgoing: readonly Outgoing[]
  /** Words that were typed and not sent, by conversation or by the message above a thread. */
  drafts: Readonly<Record<string, string>>
}

export interface MessagingActions {
  connect(token: string): Promise<void>
  disconnect(): void
  refreshConversations(): Promise<void>
  refreshInbox(): Promise<void>
  setPendingDraft(draft: MessagingData['pendingDraft']): void
  keepDraft(place: string, text: string): void
  setActive(id: string): Promise<void>
  openConversation(id: string): Promise<void>
  ensureConversationLoaded(id: string): Promise<void>
  /** False: there is nothing earlier, or it could not be read. */
  loadEarlier(id: string): Promise<boolean>
  /** Makes it or finds it, and opens nothing. */
  startDm(handle: string): Promise<DoneWithId>
  send(text: string, attachment?: MessageAttachment | null): boolean
  sendToConversation(id: string, text: string, attachment?: MessageAttachment | null): boolean
  sendThreadReply(parentId: string, text: string, conversationId?: string): boolean
  sendAgain(id: string): void
  discard(id: string): void
  react(messageId: string, emoji: string, conversationId?: string): Promise<void>
  editMessage(messageId: string, text: string, conversationId?: string): Promise<boolean>
  deleteMessage(messageId: string, conversationId?: string): Promise<boolean>
  consumeProposal(conversationId: string, messageId: string, proposalId: string): void
  openThread(parentId: string): Promise<void>
  loadThread(conversationId: string, parentId: string): Promise<void>
  closeThread(): void
  landOn(messageId: string | null, parentId?: string | null): void
  notifyTyping(): void
  browseChannels(orgId: string): Promise<readonly ChannelListing[]>
  createChannel(orgId: string, name: string): Promise<DoneWithId>
  joinChannel(channelId: string): Promise<void>
  resolveObjectChannel(objectKind: string, objectId: string, title: string, memberIds?: readonly string[]): Promise<string | null>
  archiveObjectChannel(objectKind: string, objectId: string): Promise<void>
  search(query: string): Promise<readonly MessageHit[]>
  loadPins(conversationId: string): Promise<void>
  pin(conversationId: string, messageId: string): Promise<void>
  unpin(conversationId: string, messageId: string): Promise<void>
  loadActivity(): Promise<void>
  setNotif(conversationId: string, level: TeamConversation['notifLevel']): Promise<void>
  addMemberByHandle(conversationId: string, handle: string): Promise<Done>
  removeMember(conversationId: string, accountId: string): Promise<void>
  setVisibility(conversationId: string, visibility: TeamConversation['visibility']): Promise<void>
  inviteContact(email: string): Promise<{ ok: true; status: 'requested' | 'invited' } | { ok: false; error: string }>
  acceptContactRequest(requestId: string): Promise<void>
  declineContactRequest(requestId: string): Promise<void>
  answerOrgInvitation(orgId: string, isWelcome: boolean): Promise<void>
}
export type MessagingState = MessagingData & MessagingActions
export type Set = (part: Partial<MessagingState> | ((state: MessagingState) => Partial<MessagingState>)) => void
export type Get = () => MessagingState

/** What signing out takes away. */
export const NOTHING = {
  token: null,
  connected: false,
  conversations: [],
  listState: 'loading',
  messagesByConv: {},
  loadState: {},
  fromStart: {},
  threadsByParent: {},
  pinsByConv: {},
  typingByConv: {},
  unreadTotal: 0,
  inboxItems: [],
  activeId: null,
  activeThreadId: null,
  outgoing: [],
  drafts: {},
} satisfies Partial<MessagingData>
