// Blends how near two texts are in meaning with how many words they share.

export interface Scored<T> {
  item: T
  /** 0 when no word matches. */
  keyword: number
  /** The cosine of both meanings; null when one of them is unknown. */
  semantic: number | null
  /** So much nearer than the others that no shared word has to vouch for it. */
  isClear?: true
}
export interface Coverage {
  total: number
  embedded: number
  stale: number
  usable: number
  fraction: number
}

export function cosineSim(a: readonly number[], b: readonly number[]): number {
  if (!a.length || a.length !== b.length) return 0
  let product = 0
  let ofA = 0
  let ofB = 0
  for (let at = 0; at < a.length; at++) {
    const x = a[at] ?? 0
    const y = b[at] ?? 0
    product += x * y
    ofA += x * x
    ofB += y * y
  }
  return ofA && ofB ? product / Math.sqrt(ofA * ofB) : 0
}

export function coverageFor(
  ids: readonly string[],
  records: ReadonlyMap<string, { model: string | null }>,
  activeModel: string | null,
): Coverage {
  const found = ids.flatMap((id) => records.get(id) ?? [])
  const usable = found.filter(({ model }) => activeModel !== null && model === activeModel).length
  return {
    total: ids.length,
    embedded: found.length,
    stale: found.length - usable,
    usable,
    fraction: ids.length ? usable / ids.length : 1,
  }
}

/**
 * How much of the way from an unrelated text to the question itself a text must have gone to be clearly near. Models differ in what
 * they call unrelated (0.1 with some, 0.7 with others), so the texts that have nothing to do with the question are the measure.
 */
const CLEAR_SHARE = 0.3

function clearNearness(near: readonly number[]): number {
  const unrelated = near.toSorted((a, b) => a - b)[Math.floor((near.length - 1) / 4)] ?? 1
  return unrelated + CLEAR_SHARE * (1 - unrelated)
}

/** Keeps a nearness in meaning where it is clear, or where shared words vouch for it: otherwise anything is near to something. */
export function gateSemantic<T>(
  scored: readonly Scored<T>[],
  { relFrac = 0.85, maxKeep = 6, paraphraseFrac = 0.92 }: { relFrac?: number; maxKeep?: number; paraphraseFrac?: number } = {},
): Scored<T>[] {
  const near = scored.filter(({ semantic }) => (semantic ?? 0) > 0)
  const nearness = ({ semantic }: Scored<T>) => semantic ?? 0
  const top = near.reduce((most, entry) => Math.max(most, nearness(entry)), 0)
  const band = near
    .filter((entry) => nearness(entry) >= relFrac * top)
    .sort((a, b) => nearness(b) - nearness(a))
    .slice(0, maxKeep)
  const anchor = band.find(({ keyword }) => keyword > 0)
  const kept = new Set(anchor && band.filter((entry) => entry.keyword > 0 || nearness(entry) >= paraphraseFrac * nearness(anchor)))
  const least = clearNearness(scored.flatMap(({ semantic }) => semantic ?? []))
  const clear = new Set(band.filter((entry) => nearness(entry) >= least))
  return scored.map((entry) => {
    if (clear.has(entry)) return { ...entry, isClear: true }
    return entry.semantic === null || kept.has(entry) ? entry : { ...entry, semantic: null }
  })
}

export interface BlendOptions {
  semWeight?: number
  kwWeight?: number
  threshold?: number
  limit?: number
  /** The share of items whose meaning is known: below 1, some places are kept for those found by words alone. */
  coverage?: number
}

export function blendSemantic<T>(
  scored: readonly Scored<T>[],
  { semWeight = 0.7, kwWeight = 0.3, threshold = 0.01, limit, coverage }: BlendOptions = {},
): T[] {
  const mostWords = scored.reduce((most, { keyword }) => Math.max(most, keyword), 1)
  const ranked = scored
    .map((entry) => ({ entry, score: semWeight * Math.max(0, entry.semantic ?? 0) + (kwWeight * entry.keyword) / mostWords }))
    .filter(({ score }) => score > threshold)
    .sort((a, b) => b.score - a.score)
    .map(({ entry }) => entry)
  if (limit === undefined) return ranked.map(({ item }) => item)
  const isPartial = coverage !== undefined && Number.isFinite(coverage) && coverage < 1 && limit > 0
  const reserve = isPartial ? Math.min(Math.floor(limit / 2), Math.round(limit * (1 - coverage) * 0.5)) : 0
  const chosen = new Set(ranked.slice(0, Math.max(0, limit - reserve)))
  const fill = (entries: readonly Scored<T>[]) => {
    for (const entry of entries) if (chosen.size < limit) chosen.add(entry)
  }
  fill(ranked.filter(({ semantic }) => semantic === null))
  fill(ranked)
  return [...chosen].map(({ item }) => item)
}

export const semanticShare = (scored: readonly Scored<unknown>[]): number =>
  scored.length ? scored.filter(({ semantic }) => semantic !== null).length / scored.length : 1
