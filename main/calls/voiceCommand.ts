import type { voiceCommand } from '../../bridge/families/voiceCommand.ts'
import { getVoiceCommandPrefs, setVoiceCommandPrefs } from '../upkeep/voiceCommand.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof voiceCommand> = { getPrefs: getVoiceCommandPrefs, setPrefs: setVoiceCommandPrefs }
