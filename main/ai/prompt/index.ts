// What prompts are made of, for every feature that speaks with a model.
export { makeProposalId } from '../../../shared/assistant/parseReply.ts'
export { deskIdOf } from '../../../shared/assistant/readActions.ts'
export { sectionsToTiptap } from '../../../shared/assistant/richText.ts'
export * from './actionCatalogue.ts'
export { formatActivityForPrompt } from './activityLog.ts'
export { mentionKey, renderAttachmentsFit, renderMentions } from './attachments.ts'
export * from './caching.ts'
export * from './cuts.ts'
export * from './deskIndex.ts'
export { deskTasks } from './deskTasks.ts'
export { planBlock, setConversationSnapshot } from './facts.ts'
export * from './fitSources.ts'
export { ANSWER_GAP, answerRule, groundAnswer, groundChatResponse } from './groundAnswer.ts'
export * from './localWindow.ts'
export { asMaterial, asOneLine } from './material.ts'
export {
  CHAT_IMAGE_TYPES,
  ChatImageError,
  imageBlocks,
  MAX_CHAT_IMAGE_BYTES,
  MAX_CHAT_IMAGES,
  withImages,
  withImagesOnLastUser,
} from './pictures.ts'
export { DEVICE, LENGTH, promptSize, type Ruler } from './promptSize.ts'
export { questionProtocolSection, uiBlocksSection } from './replyProtocols.ts'
export { DATA_RESEARCH_RULE, PROSE_RESEARCH_RULE } from './researchRules.ts'
export { buildSystemPrompt, joinContext, withPriorActions } from './systemPrompt.ts'
export * from './workItemRules.ts'

/** Web pages that a turn of the chat reads in full, what it keeps of each, and how long it waits for all of them. */
export const CHAT_PAGES_READ = 3
export const CHAT_PAGE_CHARS = 3000
export const CHAT_RESEARCH_BUDGET_MS = 12_000
