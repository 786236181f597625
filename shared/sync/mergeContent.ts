// The content of one work widget that was written in at two places before either knew of the other: words of both stay.
import { mergeBodies, mergeUnlessClashing } from '../liveDocuments/mergeBodies.ts'
import { joinTexts } from '../mergeTexts.ts'
import { isObject, parseJson } from '../records/common.ts'

/** The content of others is an id, or settings that belong together. */
export const WRITTEN_KINDS = [
  ...['sticky', 'note', 'markdown', 'page', 'living-doc', 'card', 'custom-block'],
  ...['task-list', 'mindmap', 'diagram', 'scratchpad'],
]

export interface MergedContent {
  content: string
  /** Both changed the same words. In a plain text both versions stand one after the other, elsewhere the later one alone. */
  areApart: boolean
}

/** Null where they cannot be put together: then the later one holds as a whole. */
export function mergeContent(base: string, later: string, earlier: string): MergedContent | null {
  const [known, first, second] = [base, later, earlier].map((text) => (text.startsWith('{') ? parseJson(text) : null))
  // Both have begun in a new one.
  const old = known ?? (base === '' ? whatIsSame(first, second) : null)
  if (!old && !first && !second) {
    const { text, areApart } = joinTexts(base, later, earlier)
    return { content: text, areApart }
  }
  if (!isObject(old) || !isObject(first) || !isObject(second)) return null
  // The words of a card.
  const [oldWords, laterWords, earlierWords] = [old.body, first.body, second.body]
  const hasWords = typeof oldWords === 'string' && typeof laterWords === 'string' && typeof earlierWords === 'string'
  const words = hasWords ? joinTexts(oldWords, laterWords, earlierWords) : null
  const rest = words ? [old, first, second].map((content) => ({ ...content, body: words.text })) : [old, first, second]
  const [restOfOld, restOfLater, restOfEarlier] = rest
  const whole = mergeUnlessClashing(restOfOld, restOfLater, restOfEarlier)
  return {
    content: JSON.stringify(whole ?? mergeBodies(restOfOld, restOfLater, restOfEarlier)),
    areApart: whole === null || words?.areApart === true,
  }
}

/** Without what either has put into lists: it was added. */
function whatIsSame(first: unknown, second: unknown): unknown {
  if (Array.isArray(first) && Array.isArray(second)) return []
  if (!isObject(first) || !isObject(second)) return first === second ? first : undefined
  return Object.fromEntries(Object.keys(first).map((key) => [key, whatIsSame(first[key], second[key])]))
}
