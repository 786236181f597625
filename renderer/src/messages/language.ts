// The language into which messages are translated.
const KEY = 'ombri-translate-lang'
export function readTranslateLanguage(): string {
  try {
    return localStorage.getItem(KEY) || 'English'
  } catch {
    return 'English'
  }
}
