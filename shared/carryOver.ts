// What somebody has changed in one text is done in another that shares most of its words.
import { findChange } from './liveDocuments/findChange.ts'
import { findSame } from './liveDocuments/findSame.ts'

/** `now` began as `from`. Words of `from` that the other text has not stay away. */
export function carryOver(from: string, now: string, onto: string): string {
  if (now === from) return onto
  if (from === onto) return now
  const inWord = insertInWord(from, now, onto)
  if (inWord !== null) return inWord
  const [old, own, other] = [readWords(from), readWords(now), readWords(onto)]
  const [inOwn, inOther] = [findKept(old, own), findKept(old, other)]
  const carried: Word[] = []
  let [nextOwn, nextOther] = [0, 0]
  let isLineMissing = false
  /** The next old word that stands in one's own text; the last one always does. */
  let kept = 0
  old.forEach((word, at) => {
    kept = Math.max(kept, at)
    const [ownPlace, otherPlace] = [inOwn.get(at), inOther.get(at)]
    if (otherPlace !== undefined) {
      const there = other.slice(nextOther, otherPlace)
      nextOther = otherPlace + 1
      if (there.length) isLineMissing = false
      carried.push(...there)
    }
    while (!inOwn.has(kept)) kept++
    // Other words in the place of this one come before what was written on behind it.
    if (kept === at || otherPlace !== undefined) {
      const end = inOwn.get(kept) ?? own.length
      const [first, ...more] = own.slice(nextOwn, end)
      nextOwn = kept === at ? end + 1 : end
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

/** Letters that were put to a word go there also where the other text has other letters around it. Null where they are no such ones. */
export function insertInWord(from: string, now: string, onto: string): string | null {
  const [own, other] = [findChange(from, now), findChange(from, onto)]
  const at = own.from
  if (own.to > at || !own.words || (other.from < at && at < other.to)) return null
  const isBehind = /\S/.test(from.charAt(at - 1)) && /^\S/.test(own.words)
  const isBefore = /\S/.test(from.charAt(at)) && /\S$/.test(own.words)
  const isKept = (letter: number) => letter < other.from || letter >= other.to
  const isSamePlace = other.from === other.to && other.from === at
  if (!(isBehind || isBefore) || (isBehind && (isSamePlace || !isKept(at - 1))) || (isBefore && !isKept(at))) return null
  const place = at < other.to || (at === other.from && !isSamePlace) ? at : at + onto.length - from.length
  return onto.slice(0, place) + own.words + onto.slice(place)
}

const LEAST_LETTERS = 6
const MOST_LETTERS = 60
/** What was written on behind some words goes behind them also where they stand at another place by now. */
export function insertBehindWords(from: string, now: string, onto: string): string | null {
  const own = findChange(from, now)
  if (onto.startsWith(from.slice(0, own.from))) return null
  const words = from.slice(Math.max(0, own.from - MOST_LETTERS), own.from).match(/(?:\S+\s+){0,2}\S+\s*$/)?.[0] ?? ''
  const place = onto.indexOf(words)
  if (own.to > own.from || words.trim().length < LEAST_LETTERS || place < 0 || onto.includes(words, place + 1)) return null
  return onto.slice(0, place + words.length) + own.words + onto.slice(place + words.length)
}

const ROW = 3
/**
 * The other text without what was written into both, as where one of them has it from the other: whole additions, and at the same place also
 * words in a row. One or two words elsewhere are meant twice, such as "done" behind two tasks.
 */
export function withoutTwice(old: string, own: string, other: string): string {
  const [before, mine, theirs] = [old, own, other].map(readWords) as [Word[], Word[], Word[]]
  const added = addedTo(before, mine)
  const twice = new Set<Word>()
  for (const { from, to, words } of addedTo(before, theirs)) {
    const here = added.filter((one) => Math.max(one.from, from) < Math.min(one.to, to))
    if (here.some((one) => standIn(one.words, words))) for (const word of words) twice.add(word)
    const leaveOut = (runs: typeof added, length: number) => {
      const rows = new Set(runs.flatMap((one) => rowsOf(one.words, length)).map(textOf))
      for (const row of rowsOf(words, length)) if (rows.has(textOf(row))) for (const word of row) twice.add(word)
    }
    // What stands here whole is taken out of one's own text instead.
    leaveOut(
      here.filter((one) => !standIn(words, one.words)),
      ROW,
    )
    leaveOut(added, Math.max(ROW, words.length))
  }
  return theirs
    .filter((word) => !twice.has(word))
    .map(({ space, word }) => space + word)
    .join('')
}
/** Somebody may have written on between them. Words that stand further apart in a longer text are others. */
function standIn(text: readonly Word[], words: readonly Word[]): boolean {
  const most = Math.floor(words.length * 1.5)
  return text.some(({ word }, start) => {
    if (word !== words[0]?.word) return false
    let found = 0
    for (const one of text.slice(start, start + most)) if (one.word === words[found]?.word) found++
    return found === words.length
  })
}
const rowsOf = (words: readonly Word[], length: number) => words.slice(length - 1).map((_, at) => words.slice(at, at + length))
const textOf = (words: readonly Word[]) => words.map(({ word }) => word).join(' ')

/** Each addition with the places of the old words around it. */
function addedTo(before: readonly Word[], words: readonly Word[]): { from: number; to: number; words: Word[] }[] {
  let [from, next] = [-1, 0]
  return [...findKept(before, words)].flatMap(([to, place]) => {
    const added = { from, to, words: words.slice(next, place) }
    from = to
    next = place + 1
    return added.words.length ? [added] : []
  })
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

/** From places of the old words to where they stand now, in their order. */
function findKept(before: readonly Word[], after: readonly Word[]): Map<number, number> {
  const [old, now] = [before, after].map((words) => words.map(({ word }) => word)) as [string[], string[]]
  const places: [number, number][] = [[old.length - 1, now.length - 1]]
  // A word that stands there several times is found between those around it.
  const stretches: Stretch[] = [{ from: 0, to: old.length - 1, start: 0, end: now.length - 1 }]
  for (let stretch = stretches.pop(); stretch; stretch = stretches.pop()) {
    let { from, to, start, end } = stretch
    for (; from < to && start < end && old[from] === now[start]; from++, start++) places.push([from, start])
    for (; from < to && start < end && old[to - 1] === now[end - 1]; to--, end--) places.push([to - 1, end - 1])
    if (from === to || start === end) continue
    const same = findSame(old.slice(from, to), now.slice(start, end))
    let [at, place] = [from, start]
    for (const [next, there] of same) {
      places.push([from + next, start + there])
      stretches.push({ from: at, to: from + next, start: place, end: start + there })
      at = from + next + 1
      place = start + there + 1
    }
    if (same.size) stretches.push({ from: at, to, start: place, end })
  }
  const kept = new Map(places.sort(([a], [b]) => a - b))
  // What was written behind a word may end with the same one: the old one is the first.
  for (const [at, place] of kept) {
    const next = (kept.get(at - 1) ?? place) + 1
    if (next < place && now[next] === old[at]) kept.set(at, next)
  }
  return kept
}

interface Stretch {
  from: number
  to: number
  start: number
  end: number
}
