import type { localAi } from '../../bridge/families/localAi.ts'
import { localAi as events } from '../../bridge/families/localAi.ts'
import { isAiFeature } from '../../shared/ai/features.ts'
import { isObject, type Result } from '../../shared/records/common.ts'
import { AI_ROUTES, CONTENT_WRITING, LOCAL_AI_POLICIES, PREFERRED_KEYS } from '../../shared/records/settings.ts'
import { getLocalRuntime, noLocalModelError } from '../ai/device/index.ts'
import { localModelStatus } from '../ai/embedding/index.ts'
import { memoryGB, modelCatalogue, tierById } from '../ai/models/index.ts'
import { replyToConsent } from '../ai/setup/consent.ts'
import { listOpenAIModels } from '../ai/setup/keyTests.ts'
import { activeTier, engineHost, engineStatus, refreshEngineModel } from '../ai/setup/onDevice.ts'
import { deleteModel, runDownload, stopDownload } from '../ai/setup/runDownload.ts'
import { introStatus, localAiStatus } from '../ai/setup/status.ts'
import {
  dismissLocalAiIntro,
  setAiFeatureRoute,
  setContentWriting,
  setLocalAiPolicy,
  setLocalModelTier,
  setOpenAIModels,
  setPreferredKey,
} from '../db/settings.ts'
import { tellWindows } from './events.ts'
import type { Handlers } from './handlers.ts'

const fail = (error: string) => ({ ok: false as const, error })
function changed(store: () => void): Result {
  try {
    store()
  } catch (error) {
    return fail(error instanceof Error ? error.message : String(error))
  }
  tellWindows(events.onChanged, null)
  return { ok: true }
}
const known = (list: readonly string[], value: unknown) => value === null || list.some((entry) => entry === value)

export const handlers: Handlers<typeof localAi> = {
  status: localModelStatus,
  coverage: async () => (await import('../knowledge/brain/coverage.ts')).brainCoverage(),
  getStatus: localAiStatus,
  getIntro: introStatus,
  dismissIntro: () => changed(dismissLocalAiIntro),
  consentReply: replyToConsent,
  listOpenAIModels,
  setFeatureRoute(feature, route) {
    if (!isAiFeature(feature)) return fail('Unknown feature.')
    return known(AI_ROUTES, route) ? changed(() => setAiFeatureRoute(feature, route)) : fail('Unknown route.')
  },
  setOpenAIModels: (models) => (isObject(models) ? changed(() => setOpenAIModels(models)) : fail('Bad models.')),
  setContentWriting: (choice) => (known(CONTENT_WRITING, choice) ? changed(() => setContentWriting(choice)) : fail('Unknown setting.')),
  setPreferredKey: (key) => (known(PREFERRED_KEYS, key) ? changed(() => setPreferredKey(key)) : fail('Unknown key.')),
  setPolicy: (policy) => (known(LOCAL_AI_POLICIES, policy) ? changed(() => setLocalAiPolicy(policy)) : fail('Unknown policy.')),
  getEngine: engineStatus,
  async download(tierId) {
    const tier = tierById(tierId)
    if (!tier) return fail('Unknown model.')
    const ramGB = memoryGB()
    if (tier.minRamGB > ramGB) return fail(`This model needs at least ${tier.minRamGB} GB of memory; this computer has ${ramGB} GB.`)
    return runDownload(tier)
  },
  async cancelDownload() {
    await stopDownload()
    return { ok: true }
  },
  async deleteModel(tierId) {
    const tier = tierById(tierId)
    return tier ? deleteModel(tier) : fail('Unknown model.')
  },
  setTier(tierId) {
    if (tierId !== null && !tierById(tierId)) return fail('Unknown model.')
    return changed(() => {
      setLocalModelTier(tierId)
      void engineHost()?.stop()
      refreshEngineModel()
    })
  },
  async tryIt() {
    if (!activeTier()) return fail(noLocalModelError(memoryGB(), modelCatalogue().tiers).message)
    if (!getLocalRuntime().installed()) return fail('The on-device model is not downloaded yet.')
    const start = performance.now()
    try {
      const engine = await getLocalRuntime().engine()
      const { text, outputTokens, ttftMs } = await engine.generate(
        {
          system: 'You are a concise assistant.',
          messages: [{ role: 'user', content: 'In one sentence, what can you help me with in a work app?' }],
          maxTokens: 60,
          json: false,
          temperature: 0.3,
        },
        {},
      )
      return { ok: true, text: text.trim(), ms: Math.round(performance.now() - start), outputTokens, ttftMs: ttftMs ?? null }
    } catch (error) {
      return { ok: false, error: error instanceof Error ? error.message : String(error) }
    }
  },
}
