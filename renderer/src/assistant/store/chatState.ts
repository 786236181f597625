// What the window knows of the conversations with the assistant.
import type {
  AppliedProposal,
  ChatAttachment,
  ChatContext,
  ChatConversationMeta,
  ChatGrounding,
  ChatImage,
  ChatMode,
  ChatProposal,
  ChatQuestion,
  ChatUiBlock,
  CitedSource,
  MentionRef,
  MentionReport,
  ThreadMention,
  TurnTrace,
} from '../../../../shared/assistant/types.ts'

/** The conversation that is being written before it is stored. */
export const PENDING_THREAD_KEY = ':pending'
/** For callers that name neither a thread nor a desk. */
export const DEFAULT_THREAD_KEY = ':default'
export const MAX_THREAD_MENTIONS = 10

export interface ChatMessage {
  role: 'user' | 'assistant'
  /** Markdown. */
  content: string
  /** Milliseconds; no two messages share one, and everything else about a message is kept under it. */
  ts: number
}
export interface ComposerDocument {
  type: string
  content?: unknown[]
}
export type Disclosure = 'open' | 'closed'
type ByMessage<T> = Readonly<Record<string, T>>
type ByThread<T> = Readonly<Record<string, T>>

export interface SendExtras {
  files?: readonly ChatAttachment[]
  images?: readonly ChatImage[]
  /** What was marked on the screen. */
  marked?: string
  /** In place of those that stand above the composer. */
  mentions?: readonly ThreadMention[]
}

/** What belongs to one message; gone with it. */
export interface MessageMaps {
  proposalsByMessage: ByMessage<readonly ChatProposal[]>
  sourcesByMessage: ByMessage<readonly CitedSource[]>
  groundingByMessage: ByMessage<ChatGrounding>
  blocksByMessage: ByMessage<readonly ChatUiBlock[]>
  traceByMessage: ByMessage<TurnTrace>
  traceDisclosureByMessage: ByMessage<Disclosure>
  questionByMessage: ByMessage<ChatQuestion>
  mentionsByMessage: ByMessage<readonly ThreadMention[]>
  /** Pictures and files that went along: later questions may mean them too. */
  extrasByMessage: ByMessage<SendExtras>
}

export interface ChatState extends MessageMaps {
  messagesByTask: ByThread<readonly ChatMessage[]>
  /** By message and proposal: `appliedKey`. */
  appliedProposals: Readonly<Record<string, AppliedProposal>>
  liveTraceByThread: ByThread<TurnTrace>
  /** Attached in the composer, each with its thread. */
  mentions: readonly ThreadMention[]
  /** By `mentionKey`. */
  mentionResolution: Readonly<Record<string, MentionReport>>
  draftDocByThread: ByThread<ComposerDocument>
  activeConversationId: string | null
  conversations: readonly ChatConversationMeta[]
  /** They could not be read the last time. */
  listFailed: boolean
  creatingConversation: boolean
  messageIdByTs: ByMessage<string>
  pendingContext: ChatContext | null
  pendingMode: ChatMode
  pendingWebSearch: boolean
  sendingByThread: ByThread<true>
  liveRequestByThread: ByThread<string>
  /** Whether anything can answer; null until it was asked. */
  hasApiKey: boolean | null
  recapping: boolean

  conversationKey(): string
  activeMode(): ChatMode
  activeWebSearch(): boolean
  isSending(key: string): boolean
  isAnySending(): boolean
  getMessages(key?: string): readonly ChatMessage[]
  getProposals(ts: number): readonly ChatProposal[]
  setTraceDisclosure(ts: number, state: Disclosure): void
  dismissQuestion(ts: number): void
  setThreadDraft(key: string, document: ComposerDocument | null): void
  setPendingContext(context: ChatContext | null): void
  addMentionRef(mention: ThreadMention): { added: boolean; rejectedForCap: boolean }
  removeMentionRef(key: string, mention: Pick<MentionRef, 'kind' | 'id'>): void
  setMode(mode: ChatMode): void
  setWebSearch(on: boolean): void
  refreshConversations(): Promise<void>
  checkApiKey(): Promise<boolean>
  cancelSend(key?: string): void
  /** `isKept`: for what cannot be had again, as it tells of this moment. */
  pushAssistantMessage(key: string | null, text: string, isKept?: boolean): void
  consumeProposal(ts: number, proposalId: string): void
  newConversation(): void
  openConversation(id: string): Promise<void>
  deleteConversation(id: string): Promise<void>
  linkDesk(conversationId: string, deskId: string, primary?: boolean): Promise<void>
  defaultToDeskConversation(deskId: string): Promise<boolean>
  openDeskConversation(deskId: string): Promise<boolean>
  markProposalApplied(ts: number, proposalId: string, record: AppliedProposal): void
  /** What was applied has been undone. */
  forgetApplied(ts: number, proposalId: string): void
  rewindTo(key: string, index: number): void
  clear(key?: string): void
  /** Settles when the turn has ended. */
  send(deskId: string | null, text: string, key?: string, extras?: SendExtras): Promise<void>
  recap(deskId: string | null): Promise<void>
  sendProactiveWelcome(deskId: string): Promise<void>
}
export type SetChat = (part: Partial<ChatState> | ((state: ChatState) => Partial<ChatState>)) => void
export type GetChat = () => ChatState

export const appliedKey = (ts: number, proposalId: string) => `${ts} ${proposalId}`
export const mentionKey = ({ kind, id }: Pick<MentionRef, 'kind' | 'id'>) => `${kind}:${id}`

let latest = 0
/** The time for a new message: always later than the one before, also within a millisecond. */
export function nextTs(): number {
  latest = Math.max(Date.now(), latest + 1)
  return latest
}
/** New messages come after those read from storage, whatever the clock says. */
export function followTs(ts: number) {
  latest = Math.max(latest, ts)
}

export function without<T>(record: Readonly<Record<string, T>>, key: string): Readonly<Record<string, T>> {
  if (!Object.hasOwn(record, key)) return record
  const { [key]: _, ...rest } = record
  return rest
}
const MAPS = [
  'proposalsByMessage',
  'sourcesByMessage',
  'groundingByMessage',
  'blocksByMessage',
  'traceByMessage',
  'traceDisclosureByMessage',
  'questionByMessage',
  'mentionsByMessage',
  'extrasByMessage',
] as const satisfies readonly (keyof MessageMaps)[]

/** Everything kept about these messages, removed. */
export function forgetMessages(state: ChatState, messages: readonly ChatMessage[]): Partial<ChatState> {
  const keys = new Set(messages.map(({ ts }) => String(ts)))
  const rest = (record: Readonly<Record<string, unknown>>, keyOf = (key: string) => key) =>
    Object.fromEntries(Object.entries(record).filter(([key]) => !keys.has(keyOf(key))))
  return {
    ...Object.fromEntries(MAPS.map((name) => [name, rest(state[name])])),
    appliedProposals: rest(state.appliedProposals, (key) => key.slice(0, key.indexOf(' '))) as ChatState['appliedProposals'],
  }
}
