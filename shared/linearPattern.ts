// Regular expressions out of files that somebody sent. The engine goes over to a search in linear time when one runs away, but only for
// patterns that it can search so: without back-references and look-around, and with nothing repeated more than sixteen times by count.
// Whatever else there is may hold the window for years.

/** Of nested counts, their product. */
const MOST_REPEATED = 16
const MOST_LENGTH = 4000

interface Piece {
  text: string
  /** How often the engine writes out its inside. */
  repeated: number
  isGroup: boolean
}

class Reader {
  readonly #pattern: string
  #at = 0

  constructor(pattern: string) {
    this.#pattern = pattern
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
    const simple = this.#take(/\[(?:\\[\s\S]|[^\]\\])*\]|\\(?:c[A-Za-z]|x[\da-f]{2}|u[\da-f]{4}|[\s\S])|[\s\S]/iy)
    return simple && { text: simple[0], repeated: 1, isGroup: false }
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

/** A sound pattern, written so that no text can hold it up; null when there is no such way to write it. */
export function linearPattern(pattern: string): string | null {
  const reader = new Reader(pattern)
  const read = reader.sequence()
  return read && reader.isAtEnd && read.text.length <= MOST_LENGTH ? read.text : null
}
