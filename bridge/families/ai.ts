// Single questions to the model.
import type { AiStatus } from '../../shared/ai/status.ts'
import { call, number, object, type Page, string } from '../family.ts'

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

export const ai = {
  setConversationSnapshot: call(null),
  standup: call([object], { channel: 'assistant:standup' }),
  groupByTopic: call(null),
  suggestPageContent: call<(prompt: string) => PageDraft | NotWritten>([string]),
  suggestDocContent: call<(request: { prompt: string }) => WrittenHtml>([object]),
  rewriteSelection: call<(request: TextRewrite) => WrittenHtml>([object]),
  designAdvice: call([object]),
  suggestTableRows: call<(tableId: string, prompt: string, count: number) => SuggestedRows | NotWritten>([string, string, number]),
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
