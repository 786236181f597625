import { expect, it } from 'vitest'
import { openTestDatabase } from '../db/testing.ts'
import { writeJsonFile } from '../db/userData.ts'
import { forgetVoiceCommandPrefs, getVoiceCommandPrefs, setVoiceCommandPrefs } from './voiceCommand.ts'

it('keeps what is valid and takes the usual for the rest, also after a restart', () => {
  const workspace = openTestDatabase()
  try {
    forgetVoiceCommandPrefs()
    writeJsonFile('voice-command.json', { commandMode: 'shout', autoStopSilenceMs: 2000, voiceback: false })
    expect(getVoiceCommandPrefs()).toEqual({ commandMode: 'press-hold', autoStopSilenceMs: 2000, voiceback: false })
    expect(setVoiceCommandPrefs({ autoStopSilenceMs: 500 }).autoStopSilenceMs).toBe(5000)
    setVoiceCommandPrefs({ autoStopSilenceMs: 30_000, commandMode: 'click-toggle' })
    forgetVoiceCommandPrefs()
    expect(getVoiceCommandPrefs()).toEqual({ commandMode: 'click-toggle', autoStopSilenceMs: 30_000, voiceback: false })
  } finally {
    forgetVoiceCommandPrefs()
    workspace.end()
  }
})
