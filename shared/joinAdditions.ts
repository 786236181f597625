// Two texts that both have only added words to the same ones. An edit may run ahead of its row, so one of them may hold words of the
// other already, the last one half written: these stand there once.

/** Null where somebody took words away, or both are in the middle of the same word. */
export function joinAdditions(old: string, mine: string, theirs: string): string | null {
  const words = wordsIn(old).map(({ word }) => word)
  const [before, own, other] = [old, mine, theirs].map((text) => textBetween(words, text))
  if (!before || !own || !other) return null
  const places = before.map((gap, at) => joinPlace(gap, own[at] ?? '', other[at] ?? '', at > 0))
  return places.includes(null) ? null : places.map((place, at) => place + (words[at] ?? '')).join('')
}

interface Word {
  word: string
  from: number
  to: number
}
const wordsIn = (text: string): Word[] =>
  [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => ({ word, from: index, to: index + word.length }))

/** What stands before each of these words and after the last; null where one is missing. One may have been written on. */
function textBetween(words: readonly string[], text: string): string[] | null {
  const found = wordsIn(text)
  const between: string[] = []
  let from = 0
  let at = 0
  for (const word of words) {
    const same = found.findIndex((one, place) => place >= at && one.word === word)
    const next = found[at]
    const place = same < 0 && next?.word.startsWith(word) ? next : found[same]
    if (!place) return null
    at = found.indexOf(place) + 1
    between.push(text.slice(from, place.from))
    from = place.from + word.length
  }
  return [...between, text.slice(from)]
}

function joinPlace(old: string, own: string, other: string, isAfterWord: boolean): string | null {
  if (own === old || own === other) return other
  if (other === old) return own
  const areInWord = isAfterWord && /^\S/.test(own) && /^\S/.test(other)
  if (!areInWord) return joinAdded(own, other)
  if (own.startsWith(other.trimEnd())) return own
  return other.startsWith(own.trimEnd()) ? other : null
}

/** Whoever ends a word or goes on in a line comes before whoever begins a new one, so that both can go on without meeting again. */
const orderOf = (text: string): number => (/^\S/.test(text) ? 0 : /^[^\S\n]*\S/.test(text) ? 1 : 2)

function joinAdded(own: string, other: string): string {
  if (!other.trim()) return own
  if (!own.trim()) return other
  const run = sharedRun(own, other)
  if (!run) {
    const [first, second] = orderOf(own) < orderOf(other) ? [own, other] : [other, own]
    return `${first.trimEnd()}${/^\s/.test(second) ? '' : ' '}${second}`
  }
  const [ownBefore, ownAfter] = [own.slice(0, run.own.from), own.slice(run.own.to)]
  const [otherBefore, otherAfter] = [other.slice(0, run.other.from), other.slice(run.other.to)]
  const [ownRun, otherRun] = [own.slice(run.own.from, run.own.to), other.slice(run.other.from, run.other.to)]
  const before = joinAdded(ownBefore, without(otherBefore, ownAfter))
  return before + (ownRun.length < otherRun.length ? otherRun : ownRun) + joinAdded(ownAfter, without(otherAfter, ownBefore))
}

/** Others have put these words somewhere else meanwhile. */
function without(text: string, elsewhere: string): string {
  const run = sharedRun(text, elsewhere)
  return run && run.length >= LEAST_SHARED_WORDS ? without(text.slice(0, run.own.from).trimEnd() + text.slice(run.own.to), elsewhere) : text
}

/** So many words in a row are no chance. */
const LEAST_SHARED_WORDS = 3
const MOST_COMPARED = 4_000_000

interface Stretch {
  from: number
  to: number
}
/** Fewer words count where they are all of the one text, and the other one begins or ends with them. */
function sharedRun(own: string, other: string): { own: Stretch; other: Stretch; length: number } | null {
  const [mine, theirs] = [wordsIn(own), wordsIn(other)]
  if (mine.length * theirs.length > MOST_COMPARED) return null
  const best = { own: 0, other: 0, length: 0 }
  let before = new Uint32Array(theirs.length + 1)
  mine.forEach(({ word }, at) => {
    const row = new Uint32Array(theirs.length + 1)
    theirs.forEach((their, place) => {
      const length = word === their.word ? (before[place] ?? 0) + 1 : 0
      row[place + 1] = length
      if (length > best.length) Object.assign(best, { own: at - length + 1, other: place - length + 1, length })
    })
    before = row
  })
  if (!best.length) return null
  const [ownNext, otherNext] = [mine[best.own + best.length]?.word, theirs[best.other + best.length]?.word]
  if (ownNext && otherNext && (ownNext.startsWith(otherNext) || otherNext.startsWith(ownNext))) best.length++
  const isAtEdge = (words: readonly Word[], at: number) => at === 0 || at + best.length === words.length
  const isWhole = best.length === Math.min(mine.length, theirs.length) && isAtEdge(mine, best.own) && isAtEdge(theirs, best.other)
  if (best.length < LEAST_SHARED_WORDS && !isWhole) return null
  const stretch = (words: readonly Word[], at: number) => ({ from: words[at]?.from ?? 0, to: words[at + best.length - 1]?.to ?? 0 })
  return { own: stretch(mine, best.own), other: stretch(theirs, best.other), length: best.length }
}
