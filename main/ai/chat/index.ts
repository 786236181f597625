// Conversations with the assistant. Whoever wants one answer without a window calls `sendChat`.
export * from './conversations.ts'
export { type WorkspaceCoverage, workspaceCoverage } from './coverage.ts'
export { describeAction, describeActivity } from './describeAction.ts'
export { type PreparedChatCall, prepareChatCall } from './prepare.ts'
export { readChatRequest } from './readRequest.ts'
export { createChatStreamConsumer } from './streamConsumer.ts'
export { type ChatSink, sendChat, sendChatStream } from './turn.ts'
