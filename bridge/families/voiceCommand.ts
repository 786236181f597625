// Preferences of voice commands.
import { call, type Page } from '../family.ts'

export const voiceCommand = {
  getPrefs: call(null),
  setPrefs: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly voiceCommand: Page<typeof voiceCommand>
  }
}
