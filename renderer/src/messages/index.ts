// Team chat for other areas of the window.
export { CompactChatPanel } from './CompactChatPanel.tsx'
/** Team chat for a narrow place; loaded when it is first shown. */
export const loadNarrowMessages = () => import('./NarrowMessages.tsx')
export { MessageComposer } from './composer/MessageComposer.tsx'
export { ConversationMark } from './list/ConversationList.tsx'
export { conversationTitle, memberName, memberOf, otherMember, peopleInTouch, previewOf } from './names.ts'
export { isDeskChat } from './room/deskChat.ts'
export { useMessagingStore } from './store/messagingStore.ts'
export { uploadChatAttachment } from './store/requests.ts'
export { showConversation } from './store/seen.ts'
export { writeTo } from './writeTo.ts'
