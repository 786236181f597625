// How well a name fits what is typed. Every word has to be in it, whatever its case and accents.
import uFuzzy from '@leeoniya/ufuzzy'
import { bareLetters } from '../../../../shared/bareLetters.ts'

// biome-ignore lint/suspicious/noControlCharactersInRegex: plain letters need no normalising, which is slow for thousands of names
const PLAIN = /^[\x00-\x7f]*$/

export const foldText = (text: string): string => {
  const lower = text.toLowerCase()
  return PLAIN.test(lower) ? lower : bareLetters(lower.normalize('NFD').replace(/\p{M}/gu, ''))
}

export interface Query {
  whole: string
  words: readonly string[]
}
export function readQuery(text: string): Query {
  const whole = foldText(text).trim().replace(/\s+/g, ' ')
  return { whole, words: whole ? whole.split(' ') : [] }
}

/** 0 when it does not fit. Both are folded. */
export function scoreName(name: string, { whole, words }: Query): number {
  if (!words.length || !name) return 0
  if (name === whole) return 5
  // With whole words: of twelve desks and more "Desk 1" is asked for by its number.
  if (name.startsWith(whole)) return /^[\p{L}\p{N}]/u.test(name.slice(whole.length)) ? 4 : 4.5
  const spaced = ` ${name}`
  let score = 2
  for (const word of words) {
    if (spaced.includes(` ${word}`)) continue
    if (!name.includes(word)) return 0
    score = 1
  }
  return score === 2 && name.includes(whole) ? 3 : score
}

let mistyped: uFuzzy | undefined

/** For a query that fits nothing: the places of the names that fit but for one wrong, missing or swapped letter a word, the best first. */
export function findMistyped(names: readonly string[], { whole }: Query): number[] {
  if (whole.length < 4) return []
  mistyped ??= new uFuzzy({ intraMode: 1 })
  const [found, info, order] = mistyped.search([...names], whole, 0, 200)
  if (!found) return []
  return info && order ? order.flatMap((at) => info.idx[at] ?? []) : [...found]
}
