// The language into which messages are translated.
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

const KEY = 'ombri-translate-lang'
const COMMON = ['English', 'German', 'French', 'Spanish', 'Italian', 'Portuguese', 'Dutch', 'Polish', 'Ukrainian', 'Turkish', 'Arabic']
const FURTHER = ['Hindi', 'Chinese', 'Japanese', 'Korean']

/** The system's own comes first. */
export function translateLanguages(): string[] {
  const own = new Intl.DisplayNames('en', { type: 'language' }).of(navigator.language.split('-')[0] ?? 'en')
  return [...new Set([own ?? 'English', ...COMMON, ...FURTHER])]
}

function readLanguage(): string {
  try {
    return localStorage.getItem(KEY) || 'English'
  } catch {
    return 'English'
  }
}
const useStore = createWindowStore<{ language: string }>(() => ({ language: readLanguage() }))
export const useTranslateLanguage = (): string => useStore((state) => state.language)

export function chooseTranslateLanguage(language: string): void {
  useStore.setState({ language })
  try {
    localStorage.setItem(KEY, language)
  } catch {
    // It holds for this window.
  }
}
