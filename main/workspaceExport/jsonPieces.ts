// Reads a JSON object piece by piece, so that a file larger than any text can be taken in. Only the object on the path to the
// wanted lists is walked; every other value is parsed as a whole.
import { closeSync, openSync, readSync } from 'node:fs'

const QUOTE = 0x22
const BACKSLASH = 0x5c
const OPEN = new Set([0x7b, 0x5b])
const CLOSE = new Set([0x7d, 0x5d])
const isSpace = (byte: number) => byte === 0x20 || byte === 0x0a || byte === 0x0d || byte === 0x09

class Bytes {
  #buffer = Buffer.alloc(0)
  #at = 0
  readonly #file: number
  constructor(file: number) {
    this.#file = file
  }

  #more(keepFrom: number): boolean {
    const next = Buffer.allocUnsafe(1024 * 1024)
    const length = readSync(this.#file, next)
    if (!length) return false
    this.#buffer = Buffer.concat([this.#buffer.subarray(keepFrom), next.subarray(0, length)])
    this.#at -= keepFrom
    return true
  }

  /** The next byte that is no space; -1 at the end. */
  peek(): number {
    for (;;) {
      while (this.#at < this.#buffer.length && isSpace(this.#buffer[this.#at] ?? 0)) this.#at++
      if (this.#at < this.#buffer.length) return this.#buffer[this.#at] ?? -1
      if (!this.#more(this.#at)) return -1
    }
  }

  take(wanted: string): void {
    if (this.peek() !== wanted.charCodeAt(0)) throw new Error(`expected “${wanted}”`)
    this.#at++
  }

  /** Skips the sign and says so when it comes next. */
  skip(sign: string): boolean {
    const isNext = this.peek() === sign.charCodeAt(0)
    if (isNext) this.#at++
    return isNext
  }

  value(): unknown {
    this.peek()
    let start = this.#at
    let end = this.#at
    let depth = 0
    let inText = false
    /** Reads on until there is a byte here: a skipped sign may lie beyond what was read. */
    const isThere = (): boolean => {
      while (end >= this.#buffer.length) {
        end -= start
        this.#at = start
        const isMore = this.#more(start)
        start = this.#at
        end += start
        if (!isMore) return false
      }
      return true
    }
    for (; end < this.#buffer.length || isThere(); end++) {
      const byte = this.#buffer[end] ?? 0
      if (inText) {
        if (byte === BACKSLASH) end++
        else if (byte === QUOTE) inText = false
        if (inText || depth) continue
        end++
        break
      }
      if (byte === QUOTE) inText = true
      else if (OPEN.has(byte)) depth++
      else if (CLOSE.has(byte)) {
        if (!depth) break
        if (--depth) continue
        end++
        break
      } else if (!depth && (byte === 0x2c || isSpace(byte))) break
    }
    this.#at = end
    return JSON.parse(this.#buffer.toString('utf8', start, end))
  }
}

function* members(bytes: Bytes): Generator<string> {
  bytes.take('{')
  if (bytes.skip('}')) return
  do {
    const name = bytes.value()
    bytes.take(':')
    yield String(name)
  } while (bytes.skip(','))
  bytes.take('}')
}

export type JsonPiece = { name: string; value: unknown } | { list: string; item: unknown }

/** Members of the object in their order; those of `inside`, itself an object of lists, one item at a time. */
export function* jsonPieces(path: string, inside: string): Generator<JsonPiece> {
  const file = openSync(path, 'r')
  try {
    const bytes = new Bytes(file)
    for (const name of members(bytes)) {
      if (name !== inside || bytes.peek() !== 0x7b) {
        yield { name, value: bytes.value() }
        continue
      }
      for (const list of members(bytes)) {
        if (bytes.peek() !== 0x5b) {
          bytes.value()
          continue
        }
        bytes.take('[')
        if (bytes.skip(']')) continue
        do yield { list, item: bytes.value() }
        while (bytes.skip(','))
        bytes.take(']')
      }
    }
    if (bytes.peek() !== -1) throw new Error('there is more after the end')
  } finally {
    closeSync(file)
  }
}
