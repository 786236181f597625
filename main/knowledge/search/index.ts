// The search over everything: one typed query, one list of what in the workspace has it.
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { SearchHit } from '../../../shared/records/searchHit.ts'
import { fold } from '../ranking/fold.ts'
import { queryTerms } from '../ranking/index.ts'
import { CATEGORIES, type Category } from './categories.ts'

export { type MailSearchItem, setMailSearchCache } from './categories.ts'
export { contentToText, makeSnippet, scoreMatch, semanticHitScore } from './text.ts'

const LEAST = 2
const TOTAL = 40

/** The best first. */
export async function searchAll(typed: string, categories: Readonly<Record<string, Category>> = CATEGORIES): Promise<SearchHit[]> {
  const text = typed.replace(/\s+/g, ' ').trim()
  if (text.length < LEAST) return []
  const hits = await searchWords(text, categories)
  // A question has words that no text about its subject has.
  const telling = hits.length ? '' : queryTerms(text).join(' ')
  return telling && telling !== text.toLowerCase() ? searchWords(telling, categories) : hits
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
  return [...found.values()].sort((a, b) => b.score - a.score).slice(0, TOTAL)
}
