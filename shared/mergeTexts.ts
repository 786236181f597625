// Joins two changes of the same text, made in two places at once, so that neither writer loses words.
import { insertBehindWords, insertInWord, joinByWord } from './carryOver.ts'
import { joinAdditions } from './joinAdditions.ts'
import { findSame } from './liveDocuments/findSame.ts'

interface Edit {
  start: number
  end: number
  put: readonly string[]
}

function editOf(from: readonly string[], to: readonly string[]): Edit {
  const shorter = Math.min(from.length, to.length)
  let start = 0
  while (start < shorter && from[start] === to[start]) start++
  let same = 0
  while (same < shorter - start && from[from.length - 1 - same] === to[to.length - 1 - same]) same++
  return { start, end: from.length - same, put: to.slice(start, to.length - same) }
}

/** One text out of two versions of a place, or null when each has to stand by itself. */
type JoinVersions = (old: string, theirs: string, mine: string) => string | null

/** `between` stands between the two versions of a place that both have changed, unless `join` makes one of them. */
export function mergeParts(
  base: readonly string[],
  mine: readonly string[],
  theirs: readonly string[],
  between: readonly string[] = [],
  join?: JoinVersions,
): readonly string[] {
  const own = editOf(base, mine)
  const other = editOf(base, theirs)
  const isOnePlace = join && own.start === other.start && own.end === own.start && other.end === own.start
  const pair = isOnePlace ? null : other.end <= own.start ? [other, own] : own.end <= other.start ? [own, other] : null
  if (pair) {
    const [first, second] = pair as [Edit, Edit]
    return [...base.slice(0, first.start), ...first.put, ...base.slice(first.end, second.start), ...second.put, ...base.slice(second.end)]
  }
  const start = Math.min(own.start, other.start)
  const end = Math.max(own.end, other.end)
  const version = ({ start: from, end: to, put }: Edit) => [...base.slice(start, from), ...put, ...base.slice(to, end)]
  const [theirVersion, ownVersion] = [version(other), version(own)]
  const joined = join?.(base.slice(start, end).join(''), theirVersion.join(''), ownVersion.join('')) ?? null
  if (joined !== null) return [...base.slice(0, start), joined, ...base.slice(end)]
  const isSame = theirVersion.join('\0') === ownVersion.join('\0')
  return [...base.slice(0, start), ...theirVersion, ...(isSame ? [] : [...between, ...ownVersion]), ...base.slice(end)]
}

const startsInWord = (text: string) => /^[\p{L}\p{N}]/u.test(text)
const endsInWord = (text: string) => /[\p{L}\p{N}]$/u.test(text)

/** Both have written on from the same words, which then stand there once. */
export function joinAdded(old: string, theirs: string, mine: string): string | null {
  if (!theirs.startsWith(old) || !mine.startsWith(old)) return null
  const [other, own] = [theirs.slice(old.length), mine.slice(old.length)]
  const isInWord = endsInWord(old)
  // Two words that begin alike.
  if (isInWord && startsInWord(other) && startsInWord(own)) return null
  // Whoever was in the middle of a word ends it first.
  const [first, second] = isInWord && startsInWord(own) ? [own, other] : [other, own]
  return old + first + (endsInWord(first) && startsInWord(second) ? ' ' : '') + second
}

export interface JoinedTexts {
  text: string
  /** Both have replaced the same words: the two versions stand one after the other. */
  areApart: boolean
}

/** `mine` and `theirs` both began as `base`. `between` stands between two versions of the same words. */
export function joinTexts(base: string, mine: string, theirs: string, between = '\n'): JoinedTexts {
  if (mine === base || mine === theirs) return { text: theirs, areApart: false }
  if (theirs === base) return { text: mine, areApart: false }
  let areApart = false
  const join: JoinVersions = (old, other, own) => {
    const joined = joinAdded(old, other, own)
    areApart ||= joined === null && other !== own
    return joined
  }
  const words = (text: string) => text.split(/(?<=\s)|(?=\s)/)
  const stretches = stretchesOf(base, mine, theirs).map(([old, own, other]) => {
    if (own === old || own === other) return other
    if (other === old) return own
    return (
      joinAdditions(old, own, other) ??
      joinByWord(old, own, other) ??
      insertInWord(old, own, other) ??
      insertInWord(old, other, own) ??
      insertBehindWords(old, own, other) ??
      insertBehindWords(old, other, own) ??
      mergeParts(words(old), words(own), words(other), [between], join).join('')
    )
  })
  // Each but the last is whole lines: words written in one that the other has taken away must not run into the next.
  const isCut = (words: string, at: number) => words !== '' && !words.endsWith('\n') && stretches.slice(at + 1).some(Boolean)
  return { text: stretches.map((words, at) => (isCut(words, at) ? `${words}\n` : words)).join(''), areApart }
}
/** Null where both have replaced the same words. */
export function joinLines(base: string, mine: string, theirs: string): string | null {
  const { text, areApart } = joinTexts(base, mine, theirs)
  return areApart ? null : text
}
export const mergeTexts = (base: string, mine: string, theirs: string): string => joinTexts(base, mine, theirs).text

/** What lies between the lines that all three share: who has written at both ends of a long note has not written all that is between. */
function stretchesOf(...texts: [base: string, mine: string, theirs: string]): [old: string, own: string, other: string][] {
  const [base, mine, theirs] = texts.map((text) => text.split(/(?<=\n)/)) as [string[], string[], string[]]
  const [inMine, inTheirs] = [findSame(base, mine), findSame(base, theirs)]
  const stretches: [string, string, string][] = []
  let from = [0, 0, 0] as [number, number, number]
  const cutAt = (to: typeof from) => {
    const [old = '', own = '', other = ''] = [base, mine, theirs].map((lines, at) => lines.slice(from[at], to[at]).join(''))
    stretches.push([old, own, other])
    from = to
  }
  base.forEach((_, at) => {
    const [own, other] = [inMine.get(at), inTheirs.get(at)]
    if (own === undefined || other === undefined) return
    cutAt([at, own, other])
    cutAt([at + 1, own + 1, other + 1])
  })
  cutAt([base.length, mine.length, theirs.length])
  return stretches
}
