// Single questions to the model.
import type { ResearchOptions } from '../../shared/ai/research.ts'
import type { AiStatus } from '../../shared/ai/status.ts'
import { call, number, object, optional, type Page, string } from '../family.ts'
import type { DesignBrief } from './design.ts'

export interface TextRewrite {
  text: string
  instruction: string
}
interface NotWritten {
  ok: false
  error: string
  needsApiKey?: true
}
export type WrittenText = { ok: true; result: string } | NotWritten
/** Not cleaned yet: whoever shows it does that. */
export type WrittenHtml = { ok: true; html: string } | NotWritten

export interface SuggestedRows {
  ok: true
  /** As the model gave them, by column labels. */
  rows: unknown[]
  columnsToAdd?: unknown[]
}
export interface PageDraft {
  ok: true
  docBodyJson: string
  markdown: string
}

export interface StandupRequest {
  /** The last event that the previous digest has read; -1 for all. */
  sinceCursor: number
  scope: 'personal' | 'team'
  organisationId: string | null
}
export interface StandupResult {
  ok: true
  narrative: string
  aiUsed: boolean
  needsApiKey: boolean
  /** Whether there is anything to tell at all. */
  hasContent: boolean
  /** The newest first. Without a title, the object is gone or lies elsewhere. */
  completed: { objectId: string | null; title: string | null; at: string; kind: 'node' | 'document' | null }[]
  nextUp: { id: string; title: string; kind: 'node' }[]
  counts: { completed: number; created: number; updated: number; deleted: number }
  fromCursor: number
  toCursor: number
}

export const ai = {
  setConversationSnapshot: call(null),
  standup: call<(request: StandupRequest) => StandupResult>([object], { channel: 'assistant:standup' }),
  groupByTopic: call(null),
  suggestPageContent: call<(prompt: string, options?: ResearchOptions) => PageDraft | NotWritten>([string, optional(object)]),
  suggestDocContent: call<(request: { prompt: string }) => WrittenHtml>([object]),
  rewriteSelection: call<(request: TextRewrite) => WrittenHtml>([object]),
  designAdvice: call<(request: { brief: DesignBrief }) => WrittenHtml>([object]),
  suggestTableRows: call<(tableId: string, prompt: string, count: number, options?: ResearchOptions) => SuggestedRows | NotWritten>([
    string,
    string,
    number,
    optional(object),
  ]),
  /** `kind`: of the widget that the text comes from. */
  transformText: call<(request: TextRewrite & { kind?: string }) => WrittenText>([object]),
  collectTelemetry: call(null, { channel: 'telemetry:collect' }),
  suggestWidgetSetup: call([object]),
  getStatus: call<() => AiStatus>(null),
  setMode: call<(mode: string) => AiStatus>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly ai: Page<typeof ai>
  }
}
