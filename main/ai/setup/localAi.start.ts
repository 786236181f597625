// Connects the AI runtime with the settings, the user's keys and the windows, before anything can ask a model.
import { localAi } from '../../../bridge/families/localAi.ts'
import type { AiEngine } from '../../../shared/ai/events.ts'
import { tellWindows } from '../../calls/events.ts'
import {
  getAiFeatureRoutes,
  getAiMode,
  getContentWriting,
  getLocalAiPolicy,
  getPreferredKey,
  keyAtHand,
  resolveAnthropicKey,
  resolveOpenAIKey,
} from '../../db/settings.ts'
import { kickEmbeddingSweep, startMeanings } from '../../knowledge/vectors/install.ts'
import { whenBackgroundAiTurnsOn } from '../../upkeep/privacy.ts'
import { setLocalRouting } from '../embedding/index.ts'
import { getCloudClient } from '../runtime/client.ts'
import { installEgressGuard } from '../runtime/egressGuard.ts'
import { localOnlyActive } from '../runtime/grants.ts'
import { createOpenAIClient } from '../runtime/openai.ts'
import {
  resolveCloudModel,
  setCloudModelResolver,
  setCloudProviders,
  setModelTagger,
  setRouterSettings,
  tagModel,
} from '../runtime/routing.ts'
import { setAnsweredSink, setConsentAsker, setGroundingSink, setNoticeSink } from '../runtime/sinks.ts'
import { askRendererForConsent } from './consent.ts'
import { activeTier, connectReadiness, startEngine } from './onDevice.ts'
import { openAIModels } from './status.ts'

function engineLabel(engine: AiEngine): string {
  if (engine !== 'local') return engine === 'openai' ? 'OpenAI (your key)' : 'Anthropic (your key)'
  return `Local (${activeTier()?.name.replace(/ Instruct$/, '') ?? 'on-device model'})`
}
const MOST_FINDINGS = 12

/** Which way a request goes. Everything is read from the settings at each decision. */
export function connectRouting(): void {
  setRouterSettings({
    aiMode: getAiMode,
    featureRoutes: getAiFeatureRoutes,
    policy: getLocalAiPolicy,
    contentWriting: getContentWriting,
    preferredKey: getPreferredKey,
  })
  const openai = createOpenAIClient({ key: () => keyAtHand('openai'), models: openAIModels })
  setCloudProviders({ anthropic: getCloudClient, openai: () => (keyAtHand('openai') ? openai : null) })
  setCloudModelResolver(resolveCloudModel)
  setModelTagger(tagModel)
}

export function startLocalAi(): void {
  connectReadiness()
  connectRouting()
  installEgressGuard({
    localOnly: localOnlyActive,
    onBlocked: (host) => console.warn(`[local-ai] blocked an AI request to ${host} (AI is set to run on this device)`),
  })
  setAnsweredSink((answer) => tellWindows(localAi.onAnswered, { ...answer, label: engineLabel(answer.engine) }))
  setNoticeSink((notice) => tellWindows(localAi.onNotice, notice))
  setGroundingSink(({ feature, path, repaired, flagged }) =>
    tellWindows(localAi.onGrounding, {
      feature,
      path,
      repaired: repaired.slice(0, MOST_FINDINGS),
      flagged: flagged.slice(0, MOST_FINDINGS),
    }),
  )
  setConsentAsker(askRendererForConsent)
  setLocalRouting(localOnlyActive)
  startEngine()
  startMeanings(() => tellWindows(localAi.onCoverageChanged, null))
  whenBackgroundAiTurnsOn(kickEmbeddingSweep)
  // A locked keyring asks the user first: the window doesn't wait for that.
  void Promise.all([resolveAnthropicKey(), resolveOpenAIKey()]).then((keys) => {
    if (keys.some((key) => key !== null)) tellWindows(localAi.onChanged, null)
  })
}
