// The first pages of a search, read in full as far as they come in time.
import { fetchPageText, isFetchFailure, type WebSearchResult } from './index.ts'

export interface WebFind extends WebSearchResult {
  /** Of the page; empty when it was not read. */
  text: string
}
export interface PageReading {
  pages: number
  /** Characters of each page. */
  perPage: number
  budgetMs: number
}

export async function readWebPages(results: readonly WebSearchResult[], { pages, perPage, budgetMs }: PageReading): Promise<WebFind[]> {
  const finds = results.map((result) => ({ ...result, text: '' }))
  const reads = finds.slice(0, pages).map(async (find) => {
    const text = await fetchPageText(find.url, perPage).catch(() => '')
    find.text = isFetchFailure(text) ? '' : text
  })
  if (!reads.length) return finds
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<'late'>((done) => {
    timer = setTimeout(done, budgetMs, 'late')
  })
  const first = await Promise.race([Promise.all(reads), late])
  clearTimeout(timer)
  if (first !== 'late') return finds
  console.warn('[web] pages were not read in time: their short descriptions have to do')
  // Copies, so that a page that arrives later changes nothing any more.
  return results.map((result) => ({ ...result, text: '' }))
}
