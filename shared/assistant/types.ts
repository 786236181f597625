// What travels between the window and the core in a conversation with the assistant, and what is kept of it.
import type { FindingKind } from '../ai/events.ts'
import type { Mention } from '../mentions/mentions.ts'
import type { ChatUiBlock } from './blocks.ts'
import type { AppliedProposal, ChatProposal } from './proposals.ts'
import type { ChatQuestion } from './questions.ts'

export type { ChatUiBlock } from './blocks.ts'
export type {
  AppliedProposal,
  ChatActionKind,
  ChatProposal,
  ProposalOf,
  ProposalTarget,
  ProposedColumn,
} from './proposals.ts'
export type { ChatQuestion } from './questions.ts'

export type ChatMode = 'chat' | 'discovery'
export type MentionRef = Mention

export interface ChatTurnMessage {
  role: 'user' | 'assistant'
  /** Markdown. */
  content: string
  /** Milliseconds since the epoch. */
  ts: number
  /** What an assistant message proposed. */
  actions?: { kind: string; label?: string }[]
  /** What an assistant message asked: without it the model doesn't know what the user's answer belongs to. */
  question?: ChatQuestion | null
  /** What the user showed with it: a later question may mean them too. */
  images?: ChatImage[]
}
/** The text of something open on the canvas, or of a file attached in the composer. */
export interface ChatAttachment {
  /** A word for the model, such as "PDF". */
  kind: string
  title: string
  text: string
  source?: string | null
  widgetId?: string | null
  /** It fills the user's screen: their "this" means it. */
  isOpen?: true
  /** The user has marked it: "this" means it. */
  isMarked?: true
}
/** What fills the user's screen; the core reads it. */
export interface OpenContent {
  kind: 'document' | 'mail' | 'plan'
  /** Of a message its uid. */
  id: string
}
export interface ChatImage {
  name?: string
  mediaType: string
  /** base64 */
  data: string
}

export interface ChatRequest {
  messages: ChatTurnMessage[]
  /** The open desk. */
  taskId: string | null
  conversationId?: string | null
  mentions?: MentionRef[]
  open?: OpenContent | null
  /** The words or cells that the user has marked on the screen. */
  marked?: string | null
  attachments?: ChatAttachment[]
  pinnedWidgetId?: string | null
  images?: ChatImage[]
  mode?: ChatMode
  webSearch?: boolean
  supportsQuestions?: boolean
  includeMemory?: boolean
  /** The caller reads JSON out of the answer: it comes as it was written. */
  wantsData?: true
}
export interface ChatStreamRequest extends ChatRequest {
  /** Names the turn's event channel. */
  requestId: string
}

/** What the reply cites as [n]. */
export interface CitedSource {
  n: number
  /** The address, for a page of the web. */
  docId: string
  title: string
  /** "web" for a page of the web. */
  docType: string
  snippet: string
}
/** What became of something that the user mentioned. */
export interface MentionReport {
  kind: string
  id: string
  title: string
  /** It reached the model. */
  resolved: boolean
  chars: number
  truncated: boolean
  reason: string | null
}

export interface GroundingSpan {
  span: string
  kind: FindingKind
  confidence: 'high' | 'medium' | 'low'
  reason: string
}
export interface ChatGrounding {
  path: 'local' | 'cloud'
  repaired: GroundingSpan[]
  flagged: GroundingSpan[]
}

export interface ChatSuccess {
  ok: true
  message: { role: 'assistant'; content: string; ts: number }
  proposals?: ChatProposal[]
  sources?: CitedSource[]
  question?: ChatQuestion
  mentions?: MentionReport[]
  blocks?: ChatUiBlock[]
  grounding?: ChatGrounding
}
export interface ChatFailure {
  ok: false
  /** A whole sentence for the user. */
  error: string
  needsApiKey?: true
}
export type ChatResponse = ChatSuccess | ChatFailure

export interface PoolTiming {
  name: string
  ms: number
  /** It ran out of this time. */
  cappedAt?: number
}
export interface SearchedPlaces {
  workspace: boolean
  web: boolean
  /** What was asked of the search engine. */
  query?: string
}
export interface ChatSourcesEvent {
  sources: CitedSource[]
  elapsedMs: number
  semantic?: boolean
  /** 0 to 1 */
  semanticCoverage?: number
  searched: SearchedPlaces
  poolTimings?: PoolTiming[]
}
/** An action that the model writes (activity) or has written (tool), each counted from 0. */
export interface ActionLine {
  index: number
  kind: string
  label: string
}
/** Payloads by type. Exactly one of `error` and `complete` ends each turn. */
export interface ChatStreamPayloads {
  mentions: MentionReport[]
  sources: ChatSourcesEvent
  activity: ActionLine
  /** The whole text so far. */
  'reply-delta': string
  reply: string
  question: ChatQuestion
  tool: ActionLine
  error: ChatFailure
  complete: ChatSuccess
}
export type ChatStreamEvent = {
  [Type in keyof ChatStreamPayloads]: { type: Type; payload: ChatStreamPayloads[Type] }
}[keyof ChatStreamPayloads]

/** What a turn did, while it runs and afterwards. */
export interface TurnTrace {
  status: 'running' | 'done' | 'error'
  startedAt: number
  retrievedAt: number | null
  retrievalMs: number | null
  repliedAt: number | null
  completedAt: number | null
  mentions: MentionReport[]
  sources: CitedSource[]
  semantic: boolean | null
  semanticCoverage: number | null
  searched: SearchedPlaces | null
  poolTimings: PoolTiming[] | null
  tools: ActionLine[]
  activity: ActionLine | null
  error: string | null
}
/** Something mentioned in the composer, with the conversation it belongs to. */
export interface ThreadMention extends MentionRef {
  icon: string
  conversationKey: string
}

/** What a conversation was begun from. */
export interface ChatContext {
  kind: string
  label: string
  title?: string
  icon?: string
  /** The thread it is written in. */
  key?: string
}
export interface ChatConversationMeta {
  id: string
  taskId: string | null
  title: string
  createdAt: number
  updatedAt: number
  context: ChatContext | null
  /** In lists only. */
  messageCount?: number
  /** In lists only: the beginning of the user's first message. */
  preview?: string
  linkedDesks: string[]
  mode: ChatMode
  webSearch: boolean
}
export interface ChatConversationDraft {
  taskId?: string | null
  title?: string
  context?: ChatContext | null
  mode?: ChatMode
  webSearch?: boolean
}
export type StoredChatRole = 'user' | 'assistant' | 'system'
export interface StoredChatMessage {
  id: string
  role: StoredChatRole
  content: string
  ts: number
  proposals: ChatProposal[]
  /** By proposal id. */
  applied: Record<string, AppliedProposal>
  sources: CitedSource[]
  question: ChatQuestion | null
  trace: TurnTrace | null
  mentions: MentionRef[]
  blocks: ChatUiBlock[]
  grounding: ChatGrounding | null
}
export type ChatMessageDraft = Pick<StoredChatMessage, 'role' | 'content' | 'ts'> &
  Partial<Omit<StoredChatMessage, 'id' | 'role' | 'content' | 'ts'>>
export interface StoredConversation {
  meta: ChatConversationMeta
  messages: StoredChatMessage[]
}
