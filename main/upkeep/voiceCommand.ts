// How the user gives commands by voice.
import type { VoiceCommandPrefs } from '../../bridge/families/voiceCommand.ts'
import { isObject } from '../../shared/records/common.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'

const FILE = 'voice-command.json'
const DEFAULTS: VoiceCommandPrefs = { commandMode: 'press-hold', autoStopSilenceMs: 5000, voiceback: true }

let cached: VoiceCommandPrefs | null = null

function read(value: unknown): VoiceCommandPrefs {
  const { commandMode, autoStopSilenceMs: silence, voiceback } = isObject(value) ? value : {}
  return {
    commandMode: commandMode === 'press-hold' || commandMode === 'click-toggle' ? commandMode : DEFAULTS.commandMode,
    autoStopSilenceMs: typeof silence === 'number' && silence >= 1000 && silence <= 30_000 ? silence : DEFAULTS.autoStopSilenceMs,
    voiceback: typeof voiceback === 'boolean' ? voiceback : DEFAULTS.voiceback,
  }
}

export function getVoiceCommandPrefs(): VoiceCommandPrefs {
  cached ??= read(readJsonFile(FILE))
  return { ...cached }
}

export function setVoiceCommandPrefs(patch: Partial<VoiceCommandPrefs>): VoiceCommandPrefs {
  cached = read({ ...getVoiceCommandPrefs(), ...patch })
  try {
    writeJsonFile(FILE, { ...cached, v: 1 })
  } catch (fault) {
    console.error('[voiceCommandPref] save failed:', fault)
  }
  return { ...cached }
}

/** For tests, which change the folder below. */
export function forgetVoiceCommandPrefs(): void {
  cached = null
}
