// Marks of rich text where Markdown can write them.

interface Piece {
  text?: string
  marks?: readonly { type: string }[]
}

const SIGNED = ['bold', 'italic', 'strike']

/**
 * "**Note:**text" marks nothing: between a letter and a sign of punctuation the stars are read as stars. So such a sign at the edge
 * of marked words stands outside.
 */
export const withReadableMarks = <Node extends Piece>(nodes: readonly Node[]): Node[] =>
  SIGNED.reduce<Node[]>((all, type) => all.flatMap((node, at) => clearEdges(node, type, all[at - 1], all[at + 1])), [...nodes])

/** Readers take half of an emoji for a letter. */
const isLetter = (half = ' ') => /[^\s\p{P}\p{S}]/u.test(half)

function clearEdges<Node extends Piece>(node: Node, type: string, before?: Piece, after?: Piece): Node[] {
  const { text = '', marks = [] } = node
  if (!marks.some((mark) => mark.type === type) || marks.some((mark) => mark.type === 'code')) return [node]
  const isIn = (other?: Piece) => other?.marks?.some((mark) => mark.type === type) === true
  const first = !isIn(before) && isLetter(before?.text?.at(-1)) ? (/^[\p{P}\p{S}]+/u.exec(text)?.[0] ?? '') : ''
  const rest = text.slice(first.length)
  const last = !isIn(after) && isLetter(after?.text?.[0]) ? (/[\p{P}\p{S}]+$/u.exec(rest)?.[0] ?? '') : ''
  if (!first && !last) return [node]
  const plain = marks.filter((mark) => mark.type !== type)
  const parts = [
    { ...node, text: first, marks: plain },
    { ...node, text: rest.slice(0, rest.length - last.length) },
    { ...node, text: last, marks: plain },
  ]
  return parts.filter((part) => part.text)
}
