// How well a title answers what was typed; 0 when it does not.
import { bareLetters } from '../bareLetters.ts'

const plain = (text: string) => bareLetters(text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()).trim()

export function titleMatchScore(title: string, query: string): number {
  const wanted = plain(query)
  const text = plain(title)
  if (!wanted) return 1
  const at = text.indexOf(wanted)
  const closeness = wanted.length / Math.max(1, text.length)
  // Whole words go before the beginning of a longer one: "Invoice 12" before "Invoice 120".
  if (at === 0) return (/[\p{L}\p{N}]/u.test(text[wanted.length] ?? '') ? 80 : 90) + 10 * closeness
  if (at > 0) return (/[\p{L}\p{N}]/u.test(text[at - 1] ?? '') ? 40 : 60) + 10 * closeness
  const words = wanted.split(/\s+/)
  return words.length > 1 && words.every((word) => text.includes(word)) ? 30 : 0
}
