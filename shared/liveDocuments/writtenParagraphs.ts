// Which paragraph is which, while somebody writes on in them: they are told by their words.
import { isObject } from '../records/common.ts'
import type { Sequence } from './findSame.ts'

type Fields = Readonly<Record<string, unknown>>

export const holdsBlocks = ({ content }: Fields): boolean =>
  Array.isArray(content) && content.some((child) => isObject(child) && (Array.isArray(child.content) || child.type === 'paragraph'))

/** The places of all old paragraphs, in their order: -1 for those that are gone. Each of a long page may be compared with all others. */
export function findWrittenOn(base: Sequence, other: Sequence): number[] {
  const contents = other.map((one) => JSON.stringify(one))
  const [before, read] = [base.map(readWords), other.map(readWords)]
  const find = (old: number, from: number, to: number) => {
    // One that is empty was written in rather than that somebody wrote before it: the empty one below was begun with Enter.
    const same = isEmptyLine(base[old]) ? -1 : contents.indexOf(JSON.stringify(base[old]), from)
    if (same >= 0 && same < to) return same
    return other.findIndex((one, at) => at >= from && at < to && isWrittenOn(base[old], one, before[old], read[at]))
  }
  const places = base.map(() => -1)
  const placeThose = (isWanted: (words: Words | undefined) => boolean) => {
    const ends = places.map(() => other.length)
    for (let at = places.length - 2; at >= 0; at--) ends[at] = (places[at + 1] ?? -1) >= 0 ? (places[at + 1] ?? 0) : (ends[at + 1] ?? 0)
    let from = 0
    for (const at of places.keys()) {
      if (isWanted(before[at])) places[at] = find(at, from, ends[at] ?? 0)
      from = Math.max(from, (places[at] ?? -1) + 1)
    }
  }
  placeThose((words) => !!words?.text)
  // Any text may have begun in an empty one, but for those that stood beside it.
  placeThose((words) => !words?.text)
  return places
}

/** Marks a paragraph that was put in for one that is gone. */
export const GONE = 'isGone'

export const wordsOf = (element: unknown): string[] => {
  if (Array.isArray(element)) return element.flatMap(wordsOf)
  if (!isObject(element)) return []
  return typeof element.text === 'string' ? element.text.split(/\s+/).filter(Boolean) : wordsOf(element.content)
}
interface Words {
  text: string
  list: readonly string[]
  all: ReadonlySet<string>
}
function readWords(element: unknown): Words {
  const list = wordsOf(element)
  return { text: list.join(' '), list, all: new Set(list) }
}
/** One becomes the other by a key. */
const isLine = ({ type }: Fields): boolean => type === 'paragraph' || type === 'heading'
/** Or an item of a list with nothing else in it. */
export function isEmptyLine(element: unknown): boolean {
  if (!isObject(element)) return false
  const content = Array.isArray(element.content) ? element.content : []
  return isLine(element) ? !content.length : /Item$/.test(String(element.type)) && content.length === 1 && isEmptyLine(content[0])
}
/** More than half of its words are still there, or most new ones were, or one text begins as the other: somebody got it half written, or blank. */
function isWrittenOn(old: unknown, now: unknown, before: Words = readWords(old), { text, list, all }: Words = readWords(now)): boolean {
  if (!isObject(old) || !isObject(now) || (old.type !== now.type && !(isLine(old) && isLine(now)))) return false
  if (GONE in now) return true
  if (text.startsWith(before.text) || (text && before.text.startsWith(text))) return true
  const same = before.list.filter((word) => all.has(word)).length
  return same * 2 > before.list.length || (same >= LEAST_SHARED_WORDS && same * 2 > list.length)
}

/** Null where there is more than words. */
export function plainText(element: unknown): string | null {
  if (!isObject(element)) return null
  if (element.type === 'text' && typeof element.text === 'string') return element.text
  const parts = Array.isArray(element.content) ? element.content.map(plainText) : []
  return parts.length && !parts.includes(null) ? parts.join('') : null
}
/** So many words in a row are no chance. */
const LEAST_SHARED_WORDS = 3
/** Those that go on in the other list: somebody got them half written. */
export function findBegun(list: Sequence, other: Sequence): Set<unknown> {
  const texts = other.map(plainText)
  return new Set(
    list.filter((element) => {
      const text = plainText(element)
      return text !== null && texts.some((whole) => whole?.startsWith(text)) && wordsOf(element).length >= LEAST_SHARED_WORDS
    }),
  )
}
