// The widget that keeps the conversation of a desk's people on that desk. Others are pinned there by somebody who is in them.
const AT_ONCE_MS = 10 * 60_000
const startOf = (conversationId: string) => `chat-${conversationId}-`

/** The same for two people who open the chat at the same moment. */
export const deskChatId = (conversationId: string): string => startOf(conversationId) + Math.floor(Date.now() / AT_ONCE_MS)
export const isDeskChat = (widgetId: string, conversationId: string): boolean => widgetId.startsWith(startOf(conversationId))
