// Keys of outside services. A key never comes back, only its hint.
import type { Result } from '../../shared/records/common.ts'
import type { KeyHint } from '../../shared/records/settings.ts'
import { call, type Page, string } from '../family.ts'

export const settings = {
  encryptionAvailable: call<() => boolean>(null),
  hintAnthropic: call<() => KeyHint>(null),
  saveAnthropicKey: call<(key: string) => Result<KeyHint>>([string]),
  clearAnthropicKey: call<() => Result>(null),
  testAnthropicKey: call<() => Result<{ model: string }>>(null),
  hintOpenAI: call<() => KeyHint>(null),
  saveOpenAIKey: call<(key: string) => Result<KeyHint>>([string]),
  clearOpenAIKey: call<() => Result>(null),
  testOpenAIKey: call<() => Result<{ model: string }>>(null),
  hintTenor: call<() => KeyHint>(null),
  saveTenorKey: call<(key: string) => Result<KeyHint>>([string]),
  clearTenorKey: call<() => Result>(null),
  hintPexels: call<() => KeyHint>(null),
  savePexelsKey: call<(key: string) => Result<KeyHint>>([string]),
  clearPexelsKey: call<() => Result>(null),
  hintRemoveBg: call<() => KeyHint>(null),
  saveRemoveBgKey: call<(key: string) => Result<KeyHint>>([string]),
  clearRemoveBgKey: call<() => Result>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly settings: Page<typeof settings>
  }
}
