// Searches the web and reads pages for the assistant, without a browser. Nothing here fails: a search that does not work finds
// nothing, and a page that does not open gives a sentence in parentheses.
import { cutText } from '../../../shared/cutText.ts'
import { fetchOutside, type OutsideAnswer, type OutsideOptions } from '../../files/outside.ts'
import { htmlToText } from './html.ts'
import { parseResults, rankWebResults, type WebSearchResult } from './results.ts'

export type { WebSearchResult } from './results.ts'

export const PAGE_FETCH_TIMEOUT_MS = 9000
export const PAGE_TEXT_LIMIT = 7000
/** Shorter words say nothing that a search engine could answer. */
export const WEB_SEARCH_MIN_QUERY = 15
const LEAST_PAGE_BYTES = 65_536
const SEARCH_MS = 6000
const SEARCH_BYTES = 512 * 1024

const BROWSER = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko)'
const PAGE_AGENT = `${BROWSER} OmbriDeskDeskAgent/1.0`
/** The results page is plain for browsers alone. */
const SEARCH_AGENT = `${BROWSER} Chrome/130.0 Safari/537.36`

/** Tests have an engine of their own. */
export const searchEngine = { address: 'https://html.duckduckgo.com/html/' }

async function readBytes({ body, cancel }: OutsideAnswer, most: number): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let length = 0
  try {
    for await (const piece of body) {
      pieces.push(piece)
      length += piece.length
      if (length >= most) break
    }
  } finally {
    cancel()
  }
  return Buffer.concat(pieces)
}

/** In the letters that the page was written in. */
function decode(bytes: Buffer, type: string): string {
  const head = () => /<meta[^>]{0,200}?charset\s*=\s*["']?([\w-]+)/i.exec(bytes.subarray(0, 4096).toString('latin1'))?.[1]
  const charset = /charset\s*=\s*["']?([\w-]+)/i.exec(type)?.[1] ?? head()
  try {
    return new TextDecoder(charset || 'utf-8').decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}

const reasonOf = (fault: unknown, time: AbortSignal): string =>
  time.aborted ? 'timed out' : (fault instanceof Error && fault.message) || String(fault)

export async function fetchPageText(
  address: string,
  limit = PAGE_TEXT_LIMIT,
  timeoutMs = PAGE_FETCH_TIMEOUT_MS,
  { mayReach }: Pick<OutsideOptions, 'mayReach'> = {},
): Promise<string> {
  const typed = address.trim()
  if (!typed) return '(no URL)'
  const target = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`
  const time = AbortSignal.timeout(timeoutMs)
  try {
    const answer = await fetchOutside(target, { headers: { 'user-agent': PAGE_AGENT }, signal: time, mayReach })
    const type = answer.headers['content-type'] ?? ''
    const isOk = answer.status >= 200 && answer.status < 300
    if (!isOk || !/text|html|json|xml/i.test(type)) {
      answer.cancel()
      return isOk ? `(${target} is ${type || 'a non-text resource'})` : `(could not load ${target}: HTTP ${answer.status})`
    }
    const text = decode(await readBytes(answer, Math.max(8 * limit, LEAST_PAGE_BYTES)), type)
    return cutText(/json/i.test(type) ? text : htmlToText(text), limit)
  } catch (fault) {
    return `(could not load ${target}: ${reasonOf(fault, time)})`
  }
}
export const isFetchFailure = (text: string): boolean => text.startsWith('(') && text.endsWith(')')

export async function searchWeb(query: string, limit = 5, { mayReach }: Pick<OutsideOptions, 'mayReach'> = {}): Promise<WebSearchResult[]> {
  const wanted = query.trim()
  if (wanted.length < WEB_SEARCH_MIN_QUERY) return []
  const time = AbortSignal.timeout(SEARCH_MS)
  try {
    const address = `${searchEngine.address}?q=${encodeURIComponent(wanted)}`
    const answer = await fetchOutside(address, { headers: { 'user-agent': SEARCH_AGENT }, signal: time, mayReach })
    if (answer.status < 200 || answer.status > 299) {
      answer.cancel()
      throw new Error(`HTTP ${answer.status}`)
    }
    const html = decode(await readBytes(answer, SEARCH_BYTES), answer.headers['content-type'] ?? '')
    return rankWebResults(wanted, parseResults(html, 2 * limit)).slice(0, limit)
  } catch (fault) {
    console.warn(`[web] the search did not work: ${reasonOf(fault, time)}`)
    return []
  }
}
