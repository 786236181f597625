// The keys of outside services: what each is for, and how it is asked for, kept and tested.
import type { Result } from '../../../../shared/records/common.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { KeyHint } from '../../../../shared/records/settings.ts'
import { api } from '../../lib/api/index.ts'

export interface KeyService {
  id: string
  label: string
  purpose: string
  placeholder: string
  help: { label: string; address: string }
  removal: string
  /** For one thing in one place; the assistant does without it. */
  isExtra?: true
  hint(): Promise<KeyHint>
  save(key: string): Promise<Result<KeyHint>>
  clear(): Promise<Result>
  test(): Promise<Result<{ model?: string }>>
}

const { settings } = api

/** A search with the key, as the picker itself makes it. */
async function trySearch(search: () => Promise<unknown>): Promise<Result> {
  const answer = await search()
  if (!isObject(answer) || answer.ok === true) return { ok: true }
  if (answer.needsKey === true) return { ok: false, error: 'No key set yet.' }
  return { ok: false, error: typeof answer.error === 'string' ? answer.error : '' }
}

export const KEY_SERVICES: readonly KeyService[] = [
  {
    id: 'anthropic',
    label: 'Anthropic API key',
    purpose: 'Canvas AI, chat, and voice commands',
    placeholder: 'sk-ant-…',
    help: { label: 'Get a key from console.anthropic.com →', address: 'https://console.anthropic.com/settings/keys' },
    removal: 'Remove the Anthropic API key from OmbrixDesk? AI features will stop working until you add it back.',
    hint: () => settings.hintAnthropic(),
    save: (key) => settings.saveAnthropicKey(key),
    clear: () => settings.clearAnthropicKey(),
    test: () => settings.testAnthropicKey(),
  },
  {
    id: 'openai',
    label: 'OpenAI API key',
    purpose: 'Voice transcription — voice notes & push-to-talk (Whisper). Or use Local below, no key needed.',
    placeholder: 'sk-…',
    help: { label: 'Get a key from platform.openai.com →', address: 'https://platform.openai.com/api-keys' },
    removal: 'Remove the OpenAI API key from OmbrixDesk? Voice-note transcription will stop working until you add it back.',
    hint: () => settings.hintOpenAI(),
    save: (key) => settings.saveOpenAIKey(key),
    clear: () => settings.clearOpenAIKey(),
    test: () => settings.testOpenAIKey(),
  },
  {
    id: 'tenor',
    isExtra: true,
    label: 'Tenor API key',
    purpose: 'GIF search in chat. Optional — without it the GIF picker shows a prompt to add a key.',
    placeholder: 'AIza…',
    help: { label: 'Get a free key from Google Tenor →', address: 'https://developers.google.com/tenor/guides/quickstart' },
    removal: 'Remove the Tenor API key? GIF search will stop working until you add it back.',
    hint: () => settings.hintTenor(),
    save: (key) => settings.saveTenorKey(key),
    clear: () => settings.clearTenorKey(),
    test: () => trySearch(() => api.gif.search('hello')),
  },
  {
    id: 'pexels',
    isExtra: true,
    label: 'Pexels API key',
    purpose: 'Stock photo search in OmbrixDesign. Optional — without it the stock picker prompts to add a key.',
    placeholder: '563492…',
    help: { label: 'Get a free key from Pexels →', address: 'https://www.pexels.com/api/' },
    removal: 'Remove the Pexels API key? Stock photo search will stop working until you add it back.',
    hint: () => settings.hintPexels(),
    save: (key) => settings.savePexelsKey(key),
    clear: () => settings.clearPexelsKey(),
    test: () => trySearch(() => api.design.searchPhotos({ query: 'sky', perPage: 1 })),
  },
  {
    id: 'removebg',
    isExtra: true,
    label: 'remove.bg API key',
    purpose: 'One-click background removal on images in OmbrixDesign. Optional.',
    placeholder: 'abc123…',
    help: { label: 'Get a key from remove.bg →', address: 'https://www.remove.bg/dashboard#api-key' },
    removal: 'Remove the remove.bg API key? Background removal will stop working until you add it back.',
    hint: () => settings.hintRemoveBg(),
    save: (key) => settings.saveRemoveBgKey(key),
    clear: () => settings.clearRemoveBgKey(),
    // The service charges for each picture, so only the key's presence is looked at.
    test: async () => ((await settings.hintRemoveBg()).hasKey ? { ok: true } : { ok: false, error: 'No key set yet.' }),
  },
]
