// What Settings shows about AI.
import { statfs } from 'node:fs/promises'
import { totalmem } from 'node:os'
import { AI_FEATURES, type AiFeature, PURPOSE_FOR_FEATURE } from '../../../shared/ai/features.ts'
import { DEFAULT_OPENAI_MODELS } from '../../../shared/ai/models.ts'
import type { AiStatus, LocalAiIntroStatus, LocalAiStatus } from '../../../shared/ai/status.ts'
import { getAiFeatureRoutes, getAiMode, getLocalAiIntro, getOpenAIModels, keyAtHand } from '../../db/settings.ts'
import { userDataPath } from '../../db/userData.ts'
import { platform } from '../../platform/contract.ts'
import {
  currentContentWriting,
  currentLocalPolicy,
  currentPreferredKey,
  effectiveGate,
  effectiveRouteFor,
  providerChoice,
} from '../runtime/routing.ts'

export const aiStatus = (): AiStatus => ({ mode: getAiMode(), provider: providerChoice() })
export const openAIModels = () => ({ ...DEFAULT_OPENAI_MODELS, ...getOpenAIModels() })

const byFeature = <T>(tell: (feature: AiFeature) => T) =>
  Object.fromEntries(AI_FEATURES.map((feature) => [feature, tell(feature)])) as Record<AiFeature, T>

async function freeDiskBytes(): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(userDataPath('.'))
    return bavail * bsize
  } catch {
    return null
  }
}

export async function localAiStatus(): Promise<LocalAiStatus> {
  const { os } = platform().host
  return {
    provider: providerChoice(),
    featureRoutes: getAiFeatureRoutes(),
    cloudProviders: { anthropic: keyAtHand('anthropic') !== null, openai: keyAtHand('openai') !== null },
    effectiveRoutes: byFeature(effectiveRouteFor),
    contentWriting: currentContentWriting(),
    preferredKey: currentPreferredKey(),
    openaiModels: openAIModels(),
    ramGB: Math.round(totalmem() / 2 ** 30),
    freeDiskBytes: await freeDiskBytes(),
    recommendedTier: null,
    tiers: [],
    activeTier: null,
    engine: { state: 'idle', error: null, gpu: null },
    download: null,
    gates: byFeature((feature) => {
      const { gate, localPassRate, cloudPassRate } = effectiveGate(PURPOSE_FOR_FEATURE[feature])
      return { gate, localPassRate, cloudPassRate }
    }),
    embeddings: { installed: false, name: 'nomic-embed-text v1.5' },
    hardware: os !== 'darwin' ? 'auto' : process.arch === 'arm64' ? 'metal' : 'cpu',
    policy: currentLocalPolicy(),
  }
}

export function introStatus(): LocalAiIntroStatus {
  const route = effectiveRouteFor('office')
  return {
    ...getLocalAiIntro(),
    contentKey: route === 'anthropic' || route === 'openai' ? route : null,
    model: { state: 'absent', tierId: null, bytes: 0 },
  }
}
