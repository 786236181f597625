// What a typed line most likely means: an address, a place to go to, a search, or a question for the assistant.
import { toHttpUrl } from './toHttpUrl.ts'

export interface TitledTarget {
  kind: 'desk' | 'document' | 'page'
  id: string
  title: string
}
export type AddressIntent =
  | { kind: 'url'; url: string }
  /** `url` holds the words to search for. */
  | { kind: 'search'; url: string }
  | { kind: 'goto'; target: TitledTarget }
  | { kind: 'ask' }

const MOST_CHARACTERS = 160
const MOST_WORDS = 12
const OPEN = /^(open|go to|goto|show|show me|take me to|jump to|switch to)\s+(.+)$/i
const SEARCH = /^(?:search(?: the web)?(?: for)?|google|look up|find online)\s+(.+)$/i
const QUESTION = /^(?:who|what|when|where|why|how|which|whose|is|are|am|was|were|do|does|did|can|could|should|would|will|may)\b/i
export const isQuestion = (text: string): boolean => text.endsWith('?') || QUESTION.test(text)
const REQUEST = /^(?:please|help|tell|explain|write|draft|plan|make|create|summari[sz]e|compare|suggest|list|give|i|my|we|let's)\b/i

/** Names of files look like hosts. */
const FILE =
  /^[^/]+\.(?:txt|md|csv|tsv|json|pdf|docx?|xlsx?|pptx?|odt|ods|odp|rtf|html?|png|jpe?g|gif|webp|svg|bmp|mp4|mov|webm|mp3|wav|m4a)$/i

/** One word that reads as a host or an address. */
export function readTypedAddress(text: string): string | null {
  if (!text || /\s/.test(text) || FILE.test(text)) return null
  const url = toHttpUrl(text)
  if (!url) return null
  // Of a bare number the browser would make an address, too.
  const isNumbered = /^\d+\.\d+\.\d+\.\d+$/.test(url.hostname) && text.includes(url.hostname)
  const isHost = url.hostname === 'localhost' || isNumbered || /^[^.].*\.\p{L}{2,}$/u.test(url.hostname)
  return isHost ? url.href : null
}

const wordsOf = (text: string): string[] => text.match(/[a-z0-9]+/g) ?? []
const begins = (a: string, b: string) => a.startsWith(b) || b.startsWith(a)

function titleScore(title: string, query: string, words: readonly string[]): number {
  if (title === query) return 4
  if (begins(title, query)) return 3
  if (title.includes(query) || query.includes(title)) return 2
  const own = wordsOf(title)
  return words.length && words.every((word) => own.some((one) => begins(one, word))) ? 1 : 0
}

/** The best first; of equals the one with the shorter title. */
export function rankWidgetsByTitle<T extends { title: string }>(query: string, targets: readonly T[], limit = 3): T[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return []
  const words = wordsOf(wanted)
  return targets
    .flatMap((target) => {
      const title = target.title.trim().toLowerCase()
      const score = title ? titleScore(title, wanted, words) : 0
      return score ? [{ target, score, length: title.length }] : []
    })
    .sort((a, b) => b.score - a.score || a.length - b.length)
    .slice(0, limit)
    .map(({ target }) => target)
}

/** For a field of one line. The first is what Enter does; nothing at all means that the text is for the assistant. */
export function suggestAddressBarIntents(
  typed: string,
  targets: readonly TitledTarget[],
  { chatFirst = false }: { chatFirst?: boolean } = {},
): AddressIntent[] {
  const text = typed.trim()
  if (!text || text.includes('\n') || text.length > MOST_CHARACTERS) return []
  const ask: AddressIntent = { kind: 'ask' }
  const address = readTypedAddress(text)
  if (address) return [{ kind: 'url', url: address }, ask]
  const place = OPEN.exec(text)?.[2]?.trim()
  if (place) {
    const url = readTypedAddress(place)
    const found: AddressIntent[] = [
      ...(url ? [{ kind: 'url', url } as const] : []),
      ...rankWidgetsByTitle(place, targets, 2).map((target) => ({ kind: 'goto', target }) as const),
    ]
    if (found.length) return [...found, ask]
  }
  const words = SEARCH.exec(text)?.[1]
  if (words) return [{ kind: 'search', url: words }, ask]
  if (text.endsWith('?') || QUESTION.test(text) || REQUEST.test(text)) return []
  if (text.split(/\s+/).length > MOST_WORDS) return []
  const search: AddressIntent = { kind: 'search', url: text }
  return chatFirst ? [ask, search] : [search, ask]
}

/** For a box that shows every choice, the best first and none twice. */
export function listAddressBarIntents(typed: string, targets: readonly TitledTarget[]): AddressIntent[] {
  const text = typed.trim()
  if (!text) return []
  const ask: AddressIntent = { kind: 'ask' }
  const search: AddressIntent = { kind: 'search', url: text }
  const address = readTypedAddress(text)
  if (address) return [{ kind: 'url', url: address }, search, ask]
  const goTo = (target: TitledTarget): AddressIntent => ({ kind: 'goto', target })
  const place = OPEN.exec(text)?.[2]?.trim()
  if (place) {
    const url = readTypedAddress(place)
    const found: AddressIntent[] = url ? [{ kind: 'url', url }] : []
    found.push(...rankWidgetsByTitle(place, targets, 3).map(goTo))
    if (found.length) return [...found, ask, search]
  }
  if (text.endsWith('?') || QUESTION.test(text) || REQUEST.test(text)) return [ask, search]
  const [best] = rankWidgetsByTitle(text, targets, 1)
  if (!best) return [search, ask]
  return best.title.toLowerCase() === text.toLowerCase() ? [goTo(best), search, ask] : [search, ask, goTo(best)]
}
