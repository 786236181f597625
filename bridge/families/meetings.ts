// Meetings: records, transcripts, recordings.
import { any, boolean, call, number, object, optional, type Page, string } from '../family.ts'

export const meetings = {
  list: call(null),
  get: call([string]),
  create: call([object]),
  saveSegments: call([string, any], { large: true }),
  segments: call([string]),
  searchSegments: call([string, optional(number)]),
  prep: call([object]),
  getSeriesPrefs: call([string]),
  setSeriesPrefs: call([string, object]),
  saveAudioTakes: call([string, any], { large: true }),
  audioInfo: call([string]),
  loadAudioTakes: call([string]),
  keepAudio: call([string, boolean]),
  revealAudio: call([string]),
  getAudioRetention: call(null),
  setAudioRetention: call([string]),
  export: call([string, any]),
  extractCommitments: call([object], { channel: 'ai:extractCommitments' }),
  enhanceRecord: call([object], { channel: 'ai:enhanceRecord' }),
  update: call([string, object]),
  delete: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly meetings: Page<typeof meetings>
  }
}
