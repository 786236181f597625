// Ranks what was found for a question, merges the finds of several places and drops what does not speak of it.
import { bestPassages, makeTermSnippet, PASSAGE_GAP, PASSAGE_TEXT_CAP, variantsOf } from './passages.ts'
import { queryTerms, termMatches } from './terms.ts'

/** Something of the workspace that grounds an answer. */
export interface RetrievalSource {
  docId: string
  title: string
  docType: string
  snippet: string
  /** The passages that speak of the question. */
  text: string
  score: number
  /** Its meaning is so clearly the question's that it needs no word of it. */
  byMeaning?: true
  /** Whether it stands on the desks in question; absent when no desks were given. */
  inScope?: boolean
  summary?: string
  category?: string
  dates?: string[]
  entities?: string[]
}
export type SourceRecord = Pick<RetrievalSource, 'docId' | 'title' | 'docType' | 'text'>

export const OFF_SCOPE_DEMOTION = 0.45
const MIN_ABSOLUTE_SCORE = 0.08
const MIN_SHARE_OF_BEST = 0.3
const MOST_HALF_FITTING = 2

export function rankSources(query: string, sources: readonly SourceRecord[], limit = 6): RetrievalSource[] {
  const terms = queryTerms(query)
  if (!terms.length) return []
  const variants = variantsOf(terms)
  const found: RetrievalSource[] = []
  for (const { docId, title, docType, text } of sources) {
    const lowerTitle = title.toLowerCase()
    const titleScore = 4 * terms.filter((term) => lowerTitle.includes(term)).length
    const { passages, score } = bestPassages(text, variants)
    if (titleScore + score <= 0) continue
    found.push({
      docId,
      title: title || 'Untitled',
      docType,
      snippet: makeTermSnippet(score ? (passages[0] ?? text) : text, terms),
      text: passages.join(PASSAGE_GAP).slice(0, PASSAGE_TEXT_CAP),
      score: titleScore + score,
    })
  }
  return found.sort((a, b) => b.score - a.score).slice(0, limit)
}

/** What stands on the desks in question first; the rest counts less than half. */
export function mergeScopedPools(
  inScope: readonly RetrievalSource[],
  offScope: readonly RetrievalSource[],
  limit: number,
  demotion = OFF_SCOPE_DEMOTION,
): RetrievalSource[] {
  return [
    ...inScope.map((source) => ({ ...source, inScope: true })),
    ...offScope.map((source) => ({ ...source, inScope: false, score: source.score * demotion })),
  ]
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
}

/** The first of every pool, then the second of every pool, and so on; what stands elsewhere comes after all of that. */
export function interleaveByAffinity(pools: readonly (readonly RetrievalSource[])[], limit: number): RetrievalSource[] {
  const taken = new Map<string, RetrievalSource>()
  for (const wanted of [true, false]) {
    const part = pools.map((pool) => pool.filter(({ inScope }) => (inScope !== false) === wanted))
    const longest = Math.max(0, ...part.map(({ length }) => length))
    for (let rank = 0; rank < longest; rank++)
      for (const pool of part) {
        const source = pool[rank]
        if (source && taken.size < limit && !taken.has(source.docId)) taken.set(source.docId, source)
      }
  }
  return [...taken.values()]
}

/** How many terms of a question a source must have to count as speaking of it. */
export const coverageNeeded = (termCount: number): number => (termCount <= 1 ? 1 : Math.min(4, Math.max(2, Math.ceil(termCount / 2))))

/**
 * A source on the desk in view needs one word of the question; any other must earn its place. A word that none of them has, such as
 * "cost" where only prices stand, speaks against none of them. Scores are compared within a pool, words across all.
 */
export function relevantInPools(
  query: string,
  pools: readonly (readonly RetrievalSource[])[],
  onDesk?: ReadonlySet<string>,
): RetrievalSource[][] {
  const terms = queryTerms(query)
  if (!terms.length) return pools.map((pool) => [...pool])
  const hits = new Map(pools.flat().map((source) => [source, terms.filter((term) => termMatches(`${source.title}\n${source.text}`, term))]))
  const known = new Set([...hits.values()].flat()).size
  const kept = pools.map((pool) => {
    const best = Math.max(...pool.map(({ score }) => score))
    return pool.filter((source) => {
      const { docId, score, byMeaning } = source
      const count = hits.get(source)?.length ?? 0
      if (byMeaning || (onDesk?.has(docId) && count > 0)) return true
      return count >= coverageNeeded(known) && score >= MIN_SHARE_OF_BEST * best && score >= MIN_ABSOLUTE_SCORE
    })
  })
  if (!known || kept.some(({ length }) => length)) return kept
  // One speaks of the guests and another of the parking: either may answer where guests can park.
  return pools.map((pool) => pool.filter((source) => 2 * (hits.get(source)?.length ?? 0) >= known).slice(0, MOST_HALF_FITTING))
}

export const relevanceGate = (query: string, sources: readonly RetrievalSource[], onDesk?: ReadonlySet<string>): RetrievalSource[] =>
  relevantInPools(query, [sources], onDesk)[0] ?? []
