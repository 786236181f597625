// What a turn looks things up with; each is loaded when it is first needed.
import type { RetrievalSource } from '../../knowledge/sources/index.ts'
import { meanings } from '../../knowledge/vectors/index.ts'
import { CHAT_PAGE_CHARS, CHAT_PAGES_READ, CHAT_RESEARCH_BUDGET_MS } from '../prompt/index.ts'

export interface WebResult {
  title: string
  url: string
  domain: string
  snippet: string
}
export interface MailFinds {
  sources: RetrievalSource[]
  /** Messages that match but have not been downloaded. */
  notDownloaded: number
}

export async function searchTheWeb(query: string, limit: number): Promise<WebResult[]> {
  const { searchWeb } = await import('../../knowledge/web/index.ts')
  return searchWeb(query, limit)
}
/** The first pages in full, as far as they come in time. */
export async function readPages(results: readonly WebResult[]): Promise<(WebResult & { text: string })[]> {
  const { readWebPages } = await import('../../knowledge/web/pages.ts')
  return readWebPages(results, { pages: CHAT_PAGES_READ, perPage: CHAT_PAGE_CHARS, budgetMs: CHAT_RESEARCH_BUDGET_MS })
}
/** Empty when the page could not be read. */
export async function readWebPage(address: string, limit: number): Promise<string> {
  const { fetchPageText, isFetchFailure } = await import('../../knowledge/web/index.ts')
  const text = await fetchPageText(address, limit)
  return isFetchFailure(text) ? '' : text
}
/** What leaves the computer: a few words, never a page that the user pasted. Empty when they are too few to search for. */
export async function toWebQuery(text: string): Promise<string> {
  const { deriveQuery } = await import('../../knowledge/research/index.ts')
  const { WEB_SEARCH_MIN_QUERY } = await import('../../knowledge/web/index.ts')
  const query = deriveQuery(text)
  return query.length < WEB_SEARCH_MIN_QUERY ? '' : query
}

export async function findMail(question: string): Promise<MailFinds> {
  const { mailGroundingForQuestion } = await import('../../mail/grounding.ts')
  return mailGroundingForQuestion(question)
}

export const searchesByMeaning = async (): Promise<boolean> => meanings().isActive('document') || meanings().isActive('knowledge')
