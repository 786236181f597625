// Models for work in the background: vectors of meaning, and short questions to what runs on this computer.
export {
  activeEmbedModel,
  backgroundModelAllowed,
  EMBED_BATCH,
  type EmbedKind,
  type EmbedResult,
  embedAs,
  embeddingConfigured,
  embedLocally,
  embedTexts,
  gatedActiveEmbedModel,
  gatedEmbedQueryTagged,
  gatedEmbedTexts,
  type LocalEmbedder,
  localEmbed,
  setBundledEmbedder,
  setLocalRouting,
} from './embed.ts'
export { type LocalModelStatus, localChat, localModelStatus } from './localChat.ts'
