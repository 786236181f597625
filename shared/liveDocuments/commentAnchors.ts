// Which words of a text a comment is about, kept so that they are found again after the text has changed. A place is never guessed:
// where the words stand twice alike, the comment stays without one.
import { isObject, parseJson } from '../records/common.ts'

export interface AnchorQuote {
  text: string
  truncated?: true
  before?: string
  after?: string
}
/** `local`: offsets in the plain text. `yjs`: places in the shared document, which move with their words. */
export type CommentAnchor =
  { kind: 'local'; from: number; to: number; quote?: AnchorQuote } | { kind: 'yjs'; start: object; end: object; quote?: AnchorQuote }
export interface TextRange {
  from: number
  to: number
}
export type OrphanReason = 'malformed' | 'missing' | 'ambiguous'
export type ResolvedAnchor = { status: 'ok' | 'moved'; range: TextRange } | { status: 'orphan'; reason: OrphanReason }

const MOST_QUOTED = 160
const CONTEXT = 24
/** Blanks between may have grown since. */
const CONTEXT_LOOKED_AT = 48
const MOST_OCCURRENCES = 9

const isOffset = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

export function buildAnchorQuote(text: string, from: number, to: number): AnchorQuote | null {
  if (!isOffset(from) || !isOffset(to) || to <= from || from >= text.length) return null
  const whole = text.slice(from, to)
  const quoted = whole.slice(0, MOST_QUOTED)
  if (!quoted.trim()) return null
  const before = text.slice(Math.max(0, from - CONTEXT), from)
  const after = text.slice(to, to + CONTEXT)
  return { text: quoted, ...(whole.length > MOST_QUOTED && { truncated: true }), ...(before && { before }), ...(after && { after }) }
}

export function normaliseAnchorQuote(value: unknown): AnchorQuote | null {
  if (!isObject(value) || typeof value.text !== 'string' || !value.text) return null
  return {
    text: value.text.slice(0, MOST_QUOTED),
    ...(value.truncated === true && { truncated: true }),
    ...(typeof value.before === 'string' && { before: value.before.slice(-CONTEXT) }),
    ...(typeof value.after === 'string' && { after: value.after.slice(0, CONTEXT) }),
  }
}

export function parseCommentAnchor(given: unknown): CommentAnchor | null {
  const value = typeof given === 'string' ? parseJson(given) : given
  if (!isObject(value) || Array.isArray(value)) return null
  if (typeof value.quote === 'string') return readFormerAnchor(value.quote, value)
  const quote = normaliseAnchorQuote(value.quote)
  const more = quote ? { quote } : {}
  const { kind, from, to, start, end } = value
  if (kind === 'local' && isOffset(from) && isOffset(to) && from !== to)
    return { kind, from: Math.min(from, to), to: Math.max(from, to), ...more }
  return kind === 'yjs' && isObject(start) && isObject(end) ? { kind, start, end, ...more } : null
}

/** Comments written before there were shared documents. */
function readFormerAnchor(text: string, { before, after, at }: Record<string, unknown>): CommentAnchor | null {
  const from = isOffset(at) ? at : 0
  const quote = normaliseAnchorQuote({ text, truncated: text.length > MOST_QUOTED, before: before || undefined, after: after || undefined })
  return quote && { kind: 'local', from, to: from + text.length, quote }
}

export const collapseWhitespace = (text: string): string => text.replace(/\s+/g, ' ').trim()

export function quoteMatchesRange(text: string, { from, to }: TextRange, quote: AnchorQuote): boolean {
  const wanted = collapseWhitespace(quote.text)
  const found = collapseWhitespace(text.slice(from, to))
  return wanted !== '' && (quote.truncated ? found.startsWith(wanted) : found === wanted)
}

function occurrencesOf(text: string, wanted: string, most: number): number[] {
  const found: number[] = []
  for (let at = text.indexOf(wanted); at >= 0 && found.length < most; at = text.indexOf(wanted, at + 1)) found.push(at)
  return found
}

export function findQuoteRange(text: string, quote: AnchorQuote): TextRange | null {
  const { length } = quote.text
  const places = occurrencesOf(text, quote.text, MOST_OCCURRENCES)
  if (!places.length) return findCollapsed(text, collapseWhitespace(quote.text))
  const before = collapseWhitespace(quote.before ?? '')
  const after = collapseWhitespace(quote.after ?? '')
  const agree = (at: number) =>
    collapseWhitespace(text.slice(Math.max(0, at - CONTEXT_LOOKED_AT), at)).endsWith(before) &&
    collapseWhitespace(text.slice(at + length, at + length + CONTEXT_LOOKED_AT)).startsWith(after)
  const [only, ...others] = places.length > 1 ? places.filter(agree) : places
  return only === undefined || others.length ? null : { from: only, to: only + length }
}

/** The words with other blanks between them. */
function findCollapsed(text: string, wanted: string): TextRange | null {
  const collapsed = collapseWhitespace(text)
  const [start, another] = wanted ? occurrencesOf(collapsed, wanted, 2) : []
  if (start === undefined || another !== undefined) return null
  const places: number[] = []
  for (let at = text.length - text.trimStart().length; at < text.length; at++)
    if (!(/\s/.test(text.charAt(at)) && /\s/.test(text.charAt(at - 1)))) places.push(at)
  const from = places[start]
  const to = places[start + wanted.length] ?? text.length
  return from === undefined || to <= from ? null : { from, to }
}

/** `candidate`: the range that the anchor gives directly. */
export function resolveCommentAnchor(anchor: CommentAnchor | null, text: string, candidate: TextRange | null): ResolvedAnchor {
  if (!anchor) return { status: 'orphan', reason: 'malformed' }
  const range = candidate && candidate.from >= 0 && candidate.to > candidate.from && candidate.to <= text.length ? candidate : null
  const { quote } = anchor
  if (!quote) return range ? { status: 'ok', range } : { status: 'orphan', reason: 'missing' }
  if (range && quoteMatchesRange(text, range, quote)) return { status: 'ok', range }
  const moved = findQuoteRange(text, quote)
  if (moved) return { status: 'moved', range: moved }
  const isThere = text.includes(quote.text) || collapseWhitespace(text).includes(collapseWhitespace(quote.text))
  return { status: 'orphan', reason: isThere ? 'ambiguous' : 'missing' }
}
