// What Settings shows about AI: who may answer what, and the models on this device.
import type {
  AiMode,
  AiRoute,
  ContentWriting,
  LocalAiIntro,
  LocalAiPolicy,
  LocalModelReadiness,
  OpenAIModels,
  PreferredKey,
} from '../records/settings.ts'
import type { AiFeature } from './features.ts'

export interface AiStatus {
  mode: AiMode
  /** Who answers, also while no source is chosen. */
  provider?: LocalAiStatus['provider']
}

export interface ModelDownloadProgress {
  tierId: string
  file: string
  state: 'checking' | 'downloading' | 'verifying' | 'done' | 'error' | 'cancelled'
  receivedBytes: number
  totalBytes: number
  error: string | null
}
export interface LocalModelTierStatus {
  id: string
  name: string
  file: string
  sizeBytes: number
  contextSize: number
  minRamGB: number
  recommendedRamGB: number
  license: string
  licenseUrl: string
  /** Where the makers publish it. */
  sourceUrl: string
  installed: boolean
  source: 'userData' | 'bundle' | null
  /** This computer has the memory for it. */
  offered: boolean
}
export interface LocalEngineState {
  state: 'idle' | 'loading' | 'ready' | 'error'
  /** Requests in line. */
  waiting: number
  lastLoadMs: number | null
  error: string | null
}
export interface FeatureGateStatus {
  gate: 'ok' | 'labelled' | 'cloud-only'
  localPassRate: number | null
  cloudPassRate: number | null
}
export interface LocalAiStatus {
  provider: 'local' | 'byok' | 'openai' | 'cloud'
  featureRoutes: Record<string, AiRoute>
  cloudProviders: Record<PreferredKey, boolean>
  effectiveRoutes: Record<AiFeature, AiRoute>
  contentWriting: ContentWriting
  preferredKey: PreferredKey
  openaiModels: Required<OpenAIModels>
  ramGB: number
  freeDiskBytes: number | null
  recommendedTier: string | null
  tiers: LocalModelTierStatus[]
  activeTier: string | null
  engine: { state: LocalEngineState['state']; error: string | null; gpu: string | null }
  download: ModelDownloadProgress | null
  gates: Record<AiFeature, FeatureGateStatus>
  embeddings: { installed: boolean; name: string; sizeBytes: number }
  hardware: 'metal' | 'cpu' | 'auto'
  policy: LocalAiPolicy
}

export interface LocalAiEngineStatus extends LocalEngineState {
  preload: { ran: true; loadMs: number } | { ran: false; why: string } | null
}
export interface LocalAiIntroStatus extends LocalAiIntro {
  /** The own key that office work goes to. */
  contentKey: PreferredKey | null
  model: { state: Exclude<LocalModelReadiness, 'unverified'> | 'checking'; tierId: string | null; bytes: number }
}
