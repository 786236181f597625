// Regular expressions out of files that somebody sent. The engine goes over to a search in linear time when one runs away, but only for
// patterns that it can search so: without back-references and look-around, and with nothing repeated more than sixteen times by count.
// Whatever else there is may hold the window for years.

/** Of nested counts, their product. */
const MOST_REPEATED = 16
const MOST_LENGTH = 4000

const upperOf = (letter: string): string => {
  const upper = letter.toUpperCase()
  return upper.length !== 1 || (letter >= '\x80' && upper < '\x80') ? letter : upper
}

let families: Map<string, string> | undefined
/** All letters that the engine takes for this one when it ignores case, itself among them. */
function alike(letter: string): string {
  if (!families) {
    families = new Map()
    for (let code = 0; code <= 0xffff; code++) {
      const one = String.fromCharCode(code)
      const upper = upperOf(one)
      if (upper !== one) families.set(upper, (families.get(upper) ?? upper) + one)
    }
  }
  return families.get(upperOf(letter)) ?? letter
}

const PART_OF_CLASS = /\\(?:c([A-Za-z])|x([\dA-Fa-f]{2})|u([\dA-Fa-f]{4})|([0-3][0-7]{0,2}|[4-7][0-7]?)|([\s\S]))|([\s\S])/g

/** The code of a letter written in a pattern; null for what stands for many, and for signs without case. */
function codeOf([, control, short, long, octal, escaped, plain]: readonly (string | undefined)[]): number | null {
  const hex = short ?? long
  if (hex) return Number.parseInt(hex, 16)
  if (octal) return Number.parseInt(octal, 8)
  if (control) return control.charCodeAt(0) % 32
  if (escaped) return /[bBdDfnrsStvwW]/.test(escaped) ? null : escaped.charCodeAt(0)
  return plain?.charCodeAt(0) ?? null
}

const written = (code: number): string => `\\u${code.toString(16).padStart(4, '0')}`

/** A class of characters with the other forms of its letters before what it names. */
function withBothCases(named: string): string {
  const opening = named.startsWith('[^') ? '[^' : '['
  const parts = [...named.slice(opening.length, -1).matchAll(PART_OF_CLASS)]
  const there = new Set<number>()
  for (let index = 0; index < parts.length; index++) {
    const first = codeOf(parts[index] ?? [])
    const last = parts[index + 1]?.[0] === '-' && parts[index + 2] ? codeOf(parts[index + 2] ?? []) : null
    if (first === null) continue
    for (let code = first; code <= (last ?? first); code++) there.add(code)
    if (last !== null) index += 2
  }
  const others = new Set([...there].flatMap((code) => Array.from(alike(String.fromCharCode(code)), (one) => one.charCodeAt(0))))
  const missing = [...others].filter((code) => !there.has(code)).sort((a, b) => a - b)
  let more = ''
  for (let from = 0; from < missing.length; ) {
    let to = from
    while (missing[to + 1] === (missing[to] ?? 0) + 1) to++
    // Always as a range: a hyphen that the class begins with would make one of a single letter.
    more += `${written(missing[from] ?? 0)}-${written(missing[to] ?? 0)}`
    from = to + 1
  }
  return opening + more + named.slice(opening.length)
}

/** The search in linear time knows no "ignore case", so both forms are written out. */
function ignoringCase(atom: string): string {
  if (atom.startsWith('[')) return withBothCases(atom)
  const [found] = atom.matchAll(PART_OF_CLASS)
  const code = found && found[0] === atom && !/^\\[ck\d]/.test(atom) ? codeOf(found) : null
  const letters = code === null ? '' : alike(String.fromCharCode(code))
  return letters.length > 1 ? `[${letters}]` : atom
}

interface Piece {
  text: string
  /** How often the engine writes out its inside. */
  repeated: number
  isGroup: boolean
}

class Reader {
  readonly #pattern: string
  readonly #ignoresCase: boolean
  #at = 0

  constructor(pattern: string, ignoresCase: boolean) {
    this.#pattern = pattern
    this.#ignoresCase = ignoresCase
  }

  /** Up to the end, or to the bracket that closes the group. */
  sequence(): Piece | null {
    let text = ''
    let repeated = 1
    while (this.#at < this.#pattern.length && this.#pattern[this.#at] !== ')') {
      const atom = this.#atom()
      const piece = atom && this.#counted(atom)
      if (!piece) return null
      text += piece.text
      repeated = Math.max(repeated, piece.repeated)
    }
    return { text, repeated, isGroup: true }
  }

  get isAtEnd(): boolean {
    return this.#at >= this.#pattern.length
  }

  #take(form: RegExp): RegExpExecArray | null {
    form.lastIndex = this.#at
    const found = form.exec(this.#pattern)
    if (found) this.#at += found[0].length
    return found
  }

  #atom(): Piece | null {
    const opening = this.#take(/\((?:\?(?::|<[^=!>][^>]*>))?/y)
    if (opening) {
      // Look-around, and flags for a part of the pattern.
      if (opening[0] === '(' && this.#pattern[this.#at] === '?') return null
      const inside = this.sequence()
      if (!inside || !this.#take(/\)/y)) return null
      return { ...inside, text: `${opening[0]}${inside.text})` }
    }
    if (this.#take(/\\(?:[1-9]|k<)/y)) return null
    const simple = this.#take(/\[(?:\\[\s\S]|[^\]\\])*\]|\\(?:c[A-Za-z]|x[\dA-Fa-f]{2}|u[\dA-Fa-f]{4}|[\s\S])|[\s\S]/y)
    return simple && { text: this.#ignoresCase ? ignoringCase(simple[0]) : simple[0], repeated: 1, isGroup: false }
  }

  #counted(atom: Piece): Piece | null {
    const found = this.#take(/(?:([*+?])|\{(\d+)(?:(,)(\d*))?\})(\??)/y)
    if (!found) return atom
    const [whole, sign, first, comma, last, lazy] = found
    if (sign) return { ...atom, text: atom.text + whole }
    const least = Number(first)
    const most = !comma ? least : last ? Number(last) : null
    const repeated = atom.repeated * Math.max(1, most ?? least)
    if (repeated <= MOST_REPEATED) return { text: atom.text + whole, repeated, isGroup: atom.isGroup }
    // What a group has found is that of its last turn, so it cannot be written out several times.
    if (atom.isGroup || least + (most ?? 0) > MOST_LENGTH) return null
    const parts: string[] = []
    for (let left = least; left > 0; left -= MOST_REPEATED) parts.push(`${atom.text}{${Math.min(left, MOST_REPEATED)}}`)
    if (most === null) parts.push(`${atom.text}*${lazy}`)
    for (let left = (most ?? 0) - least; left > 0; left -= MOST_REPEATED)
      parts.push(`${atom.text}{0,${Math.min(left, MOST_REPEATED)}}${lazy}`)
    return { text: parts.join(''), repeated: MOST_REPEATED, isGroup: false }
  }
}

/**
 * A sound pattern, written so that no text can hold it up; null when there is no such way to write it. One that ignores case comes back
 * as one that does so by itself: the flag would keep the engine from searching in linear time.
 */
export function linearPattern(pattern: string, ignoresCase = false): string | null {
  const reader = new Reader(pattern, ignoresCase)
  const read = reader.sequence()
  return read && reader.isAtEnd && read.text.length <= MOST_LENGTH ? read.text : null
}
