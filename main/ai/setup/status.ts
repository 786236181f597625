// What Settings shows about AI.
import { AI_FEATURES, type AiFeature, PURPOSE_FOR_FEATURE } from '../../../shared/ai/features.ts'
import { DEFAULT_OPENAI_MODELS } from '../../../shared/ai/models.ts'
import type { AiStatus, LocalAiIntroStatus, LocalAiStatus, LocalModelTierStatus } from '../../../shared/ai/status.ts'
import { getAiFeatureRoutes, getAiMode, getLocalAiIntro, getOpenAIModels, keyAtHand } from '../../db/settings.ts'
import { platform } from '../../platform/contract.ts'
import { freeDiskBytes, type LocalModelTier, locate, memoryGB, modelCatalogue, recommendTier, tierReadiness } from '../models/index.ts'
import {
  currentContentWriting,
  currentLocalPolicy,
  currentPreferredKey,
  effectiveGate,
  effectiveRouteFor,
  providerChoice,
} from '../runtime/routing.ts'
import { activeTier, engineHost } from './onDevice.ts'
import { downloadProgress } from './runDownload.ts'

export const aiStatus = (): AiStatus => ({ mode: getAiMode(), provider: providerChoice() })
export const openAIModels = () => ({ ...DEFAULT_OPENAI_MODELS, ...getOpenAIModels() })

const byFeature = <T>(tell: (feature: AiFeature) => T) =>
  Object.fromEntries(AI_FEATURES.map((feature) => [feature, tell(feature)])) as Record<AiFeature, T>

function tierStatus(tier: LocalModelTier, ramGB: number): LocalModelTierStatus {
  const { id, name, file, sizeBytes, contextSize, minRamGB, recommendedRamGB, license, licenseUrl, sourceUrl } = tier
  const source = locate(tier)?.where ?? null
  const about = { id, name, file, sizeBytes, contextSize, minRamGB, recommendedRamGB, license, licenseUrl, sourceUrl }
  return { ...about, installed: source !== null, source, offered: ramGB >= minRamGB }
}

export async function localAiStatus(): Promise<LocalAiStatus> {
  const { os } = platform().host
  const { tiers, embedding } = modelCatalogue()
  const ramGB = memoryGB()
  const engine = engineHost()
  return {
    provider: providerChoice(),
    featureRoutes: getAiFeatureRoutes(),
    cloudProviders: { anthropic: keyAtHand('anthropic') !== null, openai: keyAtHand('openai') !== null },
    effectiveRoutes: byFeature(effectiveRouteFor),
    contentWriting: currentContentWriting(),
    preferredKey: currentPreferredKey(),
    openaiModels: openAIModels(),
    ramGB,
    freeDiskBytes: await freeDiskBytes(),
    recommendedTier: recommendTier(tiers, ramGB)?.id ?? null,
    tiers: tiers.map((tier) => tierStatus(tier, ramGB)),
    activeTier: activeTier()?.id ?? null,
    engine: { state: engine?.state ?? 'idle', error: engine?.lastError ?? null, gpu: engine?.gpu ?? null },
    download: downloadProgress(),
    gates: byFeature((feature) => {
      const { gate, localPassRate, cloudPassRate } = effectiveGate(PURPOSE_FOR_FEATURE[feature])
      return { gate, localPassRate, cloudPassRate }
    }),
    embeddings: { installed: locate(embedding) !== null, name: embedding.name, sizeBytes: embedding.sizeBytes },
    hardware: os !== 'darwin' ? 'auto' : process.arch === 'arm64' ? 'metal' : 'cpu',
    policy: currentLocalPolicy(),
  }
}

function introModel(): LocalAiIntroStatus['model'] {
  const tier = activeTier()
  const readiness = tierReadiness()
  const { embedding } = modelCatalogue()
  const searchBytes = tier && !locate(embedding) ? embedding.sizeBytes : 0
  return {
    state: readiness === 'unverified' ? 'checking' : readiness,
    tierId: tier?.id ?? null,
    bytes: (tier?.sizeBytes ?? 0) + searchBytes,
  }
}

export function introStatus(): LocalAiIntroStatus {
  const route = effectiveRouteFor('office')
  return {
    ...getLocalAiIntro(),
    contentKey: route === 'anthropic' || route === 'openai' ? route : null,
    model: introModel(),
  }
}
