// The words a comment is about, between places in the document and places in its plain text.
import type { Node } from '@tiptap/pm/model'
import {
  buildAnchorQuote,
  type CommentAnchor,
  findQuoteRange,
  parseCommentAnchor,
  resolveCommentAnchor,
} from '../../../../shared/liveDocuments/commentAnchors.ts'

/** The plain text with the way back to places in the document. */
export interface TextIndex {
  text: string
  positionOf: (offset: number) => number
  offsetOf: (position: number) => number
}

export function commentTextIndex(doc: Node): TextIndex {
  const pieces: { offset: number; position: number; length: number }[] = []
  const words: string[] = []
  let length = 0
  const add = (more: string) => {
    words.push(more)
    length += more.length
  }
  doc.descendants((node, position) => {
    if (node.isText) {
      pieces.push({ offset: length, position, length: node.text?.length ?? 0 })
      add(node.text ?? '')
    } else if (node.isBlock && length && !words.at(-1)?.endsWith('\n')) add('\n')
  })
  const text = words.join('')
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
  const quote = buildAnchorQuote(text, start, end)
  return { kind: 'local', from: start, to: end, ...(quote && { quote }) }
}

/** Where the words of a stored anchor stand now; null when they are gone or stand there twice alike. */
export function placeOfAnchor(index: TextIndex, json: string | null, given?: { from: number; to: number } | null) {
  const anchor = parseCommentAnchor(json)
  const own = anchor?.kind === 'local' ? anchor : (given ?? null)
  const found = resolveCommentAnchor(anchor, index.text, own)
  return found.status === 'orphan' ? null : positionsOf(index, found.range)
}

/** Where the words of an anchor stand between two places, whatever says the same elsewhere. */
export function placeWithin(index: TextIndex, anchor: CommentAnchor | null, between: { from: number; to: number }) {
  const start = index.offsetOf(between.from)
  const found = anchor?.quote && findQuoteRange(index.text.slice(start, index.offsetOf(between.to)), anchor.quote)
  if (!found) return null
  // Of long passages only the beginning is quoted.
  const length = anchor.kind === 'local' && anchor.quote?.truncated ? anchor.to - anchor.from : found.to - found.from
  const from = start + found.from
  return positionsOf(index, { from, to: Math.min(index.text.length, from + length) })
}

/** The last letter's own end, or a range that closes a paragraph would reach into the next. */
export const positionsOf = ({ positionOf }: TextIndex, { from, to }: { from: number; to: number }) => ({
  from: positionOf(from),
  to: positionOf(to - 1) + 1,
})
