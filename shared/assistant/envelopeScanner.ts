// Reads a reply envelope while the model writes it: the prose so far, each action as soon as it is whole, and other
// objects of the envelope. Every character is looked at once, however small the pieces are in which it comes.
import { isObject } from '../records/common.ts'
import { decodeReplyFragment, replyQuoteRole } from './decodeReply.ts'
import { parseLoosely } from './looseJson.ts'

type Mode = 'start' | 'reply' | 'members' | 'items' | 'value'
/** A value being read: its raw text is kept only where somebody wants it. */
interface OpenValue {
  kept: string[] | null
  depth: number
  inString: boolean
  escaped: boolean
  then: 'members' | 'items'
  key: string
  /** At the value's own level: the string being read, the name it belongs to, and whether the colon has come. */
  word: string
  name: string
  afterColon: boolean
}

const MEMBER = /^[^"]*"([^"\\]*)"\s*:\s*(\S)/
/** What may still become a key of the envelope once more text has come. */
const OPEN_KEY = /"(?:[a-z]*|[a-z]+"\s*(?::\s*)?)$/
/** Prose behind the envelope that only looks like another member. */
const LONGEST_KEY = 200

const LONGEST_KIND = 64
const [QUOTE, BACKSLASH, COMMA, COLON] = [34, 92, 44, 58]
const [OPEN_BRACE, CLOSE_BRACE, OPEN_BRACKET, CLOSE_BRACKET] = [123, 125, 91, 93]

const isHighHalf = (code: number) => code >= 0xd800 && code < 0xdc00

/** Of the escape that begins here; 0 while part of it is still to come, 1 for a backslash that begins none. */
function escapeLength(text: string, at: number): number {
  if (at + 1 === text.length) return 0
  if (text[at + 1] !== 'u') return 2
  const digits = /^[0-9a-fA-F]*/.exec(text.slice(at + 2, at + 6))?.[0].length ?? 0
  if (digits === 4) return 6
  return at + 2 + digits === text.length ? 0 : 1
}

export class StreamingEnvelopeScanner {
  readonly #opening: RegExp
  #all = ''
  /** What has come but could not be read yet; short, so that looking at it again costs nothing. */
  #pending = ''
  #mode: Mode = 'start'
  #value: OpenValue | null = null
  #reply = ''
  #lastCode = 0
  #replyOpened = false
  #replyClosed = false
  #replyTaken = false
  #arrayEnded = false
  #envelopeClosed = false
  #unreadable = 0
  readonly #items: Record<string, unknown>[] = []
  readonly #kinds: string[] = []
  readonly #fields = new Map<string, Record<string, unknown> | 'taken'>()

  readonly arrayKey: string

  constructor(arrayKey = 'actions') {
    this.arrayKey = arrayKey
    this.#opening = new RegExp(`"reply"\\s*:\\s*"|"${arrayKey}"\\s*:\\s*\\[`)
  }

  push(chunk: string): void {
    this.#all += chunk
    this.#pending += chunk
    this.#read(false)
  }
  /** No more text will come: a quote that could not be judged ends the reply. */
  end(): void {
    this.#read(true)
  }
  fullText(): string {
    return this.#all
  }

  /** The prose so far; null before it begins. */
  peekReply(): string | null {
    if (!this.#replyOpened) return null
    // Half an emoji waits for its other half.
    return isHighHalf(this.#lastCode) ? this.#reply.slice(0, -1) : this.#reply
  }
  /** Grows with `peekReply`, and costs nothing. */
  get replyLength(): number {
    return this.#reply.length - (isHighHalf(this.#lastCode) ? 1 : 0)
  }
  get replyClosed(): boolean {
    return this.#replyClosed
  }
  /** The whole reply, once. */
  extractReply(): string | null {
    if (!this.#replyClosed || this.#replyTaken) return null
    this.#replyTaken = true
    return this.#reply
  }
  /** A whole object of the envelope that stands behind the reply, once. */
  extractObjectField(key: string): Record<string, unknown> | null {
    const field = this.#fields.get(key)
    if (!field || field === 'taken') return null
    this.#fields.set(key, 'taken')
    return field
  }
  /** The next whole object of the array; null when none is ready. */
  nextItem(): Record<string, unknown> | null {
    return this.#items.shift() ?? null
  }
  /** The `kind` of the next object of the array, as soon as it is written. */
  nextKind(): string | null {
    return this.#kinds.shift() ?? null
  }
  /** Objects of the array that are cut off or unreadable. */
  get lostItems(): number {
    return this.#unreadable + (this.#value?.then === 'items' && this.#value.kept ? 1 : 0)
  }
  /** Nothing that was begun is missing its end. */
  get isWhole(): boolean {
    return this.#envelopeClosed && this.#mode === 'members'
  }

  #read(atEnd: boolean): void {
    let before: Mode
    let left: number
    do {
      before = this.#mode
      left = this.#pending.length
      if (this.#mode === 'start') this.#seekEnvelope()
      else if (this.#mode === 'reply') this.#readReply(atEnd)
      else if (this.#mode === 'members') this.#readMember()
      else if (this.#mode === 'items') this.#seekItem()
      else this.#readValue()
    } while (this.#pending && (this.#mode !== before || this.#pending.length !== left))
  }

  #seekEnvelope(): void {
    const found = this.#opening.exec(this.#pending)
    if (!found) {
      const open = OPEN_KEY.exec(this.#pending)
      this.#pending = open ? this.#pending.slice(open.index) : ''
      return
    }
    this.#pending = this.#pending.slice(found.index + found[0].length)
    this.#mode = found[0].endsWith('[') ? 'items' : 'reply'
    if (this.#mode === 'reply') this.#replyOpened = true
  }

  #addReply(raw: string): void {
    if (!raw) return
    const text = decodeReplyFragment(raw)
    this.#reply += text
    this.#lastCode = text.charCodeAt(text.length - 1)
  }
  #readReply(atEnd: boolean): void {
    const text = this.#pending
    let at = 0
    while (at < text.length) {
      const sign = text[at]
      if (sign === '\\') {
        const length = escapeLength(text, at)
        if (!length) {
          this.#addReply(text.slice(0, at))
          this.#pending = atEnd ? '' : text.slice(at)
          return
        }
        at += length
        continue
      }
      const role = sign === '"' ? replyQuoteRole(text, at, atEnd) : 'content'
      if (role === 'content') {
        at++
        continue
      }
      this.#addReply(text.slice(0, at))
      this.#pending = text.slice(role === 'close' ? at + 1 : at)
      if (role === 'close') {
        this.#replyClosed = true
        this.#mode = 'members'
      }
      return
    }
    this.#addReply(text)
    this.#pending = ''
  }

  #readMember(): void {
    const found = MEMBER.exec(this.#pending)
    const quote = this.#pending.indexOf('"')
    if (this.#pending.slice(0, quote < 0 ? undefined : quote).includes('}')) this.#envelopeClosed = true
    if (!found) {
      if (quote < 0) this.#pending = ''
      else if (this.#pending.length > quote + LONGEST_KEY) this.#pending = this.#pending.slice(quote + 1)
      return
    }
    const [whole, key = '', first = ''] = found
    const valueAt = whole.length - first.length
    if (first === '[' && key === this.arrayKey && !this.#arrayEnded) {
      this.#pending = this.#pending.slice(valueAt + 1)
      this.#mode = 'items'
    } else if ('{["'.includes(first)) {
      this.#pending = this.#pending.slice(valueAt)
      this.#openValue('members', this.#replyClosed ? key : '')
    } else this.#pending = this.#pending.slice(valueAt)
  }

  #seekItem(): void {
    const at = this.#pending.search(/[{["\]]/)
    if (at < 0) {
      this.#pending = ''
    } else if (this.#pending[at] === ']') {
      this.#arrayEnded = true
      this.#pending = this.#pending.slice(at + 1)
      this.#mode = this.#replyOpened ? 'members' : 'start'
    } else {
      this.#pending = this.#pending.slice(at)
      this.#openValue('items', '')
    }
  }

  #openValue(then: OpenValue['then'], key: string): void {
    const kept = this.#pending[0] === '{' && (then === 'items' || key) ? [] : null
    this.#value = { kept, depth: 0, inString: false, escaped: false, then, key, word: '', name: '', afterColon: false }
    this.#mode = 'value'
  }

  #readValue(): void {
    const value = this.#value
    if (!value) return
    const text = this.#pending
    for (let at = 0; at < text.length; at++) {
      const code = text.charCodeAt(at)
      if (value.inString) {
        if (value.escaped) value.escaped = false
        else if (code === BACKSLASH) value.escaped = true
        else if (code === QUOTE) {
          value.inString = false
          if (value.depth === 0) {
            this.#closeValue(value, at + 1)
            return
          }
          if (value.depth === 1) this.#readWord(value)
        } else if (value.depth === 1 && value.word.length < LONGEST_KIND) value.word += text[at]
      } else if (code === QUOTE) {
        value.inString = true
        value.word = ''
      } else if (code === OPEN_BRACE || code === OPEN_BRACKET) value.depth++
      else if (code === CLOSE_BRACE || code === CLOSE_BRACKET) {
        if (--value.depth === 0) {
          this.#closeValue(value, at + 1)
          return
        }
      } else if (value.depth === 1 && (code === COLON || code === COMMA)) value.afterColon = code === COLON
    }
    value.kept?.push(text)
    this.#pending = ''
  }
  #readWord(value: OpenValue): void {
    if (!value.afterColon) value.name = value.word
    else if (value.then === 'items' && value.name === 'kind' && value.word.trim()) this.#kinds.push(value.word.trim())
  }

  #closeValue(value: OpenValue, end: number): void {
    value.kept?.push(this.#pending.slice(0, end))
    this.#pending = this.#pending.slice(end)
    this.#value = null
    this.#mode = value.then
    if (!value.kept) return
    const record = parseLoosely(value.kept.join(''))
    if (!isObject(record)) {
      if (value.then === 'items') this.#unreadable++
      return
    }
    if (value.then === 'items') this.#items.push(record)
    else if (!this.#fields.has(value.key)) this.#fields.set(value.key, record)
  }
}
