// Long JSON texts, gone through bit by bit. To parse one at a go would hold up the core, and with it the window, for seconds.
import { isUtf8 } from 'node:buffer'
import { setImmediate as nextTurn } from 'node:timers/promises'

/** What is read of a long text; the rest is left out as if it had never been there. */
export interface Picked {
  /** Of lists and objects, those in the fields of these names; without it all. */
  fields?: ReadonlySet<string>
  /** So many items of the list that is a field of this name. */
  items?: Readonly<Record<string, number>>
}

/** A step takes well below a millisecond. */
const STEP_BYTES = 128 * 1024
/** Pictures stand in a document as text, and say nothing there. */
const PICTURE = 'data:'
const LEAST_PICTURE_BYTES = 1024
const MOST_PICKED_BYTES = 2 * 1024 * 1024

const [QUOTE, BACKSLASH, COMMA, COLON] = [0x22, 0x5c, 0x2c, 0x3a]
const [OPEN_LIST, CLOSE_LIST, OPEN_OBJECT, CLOSE_OBJECT] = [0x5b, 0x5d, 0x7b, 0x7d]
const SPACES: ReadonlySet<number> = new Set([0x20, 0x09, 0x0a, 0x0d])
const ENDS_SCALAR: ReadonlySet<number> = new Set([COMMA, CLOSE_LIST, CLOSE_OBJECT, ...SPACES])
const SCALAR = /^(?:-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?|true|false|null)$/
const ESCAPE = /^\\(?:["\\/bfnrt]|u[\dA-Fa-f]{4})/
/** What a text holds as it is. */
const PLAIN = Uint8Array.from({ length: 256 }, (_, code) => Number(code >= 0x20 && code !== QUOTE && code !== BACKSLASH))

type Expected = 'value' | 'value or end' | 'name' | 'name or end' | 'colon' | 'comma or end' | 'nothing'

interface Open {
  isList: boolean
  most: number
  count: number
}
/** Left out: a value, from here to the end of its place. */
interface Gap {
  depth: number
  from: number
  filling: string
}

class Walk {
  isBroken = false
  /** Enough has been picked. */
  isFull = false
  readonly #bytes: Buffer
  readonly #picked: Picked | undefined
  #at = 0
  #expected: Expected = 'value'
  readonly #open: Open[] = []
  /** Where the text begins that is being read. */
  #text = -1
  #isName = false
  #name = ''

  #pieces: string[] = []
  #length = 0
  #from = 0
  #gap: Gap | null = null

  constructor(bytes: Buffer, picked?: Picked) {
    this.#bytes = bytes
    this.#picked = picked
  }

  get isDone(): boolean {
    return this.isBroken || this.isFull || this.#at >= this.#bytes.length
  }
  get isWhole(): boolean {
    return !this.isBroken && this.#expected === 'nothing' && this.#text < 0
  }

  step(): void {
    const bytes = this.#bytes
    const end = Math.min(bytes.length, this.#at + STEP_BYTES)
    while (this.#at < end && !this.isBroken && !this.isFull) {
      if (this.#text >= 0) this.#readText(end)
      else if (SPACES.has(bytes[this.#at] ?? 0)) this.#at++
      else this.#readSign(bytes[this.#at] ?? 0)
    }
  }

  #readText(end: number): void {
    const bytes = this.#bytes
    let at = this.#at
    while (at < end && PLAIN[bytes[at] ?? 0]) at++
    this.#at = at
    if (at === end) return
    if (bytes[at] === QUOTE) this.#endText(at)
    else {
      const escaped = ESCAPE.exec(bytes.toString('latin1', at, at + 6))
      if (escaped) this.#at += escaped[0].length
      else this.isBroken = true
    }
  }
  #endText(at: number): void {
    const start = this.#text
    this.#text = -1
    this.#at = at + 1
    if (this.#isName) {
      this.#expected = 'colon'
      if (this.#picked && !this.#gap) this.#name = this.#bytes.toString('utf8', start, at)
      return
    }
    this.#endValue()
    if (!this.#picked || this.#gap || at - start < LEAST_PICTURE_BYTES) return
    if (this.#bytes.toString('latin1', start, start + PICTURE.length) === PICTURE)
      this.#leaveOut({ depth: 0, from: start, filling: '' }, at)
  }

  #readSign(sign: number): void {
    const takesValue = this.#expected === 'value' || this.#expected === 'value or end'
    if (sign === QUOTE) {
      this.#isName = this.#expected === 'name' || this.#expected === 'name or end'
      this.isBroken = !this.#isName && !takesValue
      this.#text = ++this.#at
    } else if (sign === COMMA) this.#nextItem()
    else if (sign === COLON) {
      this.isBroken = this.#expected !== 'colon'
      this.#expected = 'value'
      this.#at++
    } else if (sign === OPEN_LIST || sign === OPEN_OBJECT) {
      this.isBroken = !takesValue
      const isList = sign === OPEN_LIST
      const { fields } = this.#picked ?? {}
      const isField = this.#open.at(-1)?.isList === false
      if (fields && isField && !this.#gap && !fields.has(this.#name)) this.#gap = { depth: this.#open.length, from: this.#at, filling: '0' }
      const most = (isList && this.#picked?.items?.[this.#name]) || Number.POSITIVE_INFINITY
      this.#open.push({ isList, most, count: 1 })
      this.#name = ''
      this.#expected = isList ? 'value or end' : 'name or end'
      this.#at++
    } else if (sign === CLOSE_LIST || sign === CLOSE_OBJECT) this.#close(sign === CLOSE_LIST)
    else {
      const start = this.#at
      while (this.#at < this.#bytes.length && !ENDS_SCALAR.has(this.#bytes[this.#at] ?? 0)) this.#at++
      this.isBroken = !takesValue || !SCALAR.test(this.#bytes.toString('latin1', start, this.#at))
      this.#endValue()
    }
  }

  #endValue(): void {
    this.#expected = this.#open.length ? 'comma or end' : 'nothing'
  }

  #nextItem(): void {
    const inner = this.#open.at(-1)
    if (!inner || this.#expected !== 'comma or end') {
      this.isBroken = true
      return
    }
    this.#endGap()
    if (this.#picked && !this.#gap) {
      if (this.#length + this.#at - this.#from > MOST_PICKED_BYTES) {
        this.isFull = true
        return
      }
      if (inner.count >= inner.most) this.#gap = { depth: this.#open.length, from: this.#at, filling: '' }
    }
    inner.count++
    this.#expected = inner.isList ? 'value' : 'name'
    this.#at++
  }

  #close(isList: boolean): void {
    const inner = this.#open.at(-1)
    const mayEnd = this.#expected === 'comma or end' || this.#expected === (isList ? 'value or end' : 'name or end')
    if (!inner || inner.isList !== isList || !mayEnd) {
      this.isBroken = true
      return
    }
    this.#endGap(true)
    this.#open.pop()
    this.#endValue()
    this.#at++
  }

  /** What is left out of a list goes on to its end, a field only to the next one. */
  #endGap(isEnd = false): void {
    const gap = this.#gap
    if (gap?.depth !== this.#open.length || !(isEnd || gap.filling)) return
    this.#gap = null
    this.#leaveOut(gap, this.#at)
  }
  #leaveOut({ from, filling }: Gap, to: number): void {
    const piece = this.#bytes.toString('utf8', this.#from, from) + filling
    this.#pieces.push(piece)
    this.#length += piece.length
    this.#from = to
  }

  /** What was picked, as a text that ends all it has begun. */
  text(): string {
    const ends = this.isFull ? this.#open.map(({ isList }) => (isList ? ']' : '}')).reverse() : []
    return [...this.#pieces, this.#bytes.toString('utf8', this.#from, this.#at), ...ends].join('')
  }
}

const asBuffer = (bytes: Uint8Array): Buffer => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

/** Whether the bytes are JSON. Others have their turn meanwhile. */
export async function isLongJson(bytes: Uint8Array): Promise<boolean> {
  if (!isUtf8(bytes)) return false
  const walk = new Walk(asBuffer(bytes))
  while (!walk.isDone) {
    walk.step()
    await nextTurn()
  }
  return walk.isWhole
}

/** The chosen parts of a long JSON text, in steps; undefined when it cannot be read. */
export function* pickFromJson(bytes: Uint8Array, picked: Picked): Generator<void, unknown> {
  const walk = new Walk(asBuffer(bytes), picked)
  while (!walk.isDone) {
    walk.step()
    yield
  }
  return walk.isFull || walk.isWhole ? JSON.parse(walk.text()) : undefined
}
