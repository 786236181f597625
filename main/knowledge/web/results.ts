// Reads the results page of the search engine and puts first what the question is about.
import { decodeReferences, tagsOf, textOf } from './html.ts'

export interface WebSearchResult {
  title: string
  url: string
  domain: string
  snippet: string
}

/** Sites that list or review others. */
const AGGREGATORS: ReadonlySet<string> = new Set(
  `yelp.com tripadvisor.com yellowpages.com foursquare.com mapquest.com bbb.org angi.com thumbtack.com opentable.com facebook.com
  instagram.com pinterest.com reddit.com quora.com`.split(/\s+/),
)
export function isAggregator(domain: string): boolean {
  const labels = domain.split('.')
  return labels.some((_, at) => AGGREGATORS.has(labels.slice(at).join('.')))
}

const attribute = (attributes: string, name: string): string | null => {
  const found = new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(attributes)
  return found ? (found[1] ?? found[2] ?? '') : null
}
/** The engine leads through its own address first. */
function targetOf(href: string): URL | null {
  let address = decodeReferences(href)
  const real = /[?&]uddg=([^&]*)/.exec(address)?.[1]
  try {
    if (real) address = decodeURIComponent(real)
  } catch {
    // The address as it stands is the better guess.
  }
  if (address.startsWith('//')) address = `https:${address}`
  return /^https?:\/\//i.test(address) && URL.canParse(address) ? new URL(address) : null
}

export function parseResults(html: string, limit = 5, engine = 'duckduckgo.com'): WebSearchResult[] {
  const links: { title: string; href: string }[] = []
  const snippets: string[] = []
  let open: { kind: string; href: string; end: number } | null = null
  for (const { name, attributes, start, end } of tagsOf(html)) {
    const kind = name.startsWith('/') ? null : attribute(attributes, 'class')
    if (name === '/a' && open) {
      const text = textOf(html.slice(open.end, start), '')
      if (open.kind === 'result__a') links.push({ title: text, href: open.href })
      else snippets.push(text)
      open = null
    } else if (kind === 'result__snippet' || (kind === 'result__a' && name === 'a')) {
      open = { kind, href: attribute(attributes, 'href') ?? '', end }
    }
  }
  return links
    .flatMap(({ title, href }, at) => {
      const url = targetOf(href)
      const domain = url?.hostname.replace(/^www\./, '') ?? ''
      // Its own links are advertisements; they keep their snippets to themselves.
      if (!url || !title || domain.endsWith(engine)) return []
      return [{ title, url: url.href, domain, snippet: snippets[at] ?? '' }]
    })
    .slice(0, limit)
}

const EMPTY_WORDS: ReadonlySet<string> = new Set(['the', 'and', 'for', 'near', 'best', 'top', 'www', 'com'])
/** Whether the site's name is what the question names. */
export function domainMatchesQuery(domain: string, query: string): boolean {
  const root = domain
    .split('.')
    .slice(0, -1)
    .join('')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
  const terms = (query.toLowerCase().match(/[a-z0-9]{3,}/g) ?? []).filter((term) => !EMPTY_WORDS.has(term))
  if (root.length < 4 || !terms.length) return false
  const joined = terms.join('')
  return root.includes(joined) || joined.includes(root) || terms.filter((term) => term.length >= 4 && root.includes(term)).length >= 2
}

export function rankWebResults(query: string, results: readonly WebSearchResult[]): WebSearchResult[] {
  return results
    .map((result, at) => ({
      result,
      place: at + (isAggregator(result.domain) ? 2.5 : 0) - (domainMatchesQuery(result.domain, query) ? 3 : 0),
    }))
    .sort((a, b) => a.place - b.place)
    .map(({ result }) => result)
}
