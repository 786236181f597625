// Three switches of this computer: what the core may do by itself.
import type { PrivacyPrefs } from '../../bridge/families/privacy.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'

const FILE = 'privacy-prefs.json'
const DEFAULTS: PrivacyPrefs = { autoUpdateChecks: true, backgroundAi: false, learnFromDocuments: false }
let stored: PrivacyPrefs | null = null
let onBackgroundAi: () => void = () => {}

/** Only the known switches, and only as yes or no. */
function read(value: unknown): Partial<PrivacyPrefs> {
  if (typeof value !== 'object' || value === null) return {}
  return Object.fromEntries(Object.entries(value).filter(([key, on]) => Object.hasOwn(DEFAULTS, key) && typeof on === 'boolean'))
}

export function getPrivacyPrefs(): PrivacyPrefs {
  stored ??= { ...DEFAULTS, ...read(readJsonFile(FILE)) }
  return stored
}
export const backgroundAiEnabled = (): boolean => getPrivacyPrefs().backgroundAi
export const learnFromDocumentsEnabled = (): boolean => getPrivacyPrefs().learnFromDocuments

/** A failed write fails the call, so that the window shows the former value again. */
export function setPrivacyPrefs(patch: unknown): PrivacyPrefs {
  const former = getPrivacyPrefs()
  const next = { ...former, ...read(patch) }
  writeJsonFile(FILE, next)
  stored = next
  if (next.backgroundAi && !former.backgroundAi) onBackgroundAi()
  return next
}

/** What begins as soon as work in the background is allowed. */
export function whenBackgroundAiTurnsOn(run: () => void): void {
  onBackgroundAi = run
}

/** For tests and for a data folder that changed. */
export function forgetPrivacyPrefs(): void {
  stored = null
}
