import type { aiChat } from '../../bridge/families/aiChat.ts'
import * as conversations from '../ai/chat/conversations.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof aiChat> = {
  listConversations: conversations.listConversations,
  getConversation: conversations.getConversation,
  createConversation: conversations.createConversation,
  setConversationMode: conversations.setConversationMode,
  setConversationWebSearch: conversations.setConversationWebSearch,
  appendMessage: conversations.appendMessage,
  setMessageApplied: conversations.setMessageApplied,
  deleteConversation: conversations.deleteConversation,
  linkDesk: conversations.linkConversationDesk,
}
