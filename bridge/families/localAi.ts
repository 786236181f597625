// The models on this device and who may answer what.
import { call, event, type Page } from '../family.ts'

export const localAi = {
  status: call(null, { channel: 'ai:localModelStatus' }),
  coverage: call(null, { channel: 'brain:coverage' }),
  getStatus: call(null),
  download: call(null),
  cancelDownload: call(null),
  deleteModel: call(null),
  setTier: call(null),
  setFeatureRoute: call(null),
  setOpenAIModels: call(null),
  listOpenAIModels: call(null),
  getIntro: call(null),
  dismissIntro: call(null),
  setContentWriting: call(null),
  setPreferredKey: call(null),
  onAnswered: event('localAi:answered'),
  getEngine: call(null),
  onEngine: event('localAi:engine'),
  tryIt: call(null),
  consentReply: call(null),
  setPolicy: call(null),
  onProgress: event('localAi:progress'),
  onChanged: event('localAi:changed'),
  onCoverageChanged: event('brain:coverageChanged'),
  onConsentRequest: event('localAi:consentRequest'),
  onGrounding: event('localAi:grounding'),
  onNotice: event('localAi:notice'),
}

declare module '../api.ts' {
  interface Api {
    readonly localAi: Page<typeof localAi>
  }
}
