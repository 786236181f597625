import type { privacy } from '../../bridge/families/privacy.ts'
import { getPrivacyPrefs, setPrivacyPrefs } from '../upkeep/privacy.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof privacy> = { getPrefs: getPrivacyPrefs, setPrefs: setPrivacyPrefs }
