// What AI does here, in eight groups that the user can steer, and the purposes that requests name.
import { MODEL_HAIKU, MODEL_OPUS, MODEL_SONNET } from './models.ts'

export const AI_FEATURES = ['assistant', 'build', 'office', 'writing', 'summaries', 'background', 'agents', 'media'] as const
export type AiFeature = (typeof AI_FEATURES)[number]
export const isAiFeature = (value: unknown): value is AiFeature => AI_FEATURES.some((feature) => feature === value)

export const AI_FEATURE_COPY: Record<AiFeature, { label: string; covers: string }> = {
  assistant: {
    label: 'OmbrixAssist and OmbrixBrain answers',
    covers: 'Questions about your desks and documents, proposed work widgets and tasks, command bar',
  },
  build: { label: 'Build with AI', covers: 'Setting up a desk with work widgets, smart stacks, custom work widgets' },
  office: {
    label: 'OmbrixWrite, OmbrixCells and OmbrixDeck generation',
    covers: 'Creating a document, sheet, deck, diagram or design from a prompt; sheet columns, fills and formulas',
  },
  writing: {
    label: 'Writing and rewriting',
    covers: 'Drafting, rewriting a selection, email replies, AI Assist on a work widget',
  },
  summaries: { label: 'Summaries', covers: 'Trail and meeting summaries, living pages' },
  background: {
    label: 'Background tidying',
    covers: 'Titles for untitled items, document descriptions, tags, memory from chats, inbox sorting',
  },
  agents: { label: 'Agents and browsing', covers: 'Desk agents, multi-step agent runs, the web-browsing agent' },
  media: {
    label: 'Images and background removal',
    covers: 'Generating images (OpenAI) and removing image backgrounds (remove.bg); there is no on-device model for these',
  },
}

/** The cloud model that serves a purpose while the user has chosen none. */
export const AUTO_ROUTING = {
  chat: MODEL_SONNET,
  welcome: MODEL_SONNET,
  setup: MODEL_SONNET,
  resume: MODEL_SONNET,
  trail_summary: MODEL_HAIKU,
  body_double: MODEL_HAIKU,
  smart_stack: MODEL_SONNET,
  living_page: MODEL_HAIKU,
  wire_transform: MODEL_HAIKU,
  desk_agent: MODEL_SONNET,
  title_backfill: MODEL_HAIKU,
  intent_classify: MODEL_HAIKU,
  capture_cleanup: MODEL_HAIKU,
  custom_widget: MODEL_OPUS,
  document: MODEL_SONNET,
  doc_rewrite: MODEL_SONNET,
  tone_profile: MODEL_HAIKU,
  email_reply_draft: MODEL_SONNET,
  mail_triage: MODEL_HAIKU,
  file_tag: MODEL_HAIKU,
  meeting_end: MODEL_SONNET,
  agent_step: MODEL_SONNET,
  memory_extract: MODEL_HAIKU,
  browser_agent: MODEL_HAIKU,
} as const

/** The last three are never asked for a cloud model: their requests name one or run on this device. */
export type AiPurpose = keyof typeof AUTO_ROUTING | 'enrichment' | 'generic' | 'media'

export const PURPOSE_FEATURE: Record<AiPurpose, AiFeature> = {
  chat: 'assistant',
  welcome: 'assistant',
  intent_classify: 'assistant',
  setup: 'build',
  smart_stack: 'build',
  custom_widget: 'build',
  document: 'office',
  doc_rewrite: 'writing',
  wire_transform: 'writing',
  email_reply_draft: 'writing',
  capture_cleanup: 'writing',
  tone_profile: 'writing',
  resume: 'writing',
  generic: 'writing',
  trail_summary: 'summaries',
  living_page: 'summaries',
  meeting_end: 'summaries',
  body_double: 'summaries',
  title_backfill: 'background',
  file_tag: 'background',
  mail_triage: 'background',
  memory_extract: 'background',
  enrichment: 'background',
  desk_agent: 'agents',
  agent_step: 'agents',
  browser_agent: 'agents',
  media: 'media',
}
export const featureForPurpose = (purpose: string): AiFeature =>
  Object.hasOwn(PURPOSE_FEATURE, purpose) ? PURPOSE_FEATURE[purpose as AiPurpose] : 'writing'

/** Asked about when a whole feature is meant. */
export const PURPOSE_FOR_FEATURE: Record<AiFeature, AiPurpose> = {
  assistant: 'chat',
  build: 'setup',
  office: 'document',
  writing: 'doc_rewrite',
  summaries: 'trail_summary',
  background: 'title_backfill',
  agents: 'agent_step',
  media: 'media',
}
