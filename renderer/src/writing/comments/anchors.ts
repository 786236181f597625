// Which words a comment is about, kept so that they are found again after the text around them has changed.
import type { Node } from '@tiptap/pm/model'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export interface CommentAnchor {
  quote: string
  /** The words before and after, to tell the same words apart. */
  before: string
  after: string
  /** Where it stood, as a place in the plain text. */
  at: number
}

const AROUND = 32

/** The plain text with the way back to places in the document. */
export interface TextIndex {
  text: string
  positionOf: (offset: number) => number
  offsetOf: (position: number) => number
}

export function commentTextIndex(doc: Node): TextIndex {
  const pieces: { offset: number; position: number; length: number }[] = []
  let text = ''
  doc.descendants((node, position) => {
    if (node.isText) {
      pieces.push({ offset: text.length, position, length: node.text?.length ?? 0 })
      text += node.text ?? ''
    } else if (node.isBlock && text && !text.endsWith('\n')) text += '\n'
  })
  return {
    text,
    positionOf(offset) {
      const piece = pieces.findLast((one) => one.offset <= offset) ?? pieces[0]
      return piece ? piece.position + Math.min(piece.length, Math.max(0, offset - piece.offset)) : 0
    },
    offsetOf(position) {
      const piece = pieces.findLast((one) => one.position <= position) ?? pieces[0]
      return piece ? piece.offset + Math.min(piece.length, Math.max(0, position - piece.position)) : 0
    },
  }
}

export function makeCommentAnchor({ text, offsetOf }: TextIndex, from: number, to: number): CommentAnchor {
  const [start, end] = [offsetOf(from), offsetOf(to)]
  return {
    quote: text.slice(start, end),
    before: text.slice(Math.max(0, start - AROUND), start),
    after: text.slice(end, end + AROUND),
    at: start,
  }
}

export function readAnchor(json: string | null): CommentAnchor | null {
  const value = parseJson(json)
  if (!isObject(value) || typeof value.quote !== 'string' || !value.quote) return null
  const text = (part: unknown) => (typeof part === 'string' ? part : '')
  return { quote: value.quote, before: text(value.before), after: text(value.after), at: Number(value.at) || 0 }
}

const sharedEnd = (a: string, b: string) => {
  let count = 0
  while (count < a.length && count < b.length && a.at(-1 - count) === b.at(-1 - count)) count++
  return count
}
const sharedStart = (a: string, b: string) => {
  let count = 0
  while (count < a.length && count < b.length && a[count] === b[count]) count++
  return count
}

/** Of several places with the same words, the one with the most familiar surroundings, then the nearest. */
export function resolveAnchor({ text, positionOf }: TextIndex, anchor: CommentAnchor): { from: number; to: number } | null {
  let best: { at: number; score: number } | null = null
  for (let at = text.indexOf(anchor.quote); at >= 0; at = text.indexOf(anchor.quote, at + 1)) {
    const end = at + anchor.quote.length
    const around =
      sharedEnd(anchor.before, text.slice(Math.max(0, at - AROUND), at)) + sharedStart(anchor.after, text.slice(end, end + AROUND))
    const score = around - Math.min(1, Math.abs(at - anchor.at) / (text.length + 1))
    if (!best || score > best.score) best = { at, score }
  }
  if (!best) return null
  const end = best.at + anchor.quote.length
  // The last letter's own end, or a range that closes a paragraph would reach into the next.
  return { from: positionOf(best.at), to: positionOf(end - 1) + 1 }
}
