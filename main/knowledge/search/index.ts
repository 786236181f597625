// The search over everything: one typed query, one list of what in the workspace has it.
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { SearchHit } from '../../../shared/records/searchHit.ts'
import { isQuestion } from '../../../shared/webAddress/addressIntents.ts'
import { fold } from '../ranking/fold.ts'
import { queryTerms, termVariants } from '../ranking/index.ts'
import { CATEGORIES, type Category } from './categories.ts'
import { bestOf } from './text.ts'

export { type MailSearchItem, setMailSearchCache } from './categories.ts'
export { contentToText, makeSnippet, scoreMatch, semanticHitScore } from './text.ts'

const LEAST = 2
const TOTAL = 40
const MOST_TERMS = 4

/** The best first. */
export async function searchAll(typed: string, categories: Readonly<Record<string, Category>> = CATEGORIES): Promise<SearchHit[]> {
  const text = typed.replace(/\s+/g, ' ').trim()
  if (text.length < LEAST || !fold(text)) return []
  const hits = await searchWords(text, categories)
  // A question has words that no text about its subject has.
  const terms = hits.length ? [] : queryTerms(text)
  const telling = terms.join(' ')
  const found = telling && telling !== text.toLowerCase() ? await searchWords(telling, categories) : hits
  return found.length || terms.length < 2 || !isQuestion(text) ? found : searchEach(terms.slice(0, MOST_TERMS), categories)
}

/** No text has all words of the question. Those with most of them may answer it. */
async function searchEach(terms: readonly string[], categories: Readonly<Record<string, Category>>): Promise<SearchHit[]> {
  const found = new Map<string, { hit: SearchHit; times: number }>()
  for (const term of terms) {
    const stem = termVariants(term).reduce((one, other) => (other.length < one.length ? other : one), term)
    for (const hit of await searchWords(stem, categories)) {
      const key = `${hit.type} ${hit.id}`
      found.set(key, { hit: found.get(key)?.hit ?? hit, times: (found.get(key)?.times ?? 0) + 1 })
    }
  }
  const best = [...found.values()].sort((a, b) => b.times - a.times || b.hit.score - a.hit.score)
  return best.slice(0, TOTAL).map(({ hit }) => hit)
}

async function searchWords(text: string, categories: Readonly<Record<string, Category>>): Promise<SearchHit[]> {
  const folded = fold(text)
  const found = new Map<string, SearchHit>()
  for (const [name, category] of Object.entries(categories)) {
    try {
      for (const hit of await category({ text, folded, words: folded.split(' ') })) {
        const key = `${hit.type} ${hit.id}`
        if (hit.score > (found.get(key)?.score ?? 0)) found.set(key, hit)
      }
    } catch (error) {
      console.error(`[search] ${name} could not be searched:`, error)
    }
    await nextTurn()
  }
  return bestOf([...found.values()], folded, TOTAL)
}
