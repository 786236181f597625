// What a turn looks things up with. Services that this version does not have find nothing.
import type { RetrievalSource } from '../../knowledge/sources/index.ts'
import { meanings } from '../../knowledge/vectors/index.ts'
import { asOneLine } from '../prompt/index.ts'
import { findService } from '../prompt/neighbours.ts'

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
const LONGEST_QUERY = 240

const web = () => import.meta.glob('../../knowledge/web/index.ts')

export async function searchTheWeb(query: string, limit: number): Promise<WebResult[]> {
  const search = await findService<(query: string, limit: number) => Promise<WebResult[]>>(web(), 'searchWeb')
  return (await search?.(query, limit)) ?? []
}
/** Empty when the page could not be read. */
export async function readWebPage(address: string, limit: number): Promise<string> {
  const read = await findService<(address: string, limit: number) => Promise<string>>(web(), 'fetchPageText')
  const isFailure = await findService<(text: string) => boolean>(web(), 'isFetchFailure')
  const text = (await read?.(address, limit)) ?? ''
  return isFailure?.(text) ? '' : text
}
/** What leaves the computer: a few words, never a page that the user pasted. */
export async function toWebQuery(text: string): Promise<string> {
  const derive = await findService<(text: string) => string>(import.meta.glob('../../knowledge/research/index.ts'), 'deriveQuery')
  if (derive) return derive(text)
  const line = asOneLine(text)
  return line.length > LONGEST_QUERY ? line.slice(0, LONGEST_QUERY).replace(/\s\S*$/, '') : line
}

export async function findMail(question: string): Promise<MailFinds> {
  const find = await findService<(question: string) => Promise<MailFinds>>(
    import.meta.glob('../../mail/{index,grounding}.ts'),
    'mailGroundingForQuestion',
  )
  return (await find?.(question)) ?? { sources: [], notDownloaded: 0 }
}

export const searchesByMeaning = async (): Promise<boolean> => meanings().isActive('document') || meanings().isActive('knowledge')
