// The index of passages: what the workspace says, cut into pieces that a search by words finds.
export { chatTranscriptText } from './chats.ts'
export { DOCUMENT_IS_INDEXED } from './documents.ts'
export { indexFileChunks, sweepFileChunks } from './files.ts'
export { chunkText, contentHash } from './passages.ts'
export { indexIsWritten } from './queue.ts'
export * from './store.ts'
export { sweepChatChunks, sweepDocumentChunks, sweepWidgetChunks } from './sweep.ts'
export { INDEXED_WIDGET_KINDS, widgetChunkSource } from './widgets.ts'
