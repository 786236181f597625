// Privacy preferences.
import { call, object, type Page } from '../family.ts'

export interface PrivacyPrefs {
  autoUpdateChecks: boolean
  backgroundAi: boolean
  learnFromDocuments: boolean
}

export const privacy = {
  getPrefs: call<() => PrivacyPrefs>(null),
  setPrefs: call<(patch: Partial<PrivacyPrefs>) => PrivacyPrefs>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly privacy: Page<typeof privacy>
  }
}
