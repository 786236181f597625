// Conversations with the assistant.
import type {
  AppliedProposal,
  ChatConversationDraft,
  ChatConversationMeta,
  ChatMessageDraft,
  ChatMode,
  StoredChatMessage,
  StoredConversation,
} from '../../shared/assistant/types.ts'
import { any, boolean, call, nullable, object, optional, type Page, string } from '../family.ts'

export const aiChat = {
  /** The latest first. */
  listConversations: call<() => ChatConversationMeta[]>(null),
  getConversation: call<(id: string) => StoredConversation | null>([string]),
  createConversation: call<(draft: ChatConversationDraft | null) => ChatConversationMeta>([nullable(object)]),
  setConversationMode: call<(id: string, mode: ChatMode) => void>([string, any]),
  setConversationWebSearch: call<(id: string, on: boolean) => void>([string, boolean]),
  appendMessage: call<(conversationId: string, message: ChatMessageDraft) => StoredChatMessage>([string, object]),
  /** By proposal id. */
  setMessageApplied: call<(conversationId: string, messageId: string, applied: Record<string, AppliedProposal>) => void>([
    string,
    string,
    object,
  ]),
  deleteConversation: call<(id: string) => void>([string]),
  /** The linked desks, the primary one first; null when there is no such conversation. */
  linkDesk: call<(id: string, deskId: string, primary?: boolean) => string[] | null>([string, string, optional(boolean)]),
}

declare module '../api.ts' {
  interface Api {
    readonly aiChat: Page<typeof aiChat>
  }
}
