// Two texts that both have only added words to the same ones.

/** Null where somebody took words away, or both are in the middle of the same word. */
export function joinAdditions(old: string, mine: string, theirs: string): string | null {
  const words = wordsIn(old).map(({ word }) => word)
  const [before, own, other] = [old, mine, theirs].map((text) => textBetween(words, text))
  if (!before || !own || !other) return null
  const places = before.map((gap, at) => joinPlace(gap, own[at] ?? '', other[at] ?? '', { isFirst: !at, isLast: at === words.length }))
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
    let place = at
    while (place < found.length && found[place]?.word !== word) place++
    if (place === found.length && found[at]?.word.startsWith(word)) place = at
    const same = found[place]
    if (!same) return null
    at = place + 1
    between.push(text.slice(from, same.from))
    from = same.from + word.length
  }
  return [...between, text.slice(from)]
}

interface Place {
  isFirst: boolean
  isLast: boolean
}
function joinPlace(old: string, own: string, other: string, { isFirst, isLast }: Place): string | null {
  if (own === old || own === other) return other
  if (other === old) return own
  const areInWord = !isFirst && /^\S/.test(own) && /^\S/.test(other)
  if (!areInWord) return joinAdded(own, other, isLast)
  if (own.startsWith(other.trimEnd())) return own
  return other.startsWith(own.trimEnd()) ? other : null
}

/** Whoever ends a word or goes on in a line comes before whoever begins a new one, so that both can go on without meeting again. */
const orderOf = (text: string): number => (/^\S/.test(text) ? 0 : /^[^\S\n]*\S/.test(text) ? 1 : 2)

/** A blank alone is in what the other one has added; so is a new line, where the other one has begun one too. */
const isBlankIn = (text: string, blank: string): boolean => !blank.trim() && (!blank.includes('\n') || /^[^\S\n]*\n|\n\s*$/.test(text))

function joinAdded(own: string, other: string, isLast: boolean): string {
  if (isBlankIn(own, other) || goesOn(own, other)) return own
  if (isBlankIn(other, own) || goesOn(other, own)) return other
  const [first, second] = orderOf(own) < orderOf(other) ? [own, other] : [other, own]
  // Whoever has just put a space goes on behind it.
  const before = isLast ? first.replace(/\n\s*$/, '') : first.trimEnd()
  // The blank before a new line stands in the first one already; whoever writes on there would have it in the middle of a word.
  const behind = second.replace(/^[^\S\n]+(?=\n)/, '')
  return `${before}${/^\s/.test(behind) ? '' : ' '}${behind}`
}

/** So many words in a row are no chance. */
const LEAST_SHARED_WORDS = 3
/** These words had come here already, the last one perhaps half written. Two sentences that only share some words both stand. */
function goesOn(text: string, begun: string): boolean {
  const [words, others] = [wordsIn(text), wordsIn(begun)]
  const last = others.length - 1
  if (others.length < LEAST_SHARED_WORDS) return false
  return others.every(({ word }, at) => (at === last ? words[at]?.word.startsWith(word) : words[at]?.word === word))
}
