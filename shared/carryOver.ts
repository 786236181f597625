// What somebody has changed in one text is done in another that shares most of its words.
import { findSame } from './liveDocuments/mergeBodies.ts'

/** `now` began as `from`. Words of `from` that the other text has not stay away. */
export function carryOver(from: string, now: string, onto: string): string {
  if (now === from) return onto
  if (from === onto) return now
  const [old, own, other] = [readWords(from), readWords(now), readWords(onto)]
  const [inOwn, inOther] = [findKept(old, own), findKept(old, other)]
  const carried: Word[] = []
  let [nextOwn, nextOther] = [0, 0]
  let isLineMissing = false
  old.forEach((word, at) => {
    const [ownPlace, otherPlace] = [inOwn.get(at), inOther.get(at)]
    if (otherPlace !== undefined) {
      const there = other.slice(nextOther, otherPlace)
      nextOther = otherPlace + 1
      if (there.length) isLineMissing = false
      carried.push(...there)
    }
    if (ownPlace !== undefined) {
      const [first, ...more] = own.slice(nextOwn, ownPlace)
      nextOwn = ownPlace + 1
      // Whoever writes on in a line that is not there begins one.
      if (first) carried.push(isLineMissing && !first.space.includes('\n') ? { ...first, space: '\n' } : first, ...more)
      if (first) isLineMissing = false
    }
    if (otherPlace === undefined) isLineMissing ||= word.space.includes('\n')
    else isLineMissing = false
    if (ownPlace === undefined || otherPlace === undefined) return
    const space = own[ownPlace]?.space ?? ''
    carried.push({ word: word.word, space: space === word.space ? (other[otherPlace]?.space ?? '') : space })
  })
  return carried.map(({ space, word }, at) => (at ? space || (word && ' ') : space === ' ' ? '' : space) + word).join('')
}

/** Both changes of one text, word by word. Null where one has changed what the other took away, or both the same words. */
export function joinByWord(old: string, own: string, other: string): string | null {
  const words = readWords(old)
  const [ownChanges, otherChanges] = [own, other].map((text) => changesOf(words, readWords(text)))
  const doMeet = ownChanges?.some((one) =>
    otherChanges?.some((two) => (one.hasWords || two.hasWords) && Math.max(one.from, two.from) < Math.min(one.to, two.to)),
  )
  const isInside = (inner: readonly Change[] = [], outer: readonly Change[] = []) =>
    inner.some(({ from, to }) => from === to && outer.some((around) => around.from < from && to < around.to))
  if (doMeet || isInside(ownChanges, otherChanges) || isInside(otherChanges, ownChanges)) return null
  return carryOver(old, own, other)
}

interface Change {
  from: number
  to: number
  hasWords: boolean
}
function changesOf(old: readonly Word[], now: readonly Word[]): Change[] {
  let [from, next] = [0, 0]
  return [...findKept(old, now)].flatMap(([to, place]) => {
    const change = { from, to, hasWords: place > next }
    from = to + 1
    next = place + 1
    return change.from < to || change.hasWords ? [change] : []
  })
}

interface Word {
  /** What stands before it. */
  space: string
  word: string
}
/** The last one is the end of the text. */
const readWords = (text: string): Word[] => [
  ...Array.from(text.matchAll(/(\s*)(\S+)/g), ([, space = '', word = '']) => ({ space, word })),
  { space: text.slice(text.trimEnd().length), word: '' },
]

/** From places of the old words to where they stand now. */
function findKept(before: readonly Word[], after: readonly Word[]): Map<number, number> {
  const [old, now] = [before, after].map((words) => words.map(({ word }) => word)) as [string[], string[]]
  const shorter = Math.min(old.length, now.length)
  let start = 0
  while (start < shorter - 1 && old[start] === now[start]) start++
  let end = 1
  while (end < shorter - start && old[old.length - 1 - end] === now[now.length - 1 - end]) end++
  const places = new Map(old.slice(0, start).map((_, at) => [at, at]))
  for (const [at, place] of findSame(old.slice(start, old.length - end), now.slice(start, now.length - end)))
    places.set(at + start, place + start)
  for (let at = end; at > 0; at--) places.set(old.length - at, now.length - at)
  return places
}
