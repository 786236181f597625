// How much room a text takes in the model on this device, in characters of plain prose.
import { cutText } from '../../../shared/cutText.ts'

export const LOCAL_CHARS_PER_TOKEN = 3.5
const LETTERS_PER_TOKEN = 4.5

const isLatin = (code: number) => (code >= 97 && code <= 122) || (code >= 65 && code <= 90)
/** Accented Latin, Greek aside, Cyrillic, Hebrew and Arabic: two letters a token. The others take one each. */
const isHalf = (code: number) =>
  (code >= 0xc0 && code <= 0x24f) ||
  (code >= 0x400 && code <= 0x52f) ||
  (code >= 0x590 && code <= 0x6ff) ||
  (code >= 0x1e00 && code <= 0x1eff)

/** Never less than the text's length: ids, figures and most scripts take far more tokens than prose. */
export function promptSize(text: string): number {
  let tokens = 0
  let word = 0
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (isLatin(code)) {
      word++
      continue
    }
    if (word) tokens += Math.max(1, word / LETTERS_PER_TOKEN)
    word = 0
    if (code === 32 || code === 9) continue
    tokens += isHalf(code) ? 0.5 : 1
  }
  if (word) tokens += Math.max(1, word / LETTERS_PER_TOKEN)
  return Math.max(text.length, Math.ceil(tokens * LOCAL_CHARS_PER_TOKEN))
}

/** The longest beginning that takes no more room than that. */
export function cutToSize(text: string, most: number): string {
  let low = 0
  let high = Math.min(text.length, Math.max(0, Math.floor(most)))
  if (promptSize(text.slice(0, high)) <= most) return cutText(text, high)
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (promptSize(text.slice(0, middle)) <= most) low = middle
    else high = middle - 1
  }
  return cutText(text, low)
}

/** How room in a prompt is counted: by length for clouds, by `promptSize` for the model on this device. */
export interface Ruler {
  size(text: string): number
  cut(text: string, most: number): string
}
export const LENGTH: Ruler = { size: (text) => text.length, cut: cutText }
export const DEVICE: Ruler = { size: promptSize, cut: cutToSize }
