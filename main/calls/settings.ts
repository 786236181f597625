import type { settings } from '../../bridge/families/settings.ts'
import type { KeyHint, SecretName } from '../../shared/records/settings.ts'
import { clearSecret, encryptionAvailable, getKeyHint, setSecret } from '../db/settings.ts'
import type { Handlers } from './handlers.ts'

const failure = (error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) })

const hint = (name: SecretName) => () => getKeyHint(name)
const save = (name: SecretName) => async (key: string) => {
  try {
    await setSecret(name, key)
    return { ok: true as const, ...((await getKeyHint(name)) satisfies KeyHint) }
  } catch (error) {
    return failure(error)
  }
}
const clear = (name: SecretName) => () => {
  try {
    clearSecret(name)
    return { ok: true as const }
  } catch (error) {
    return failure(error)
  }
}

export const handlers: Omit<Handlers<typeof settings>, 'testAnthropicKey' | 'testOpenAIKey'> = {
  encryptionAvailable: () => encryptionAvailable(),
  hintAnthropic: hint('anthropic'),
  saveAnthropicKey: save('anthropic'),
  clearAnthropicKey: clear('anthropic'),
  hintOpenAI: hint('openai'),
  saveOpenAIKey: save('openai'),
  clearOpenAIKey: clear('openai'),
  hintTenor: hint('tenor'),
  saveTenorKey: save('tenor'),
  clearTenorKey: clear('tenor'),
  hintPexels: hint('pexels'),
  savePexelsKey: save('pexels'),
  clearPexelsKey: clear('pexels'),
  hintRemoveBg: hint('removebg'),
  saveRemoveBgKey: save('removebg'),
  clearRemoveBgKey: clear('removebg'),
}
