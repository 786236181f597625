// Speech to text.
import { call, object, type Page, string } from '../family.ts'

export const voiceNote = {
  transcribe: call([object], { channel: 'ai:transcribeAudio', large: true }),
  process: call([object], { channel: 'ai:processTranscript' }),
  extractActions: call([object], { channel: 'ai:extractActionsFromTranscript' }),
  processMeetingEnd: call([object], { channel: 'ai:processMeetingEnd' }),
  getProvider: call(null, { channel: 'voice:getProvider' }),
  preloadLocal: call(null, { channel: 'voice:preloadLocal' }),
  transcribeLive: call(null, { channel: 'voice:transcribeLive' }),
  getProviderState: call(null, { channel: 'voice:getProviderState' }),
  setProvider: call([string], { channel: 'voice:setProvider' }),
}

declare module '../api.ts' {
  interface Api {
    readonly voiceNote: Page<typeof voiceNote>
  }
}
