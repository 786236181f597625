import { localAi } from '../../bridge/families/localAi.ts'
import type { settings } from '../../bridge/families/settings.ts'
import type { KeyHint, SecretName } from '../../shared/records/settings.ts'
import { invalidateAnthropicClient } from '../ai/runtime/index.ts'
import { testAnthropicKey, testOpenAIKey } from '../ai/setup/keyTests.ts'
import { clearSecret, encryptionAvailable, getKeyHint, setSecret } from '../db/settings.ts'
import { kickEmbeddingSweep } from '../knowledge/vectors/install.ts'
import { tellWindows } from './events.ts'
import type { Handlers } from './handlers.ts'

const failure = (error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) })

const hint = (name: SecretName) => () => getKeyHint(name)
/** Who answers may change with a key. */
function keyChanged(name: SecretName): void {
  if (name === 'anthropic') invalidateAnthropicClient()
  if (name === 'anthropic' || name === 'openai') tellWindows(localAi.onChanged, null)
}
const save = (name: SecretName) => async (key: string) => {
  try {
    await setSecret(name, key)
    keyChanged(name)
    if (name === 'openai') kickEmbeddingSweep()
    return { ok: true as const, ...((await getKeyHint(name)) satisfies KeyHint) }
  } catch (error) {
    return failure(error)
  }
}
const clear = (name: SecretName) => () => {
  try {
    clearSecret(name)
    keyChanged(name)
    return { ok: true as const }
  } catch (error) {
    return failure(error)
  }
}

export const handlers: Handlers<typeof settings> = {
  encryptionAvailable: () => encryptionAvailable(),
  hintAnthropic: hint('anthropic'),
  saveAnthropicKey: save('anthropic'),
  clearAnthropicKey: clear('anthropic'),
  testAnthropicKey,
  hintOpenAI: hint('openai'),
  saveOpenAIKey: save('openai'),
  clearOpenAIKey: clear('openai'),
  testOpenAIKey,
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
