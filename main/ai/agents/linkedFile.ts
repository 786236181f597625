// The text of a file that a widget links to. Agents on a timer ask for the same file again and again.
import { fetchOutside, type OutsideOptions, readUpTo } from '../../files/outside.ts'
import { extractTextFromBuffer, isFailureText } from '../../knowledge/files/index.ts'

const LARGEST = 25 * 1024 * 1024
const PATIENCE = 12_000
const KEPT_FOR = 10 * 60_000
const MOST_KEPT = 20

const kept = new Map<string, { at: number; text: string }>()

/** The ending of an address that names a document; null for one that is read as a page. */
export const documentEnding = (address: string): string | null =>
  /\.(pdf|docx|xlsx|xls|csv)(?:\?|#|$)/i.exec(address)?.[1]?.toLowerCase() ?? null

/** Always a text, in brackets when the file gave none. */
export async function readLinkedFile(
  address: string,
  ending: string,
  mayReach?: OutsideOptions['mayReach'],
  now = Date.now(),
): Promise<string> {
  const known = kept.get(address)
  if (known && now - known.at < KEPT_FOR) return known.text
  try {
    const answer = await fetchOutside(address, { signal: AbortSignal.timeout(PATIENCE), ...(mayReach && { mayReach }) })
    if (answer.status < 200 || answer.status > 299) {
      answer.cancel()
      return `(could not download ${address}: HTTP ${answer.status})`
    }
    const bytes = await readUpTo(LARGEST, answer)
    if (!bytes) answer.cancel()
    const read = bytes && (await extractTextFromBuffer(bytes, ending, answer.headers['content-type'] ?? ''))
    const text = read?.trim() && !isFailureText(read) ? `File at ${address}:\n\n${read}` : `(couldn't read the text of ${address})`
    kept.delete(address)
    kept.set(address, { at: now, text })
    for (const oldest of kept.keys()) if (kept.size > MOST_KEPT) kept.delete(oldest)
    return text
  } catch (fault) {
    return `(could not download ${address}: ${fault instanceof Error ? fault.message : String(fault)})`
  }
}
