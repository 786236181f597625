// Two texts that both have only added words to the same ones. An edit may run ahead of its row, so one of them may hold words of the
// other already: these stand there once.

/** Null where somebody took words away. */
export function joinAdditions(old: string, mine: string, theirs: string): string | null {
  const words = wordsIn(old).map(({ word }) => word)
  const [before, own, other] = [old, mine, theirs].map((text) => textBetween(words, text))
  if (!before || !own || !other) return null
  return before.map((gap, at) => joinPlace(gap, own[at] ?? '', other[at] ?? '') + (words[at] ?? '')).join('')
}

interface Word {
  word: string
  from: number
  to: number
}
const wordsIn = (text: string): Word[] =>
  [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => ({ word, from: index, to: index + word.length }))

/** What stands before each of these words and after the last; null where one is missing. */
function textBetween(words: readonly string[], text: string): string[] | null {
  const found = wordsIn(text)
  const between: string[] = []
  let from = 0
  let at = 0
  for (const word of words) {
    while (at < found.length && found[at]?.word !== word) at++
    const place = found[at++]
    if (!place) return null
    between.push(text.slice(from, place.from))
    from = place.to
  }
  return [...between, text.slice(from)]
}

function joinPlace(old: string, own: string, other: string): string {
  if (own === old || own === other) return other
  return other === old ? own : joinAdded(own, other)
}

function joinAdded(own: string, other: string): string {
  if (!other.trim()) return own
  if (!own.trim()) return other
  const run = sharedRun(own, other)
  if (!run) return `${other.trimEnd()}${/^\s/.test(own) ? '' : ' '}${own}`
  const [ownBefore, ownAfter] = [own.slice(0, run.own.from), own.slice(run.own.to)]
  const [otherBefore, otherAfter] = [other.slice(0, run.other.from), other.slice(run.other.to)]
  const before = joinAdded(ownBefore, without(otherBefore, ownAfter))
  return before + own.slice(run.own.from, run.own.to) + joinAdded(ownAfter, without(otherAfter, ownBefore))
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
  const isAtEdge = (words: readonly Word[], at: number) => at === 0 || at + best.length === words.length
  const isWhole = best.length === Math.min(mine.length, theirs.length) && isAtEdge(mine, best.own) && isAtEdge(theirs, best.other)
  if (best.length < LEAST_SHARED_WORDS && !isWhole) return null
  const stretch = (words: readonly Word[], at: number) => ({ from: words[at]?.from ?? 0, to: words[at + best.length - 1]?.to ?? 0 })
  return { own: stretch(mine, best.own), other: stretch(theirs, best.other), length: best.length }
}
