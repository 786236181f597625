// Conversations with the assistant.
import { any, boolean, call, nullable, object, optional, type Page, string } from '../family.ts'

export const aiChat = {
  listConversations: call(null),
  getConversation: call([string]),
  createConversation: call([nullable(object)]),
  setConversationMode: call([string, any]),
  setConversationWebSearch: call([string, boolean]),
  appendMessage: call([string, object]),
  setMessageApplied: call([string, string, object]),
  deleteConversation: call([string]),
  linkDesk: call([string, string, optional(boolean)]),
}

declare module '../api.ts' {
  interface Api {
    readonly aiChat: Page<typeof aiChat>
  }
}
