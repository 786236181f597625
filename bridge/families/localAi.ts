// The models on this device and who may answer what.
import type { LocalAiAnswer, LocalAiConsentRequest, LocalAiGrounding, LocalAiNotice } from '../../shared/ai/events.ts'
import type {
  LocalAiEngineStatus,
  LocalAiIntroStatus,
  LocalAiStatus,
  LocalEngineState,
  ModelDownloadProgress,
} from '../../shared/ai/status.ts'
import type { Result } from '../../shared/records/common.ts'
import type { AiRoute, ContentWriting, LocalAiPolicy, OpenAIModels, PreferredKey } from '../../shared/records/settings.ts'
import { call, event, type Page } from '../family.ts'

/** How many things there are, and how many of them each pass has reached. */
export interface BrainCoverage {
  documents: {
    total: number
    withText: number
    indexed: number
    embedded: number
    enriched: number
    memoryScanned: number
    meaningUsable?: number
    meaningStale?: number
  }
  files: { total: number; indexed: number }
  conversations: { total: number; indexed: number }
  knowledge: { total: number; meaningUsable?: number }
  passages?: { total: number; usable: number }
  meaningModel?: string | null
}

export const localAi = {
  status: call(null, { channel: 'ai:localModelStatus' }),
  coverage: call<() => BrainCoverage>(null, { channel: 'brain:coverage' }),
  getStatus: call<() => LocalAiStatus>(null),
  download: call<(tierId: string) => Result>(null),
  cancelDownload: call<() => Result>(null),
  deleteModel: call<(tierId: string) => Result>(null),
  setTier: call<(tierId: string | null) => Result>(null),
  setFeatureRoute: call<(feature: string, route: AiRoute | null) => Result>(null),
  setOpenAIModels: call<(models: OpenAIModels) => Result>(null),
  listOpenAIModels: call<() => { ok: boolean; error?: string; models: string[] }>(null),
  getIntro: call<() => LocalAiIntroStatus>(null),
  dismissIntro: call<() => Result>(null),
  setContentWriting: call<(choice: ContentWriting | null) => Result>(null),
  setPreferredKey: call<(key: PreferredKey | null) => Result>(null),
  onAnswered: event<[answer: LocalAiAnswer & { label: string }]>('localAi:answered'),
  getEngine: call<() => LocalAiEngineStatus>(null),
  onEngine: event<[state: LocalEngineState]>('localAi:engine'),
  tryIt: call<() => Result<{ text: string; ms: number; outputTokens: number; ttftMs: number | null }>>(null),
  consentReply: call<(id: string, allow: boolean) => Result>(null),
  setPolicy: call<(policy: LocalAiPolicy | null) => Result>(null),
  onProgress: event<[progress: ModelDownloadProgress]>('localAi:progress'),
  onChanged: event<[nothing: null]>('localAi:changed'),
  onCoverageChanged: event('brain:coverageChanged'),
  onConsentRequest: event<[request: LocalAiConsentRequest & { id: string }]>('localAi:consentRequest'),
  onGrounding: event<[findings: LocalAiGrounding]>('localAi:grounding'),
  onNotice: event<[notice: LocalAiNotice]>('localAi:notice'),
}

declare module '../api.ts' {
  interface Api {
    readonly localAi: Page<typeof localAi>
  }
}
