// What an address field proposes while somebody types: what the line most likely means, and the pages they have seen.
import type { HistoryEntry } from '../../../../shared/records/focus.ts'
import { type AddressIntent, listAddressBarIntents, type TitledTarget } from '../../../../shared/webAddress/addressIntents.ts'

export type Suggestion = AddressIntent | { kind: 'page'; url: string; title: string }

const MOST_PAGES = 6

const withoutEnd = (url: string) => url.replace(/\/$/, '')

/** The first is what Enter does: an address, or else the search. With nothing typed, the pages seen last. */
export function listSuggestions(typed: string, seen: readonly HistoryEntry[], targets: readonly TitledTarget[]): Suggestion[] {
  const intents = listAddressBarIntents(typed, targets)
  const first = intents.find(({ kind }) => kind === 'url') ?? intents.find(({ kind }) => kind === 'search')
  const address = first?.kind === 'url' ? withoutEnd(first.url) : null
  const words = typed.toLowerCase().split(/\s+/).filter(Boolean)
  const pages = seen
    .filter(({ title, url }) => withoutEnd(url) !== address && words.every((word) => `${title} ${url}`.toLowerCase().includes(word)))
    .slice(0, MOST_PAGES)
    .map(({ url, title }) => ({ kind: 'page' as const, url, title }))
  return [...(first ? [first] : []), ...pages, ...intents.filter((intent) => intent !== first)]
}
