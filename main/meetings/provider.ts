// Which service turns recordings into text: the user's choice, unless AI is held on this device.
import type { ProviderAnswer, ProviderState, TranscriptionProvider } from '../../shared/meetings/transcription.ts'
import { isObject } from '../../shared/records/common.ts'
import { localOnlyActive } from '../ai/runtime/index.ts'
import { onDatabaseClose } from '../db/database.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { preloadLocalWhisper } from './speechModels.ts'

const FILE = 'voice-provider.json'
let chosen: TranscriptionProvider | null = null
onDatabaseClose(() => {
  chosen = null
})

function preferred(): TranscriptionProvider {
  if (!chosen) {
    const file = readJsonFile(FILE)
    chosen = isObject(file) && file.provider === 'local' ? 'local' : 'cloud'
  }
  return chosen
}

export const getTranscriptionProvider = (): TranscriptionProvider => (localOnlyActive() ? 'local' : preferred())

export const transcriptionProviderState = (): ProviderState => ({
  preferred: preferred(),
  effective: getTranscriptionProvider(),
  heldLocal: localOnlyActive(),
})

/** This device is only chosen once its model is there: otherwise no recording would become text any more. */
export async function setTranscriptionProvider(provider: string): Promise<ProviderAnswer> {
  if (provider === 'local') {
    const loaded = await preloadLocalWhisper()
    if (!loaded.ok) return { ...loaded, ...transcriptionProviderState() }
  }
  const wanted = provider === 'local' ? 'local' : 'cloud'
  try {
    // On disk first: after the next start recordings would leave a computer that was to keep them.
    writeJsonFile(FILE, { provider: wanted, v: 1 })
  } catch (error) {
    console.warn('[voiceProviderPref] save failed:', error)
    return { ok: false, error: 'The choice could not be saved.', ...transcriptionProviderState() }
  }
  chosen = wanted
  return { ok: true, ...transcriptionProviderState() }
}
