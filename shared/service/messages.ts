// Team chat: POST /chat/<call> with the arguments as an object answers {`ok`, `result`}.
import type { ChatProposal } from '../assistant/proposals.ts'
import type { InboxItem } from './accounts.ts'

export type AttachmentKind = 'image' | 'video' | 'voice' | 'gif' | 'file' | 'share'
export interface MessageAttachment {
  kind: AttachmentKind
  id: string
  name: string
  mimeType: string
  sizeBytes: number
  durationMs?: number
  /** For a shared desk, folder or file. */
  label?: string
}
export interface TeamMessage {
  id: string
  conversationId: string
  fromAccount: string
  body: string
  attachment: MessageAttachment | null
  parentId: string | null
  replyCount: number
  reactions: { emoji: string; accountIds: string[] }[]
  /** What an AI member proposes to do. */
  proposals: ChatProposal[]
  createdAt: number
  editedAt: number | null
  deletedAt: number | null
}
export interface ConversationMember {
  accountId: string
  handle: string
  firstName: string | null
  lastName: string | null
  name: string
  email: string
  /** An AI member of the organisation. */
  bot?: true
  /** They have closed their account, and get no messages. */
  hasClosed?: true
}
export type ConversationKind = 'dm' | 'space' | 'object'
export interface TeamConversation {
  id: string
  kind: ConversationKind
  title: string
  orgId: string | null
  /** Of a conversation about a desk, a room or a document: what it is about. */
  objectKind: string | null
  objectId: string | null
  visibility: 'open' | 'closed'
  /** Whether the account may remove members and change the visibility. */
  mayManage: boolean
  members: ConversationMember[]
  unreadCount: number
  mentioned: boolean
  notifLevel: 'all' | 'mentions' | 'none'
  lastMessage: TeamMessage | null
  lastMessageAt: number
}
export interface ChannelListing {
  id: string
  title: string
  memberCount: number
  isMember: boolean
}
export interface MessageHit {
  message: TeamMessage
  conversationId: string
  conversationTitle: string
  fromName: string
}
export interface ActivityItem extends MessageHit {
  kind: 'mention' | 'reply' | 'reaction'
  at: number
}
interface BriefingItem {
  conversationId: string
  conversationTitle: string
}
export interface Briefing {
  mentions: (BriefingItem & { messageId: string; fromName: string; excerpt: string })[]
  pendingProposals: (BriefingItem & { messageId: string })[]
  questions: (BriefingItem & { extractId: string; text: string; sourceMessageId?: string })[]
  actions: (BriefingItem & { extractId: string; text: string; sourceMessageId?: string })[]
}
export interface PulseItem {
  id: string
  kind: 'decision' | 'question' | 'action'
  text: string
  status: 'open' | 'resolved'
  sourceMessageId?: string
}
/** `no-org` in a conversation outside organisations, `no-key` without the organisation's key, `failed` when the provider did not answer. */
export type NotAvailable = 'no-key' | 'no-org' | 'failed'
export interface PulseRefreshed {
  available: boolean
  reason?: NotAvailable
  added: number
  items: PulseItem[]
}
export interface RecallAnswer {
  available: boolean
  reason?: NotAvailable
  empty: boolean
  answer: string
  sources: { ref: number; messageId: string; fromName: string; excerpt: string }[]
}
export interface ThreadSummary {
  available: boolean
  reason?: NotAvailable
  summary: string
  sources: RecallAnswer['sources']
}
export interface ChannelSchedule {
  id: string
  instruction: string
  recurrence: 'daily' | 'weekly' | 'monthly'
  nextRunAt: number
  enabled: boolean
}
export interface BotRole {
  id: string
  handle: string
  name: string
  instructions: string
}

interface InConversation {
  conversationId: string
}
interface OfMessage extends InConversation {
  messageId: string
}
interface InOrg {
  orgId: string
}
interface Done {
  ok: boolean
  error?: string
}
/** Each call with its arguments and its `result`. */
export interface ChatCalls {
  listConversations: [Record<never, never>, TeamConversation[]]
  inbox: [Record<never, never>, { items: InboxItem[] }]
  handleExists: [{ handle: string }, boolean]
  startDirectMessage: [{ handle: string }, string | null]
  /** The latest, or the latest before a time. */
  messages: [InConversation & { before?: number; limit?: number }, TeamMessage[]]
  markRead: [InConversation, true]
  sendMessage: [
    InConversation & { text: string; attachment?: MessageAttachment | null; parentId?: string | null; id?: string },
    TeamMessage,
  ]
  addReaction: [OfMessage & { emoji: string }, true]
  removeReaction: [OfMessage & { emoji: string }, true]
  editMessage: [OfMessage & { text: string }, { body: string; editedAt: number }]
  deleteMessage: [OfMessage, true]
  /** Somebody has applied or dismissed it: nobody else need decide. */
  consumeProposal: [OfMessage & { proposalId: string }, true]
  thread: [InConversation & { parentId: string }, TeamMessage[]]
  browseChannels: [InOrg, ChannelListing[]]
  createChannel: [InOrg & { name: string }, string]
  joinChannel: [{ channelId: string }, true]
  objectChannel: [{ objectKind: string; objectId: string; orgId: string | null; memberIds: string[]; title: string }, string]
  archiveObjectChannel: [{ objectKind: string; objectId: string }, true]
  search: [{ query: string }, MessageHit[]]
  pins: [InConversation, TeamMessage[]]
  pin: [OfMessage, true]
  unpin: [OfMessage, true]
  activity: [Record<never, never>, ActivityItem[]]
  notificationLevel: [InConversation & { level: string }, true]
  addMember: [InConversation & { handle: string }, Done]
  removeMember: [InConversation & { accountId: string }, true]
  visibility: [InConversation & { visibility: string }, true]
  inviteContact: [{ email: string }, Done & { status?: 'requested' | 'invited' }]
  acceptContactRequest: [{ requestId: string }, string]
  declineContactRequest: [{ requestId: string }, true]
  clarifyDraft: [InConversation & { text: string }, { text?: string }]
  translateMessage: [OfMessage & { language: string }, { text?: string }]
  /** A path that opens the attachment for a minute, without a session: for programs outside the window. */
  attachmentAddress: [InConversation & { attachmentId: string }, string]
  fetchBriefing: [Record<never, never>, Briefing]
  listPulseItems: [InConversation, PulseItem[]]
  refreshPulse: [InConversation, PulseRefreshed]
  setPulseItemStatus: [InConversation & { itemId: string; status: string }, true]
  deletePulseItem: [InConversation & { itemId: string }, true]
  summariseThread: [InConversation & { parentId: string }, ThreadSummary]
  askRecall: [InConversation & { mode: string; question?: string }, RecallAnswer]
  listSchedules: [InConversation, ChannelSchedule[]]
  createSchedule: [InConversation & { instruction: string; recurrence: string }, ChannelSchedule]
  setScheduleEnabled: [InConversation & { scheduleId: string; enabled: boolean }, true]
  deleteSchedule: [InConversation & { scheduleId: string }, true]
  listBotRoles: [InOrg, BotRole[]]
  createBotRole: [InOrg & { handle: string; name: string; instructions: string }, Done]
  deleteBotRole: [InOrg & { botRoleId: string }, true]
  getAiMemberStatus: [InOrg, { configured: boolean; serverSupported: boolean }]
  saveAiMemberKey: [InOrg & { key: string }, true]
  removeAiMemberKey: [InOrg, true]
}
