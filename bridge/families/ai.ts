// Single questions to the model.
import type { AiStatus } from '../../shared/ai/status.ts'
import { call, number, object, type Page, string } from '../family.ts'

export const ai = {
  setConversationSnapshot: call(null),
  standup: call([object], { channel: 'assistant:standup' }),
  groupByTopic: call(null),
  suggestPageContent: call([string]),
  suggestDocContent: call([object]),
  rewriteSelection: call([object]),
  designAdvice: call([object]),
  suggestTableRows: call([string, string, number]),
  transformText: call([object]),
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
