// Preferences of voice commands.
import { call, object, type Page } from '../family.ts'

export interface VoiceCommandPrefs {
  commandMode: 'press-hold' | 'click-toggle'
  /** 1,000 to 30,000. */
  autoStopSilenceMs: number
  /** Answers are read aloud. */
  voiceback: boolean
}

export const voiceCommand = {
  getPrefs: call<() => VoiceCommandPrefs>(null),
  setPrefs: call<(patch: Partial<VoiceCommandPrefs>) => VoiceCommandPrefs>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly voiceCommand: Page<typeof voiceCommand>
  }
}
