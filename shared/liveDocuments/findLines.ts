// Which rows or columns of a sheet are those of an earlier version of it. Nobody noted what was inserted, deleted, moved or sorted
// meanwhile: what stands in them tells.
import { longestRun } from './longestRun.ts'

export interface LineWords {
  /** Equal for lines that say the same; empty for blank ones. */
  readonly texts: readonly string[]
  readonly words: readonly ReadonlySet<string>[]
}

/** The least that two versions of one line have in common, from 0 to 1. */
const LEAST_ALIKE = 0.3
/** Without neighbours that tell, it takes more. */
const LEAST_ALIKE_MOVED = 0.4
const BLANK_ALIKE = 0.2
/** Beyond this, finding them would hold up the program. */
const MOST_PAIRS = 1_000_000

/** The place of each old line in the other version, or -1 where it is gone. `isAsLong`: nothing says that lines came or went at the end. */
export function findLines(base: LineWords, other: LineWords, isAsLong: boolean): number[] {
  return new LineFinder(base, other, isAsLong).places
}

class LineFinder {
  readonly places: number[]
  readonly #base: LineWords
  readonly #other: LineWords
  /** The old line of each one that was found. */
  readonly #olds: number[]
  /** In how many old lines a word stands: a name tells more than a "yes". */
  readonly #counts = new Map<string, number>()

  constructor(base: LineWords, other: LineWords, isAsLong: boolean) {
    this.#base = base
    this.#other = other
    this.places = base.texts.map(() => -1)
    this.#olds = other.texts.map(() => -1)
    this.#pairEnds()
    if (!this.places.includes(-1)) return
    for (const words of base.words) for (const word of words) this.#counts.set(word, (this.#counts.get(word) ?? 0) + 1)
    this.#pairSame()
    if (this.#isInPlace(isAsLong)) {
      for (const at of this.#free(this.places, 0, Math.min(this.places.length, other.texts.length))) this.#pair(at, at)
      return
    }
    const kept = longestRun(this.places.map((place) => (place < 0 ? undefined : place)))
    let [from, start] = [0, 0]
    for (const at of [...[...kept].sort((a, b) => a - b), this.places.length]) {
      const end = this.places[at] ?? other.texts.length
      this.#pairBetween(this.#free(this.places, from, at), this.#free(this.#olds, start, end))
      from = at + 1
      start = end + 1
    }
    this.#pairMoved()
    this.#pairChanged()
  }

  #pair(at: number, place: number): void {
    this.places[at] = place
    this.#olds[place] = at
  }
  #free(list: readonly number[], from: number, to: number): number[] {
    const free: number[] = []
    for (let at = from; at < to; at++) if (list[at] === -1) free.push(at)
    return free
  }

  #pairEnds(): void {
    const [old, now] = [this.#base.texts, this.#other.texts]
    const shorter = Math.min(old.length, now.length)
    let from = 0
    for (; from < shorter && old[from] === now[from]; from++) this.#pair(from, from)
    for (let end = 1; end <= shorter - from && old[old.length - end] === now[now.length - end]; end++)
      this.#pair(old.length - end, now.length - end)
  }

  /** What stands there once is the same line wherever it is now. */
  #pairSame(): void {
    const placesOf = (texts: readonly string[], found: readonly number[]) => {
      const places = new Map<string, number>()
      for (const at of this.#free(found, 0, texts.length)) {
        const text = texts[at] ?? ''
        places.set(text, places.has(text) ? -1 : at)
      }
      return places
    }
    const inOther = placesOf(this.#other.texts, this.#olds)
    for (const [text, at] of placesOf(this.#base.texts, this.places)) {
      const place = inOther.get(text) ?? -1
      if (text && at >= 0 && place >= 0) this.#pair(at, place)
    }
  }

  /** Somebody has written in the lines, and that is all. */
  #isInPlace(isAsLong: boolean): boolean {
    const last = this.places.length - 1
    return this.places.every((place, at) => place < 0 || place === at) && (isAsLong || this.places[last] === last)
  }

  #alike(at: number, place: number): number {
    const [text, now] = [this.#base.texts[at], this.#other.texts[place]]
    if (text === now) return text ? 1 : BLANK_ALIKE
    const [old, words] = [this.#base.words[at], this.#other.words[place]]
    if (!old?.size || !words?.size) return 0
    const weigh = (word: string) => 1 / (this.#counts.get(word) ?? 1)
    let [shared, before, after] = [0, 0, 0]
    for (const word of old) {
      before += weigh(word)
      if (words.has(word)) shared += weigh(word)
    }
    for (const word of words) after += weigh(word)
    const part = (shared / Math.max(before, after)) * 0.9
    // What stands first is its name, unless others are called so too.
    const [name = ''] = old
    return words.values().next().value === name && this.#counts.get(name) === 1 ? (part + 1) / 2 : part
  }

  /** Lines that kept their order. */
  #pairBetween(olds: readonly number[], news: readonly number[]): void {
    const [high, wide] = [olds.length, news.length]
    if (!high || !wide || high * wide > MOST_PAIRS) return
    const width = wide + 1
    const alike = new Float32Array(high * wide)
    const best = new Float32Array((high + 1) * width)
    const bestAt = (r: number, c: number) => best[r * width + c] ?? 0
    for (let r = high - 1; r >= 0; r--)
      for (let c = wide - 1; c >= 0; c--) {
        const likeness = this.#alike(olds[r] ?? 0, news[c] ?? 0)
        const isAlike = likeness >= LEAST_ALIKE || likeness === BLANK_ALIKE
        if (isAlike) alike[r * wide + c] = likeness
        best[r * width + c] = Math.max(bestAt(r + 1, c), bestAt(r, c + 1), isAlike ? likeness + bestAt(r + 1, c + 1) : 0)
      }
    for (let r = 0, c = 0; r < high && c < wide; ) {
      if (bestAt(r, c) === bestAt(r + 1, c)) r++
      else if (bestAt(r, c) === bestAt(r, c + 1)) c++
      else this.#pair(olds[r++] ?? 0, news[c++] ?? 0)
    }
  }

  /** Moved and changed at once. */
  #pairMoved(): void {
    const isFilled = (texts: readonly string[]) => (at: number) => texts[at] !== ''
    const olds = this.#free(this.places, 0, this.places.length).filter(isFilled(this.#base.texts))
    const news = this.#free(this.#olds, 0, this.#olds.length).filter(isFilled(this.#other.texts))
    if (olds.length * news.length > MOST_PAIRS) return
    const pairs = olds.flatMap((at) => news.map((place) => ({ at, place, likeness: this.#alike(at, place) })))
    for (const { at, place } of pairs.filter(({ likeness }) => likeness >= LEAST_ALIKE_MOVED).sort((a, b) => b.likeness - a.likeness))
      if (this.places[at] === -1 && this.#olds[place] === -1) this.#pair(at, place)
  }

  /** As many between the same neighbours: they were written anew. */
  #pairChanged(): void {
    const { places } = this
    for (let at = 0; at < places.length; at++) {
      if (places[at] !== -1) continue
      let end = at
      while (places[end] === -1) end++
      const start = (places[at - 1] ?? -1) + 1
      const next = places[end] ?? this.#olds.length
      const isFree = next - start === end - at && this.#free(this.#olds, start, next).length === end - at
      if (isFree) for (let k = at; k < end; k++) this.#pair(k, start + k - at)
      at = end
    }
  }
}
