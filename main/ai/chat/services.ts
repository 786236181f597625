// What a turn looks things up with; each is loaded when it is first needed.
import type { RetrievalSource } from '../../knowledge/sources/index.ts'
import { meanings } from '../../knowledge/vectors/index.ts'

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
/** Empty when the page could not be read. */
export async function readWebPage(address: string, limit: number): Promise<string> {
  const { fetchPageText, isFetchFailure } = await import('../../knowledge/web/index.ts')
  const text = await fetchPageText(address, limit)
  return isFetchFailure(text) ? '' : text
}
/** What leaves the computer: a few words, never a page that the user pasted. */
export async function toWebQuery(text: string): Promise<string> {
  const { deriveQuery } = await import('../../knowledge/research/index.ts')
  return deriveQuery(text)
}

export async function findMail(question: string): Promise<MailFinds> {
  const { mailGroundingForQuestion } = await import('../../mail/grounding.ts')
  return mailGroundingForQuestion(question)
}

export const searchesByMeaning = async (): Promise<boolean> => meanings().isActive('document') || meanings().isActive('knowledge')
