// Bold words, links and their like among words that the assistant rewrites: the words that its answer keeps look as they did.
import type { JSONContent } from '@tiptap/core'
import type { Mark, Node } from '@tiptap/pm/model'
import { findSame } from '../../../shared/liveDocuments/findSame.ts'
import { isStruckOut } from './words.ts'

interface Word {
  text: string
  marks: readonly Mark[]
}
/** Words, and what stands between them. */
const PIECES = /[\p{L}\p{N}]+|[^\p{L}\p{N}]+/gu
const isWord = (text: string) => /^[\p{L}\p{N}]/u.test(text)

/** Between two places, with the look of their first letters. */
export function looksBetween(doc: Node, from: number, to: number): Word[] {
  const words: Word[] = []
  doc.nodesBetween(from, to, (node, at) => {
    if (!node.isText || isStruckOut(node)) return
    const marks = node.marks.filter(({ type }) => type.name !== 'insertion')
    const text = (node.text ?? '').slice(Math.max(0, from - at), to - at)
    for (const piece of text.match(PIECES) ?? []) if (isWord(piece)) words.push({ text: piece, marks })
  })
  return words
}

/** Which of the new words answers to which old one. Words that stand there often are told apart by those around them. */
function pairsOf(old: readonly string[], now: readonly string[], [oldAt, nowAt] = [0, 0]): [number, number][] {
  const anchors = [...findSame(old, now)].sort(([a], [b]) => a - b)
  if (!anchors.length) {
    const isSameLength = old.length === now.length
    return isSameLength ? old.flatMap((word, at): [number, number][] => (word === now[at] ? [[oldAt + at, nowAt + at]] : [])) : []
  }
  const pairs: [number, number][] = []
  let from: readonly [number, number] = [0, 0]
  for (const [a, b] of [...anchors, [old.length, now.length] as const]) {
    if (a > from[0] && b > from[1]) pairs.push(...pairsOf(old.slice(from[0], a), now.slice(from[1], b), [oldAt + from[0], nowAt + from[1]]))
    if (a < old.length) pairs.push([oldAt + a, nowAt + b])
    from = [a + 1, b + 1]
  }
  return pairs
}

const shared = (first: readonly Mark[], second: readonly Mark[]) => first.filter((mark) => second.some((other) => other.eq(mark)))

interface Piece {
  text: string
  marks: readonly Mark[]
}

/** `content`: what is put in the place of the old words. What it says about looks itself stays. */
export function withLooks(content: readonly JSONContent[], old: readonly Word[]): JSONContent[] {
  const [first, ...others] = old
  const everywhere = others.reduce((marks, word) => shared(marks, word.marks), first?.marks ?? [])
  if (!old.some(({ marks }) => marks.length)) return [...content]
  const pieces = new Map<JSONContent, Piece[]>()
  const words: Piece[] = []
  /** Those that stand side by side. */
  const lines: Piece[][] = []
  const visit = (nodes: readonly JSONContent[]) => {
    const line: Piece[] = []
    for (const node of nodes) {
      if (node.content) visit(node.content)
      const own = (node.text?.match(PIECES) ?? []).map((text): Piece => ({ text, marks: everywhere }))
      pieces.set(node, own)
      line.push(...own)
      words.push(...own.filter(({ text }) => isWord(text)))
    }
    lines.push(line)
  }
  visit(content)
  const texts = (list: readonly { text: string }[]) => list.map(({ text }) => text.toLowerCase())
  let [oldFrom, from] = [0, 0]
  for (const [oldAt, at] of [...pairsOf(texts(old), texts(words)), [old.length, words.length] as const]) {
    // Words in place of others look like those, or as all of them do when there are more or fewer.
    const replaced = old.slice(oldFrom, oldAt)
    const [one, ...more] = replaced
    const all = one ? more.reduce((marks, word) => shared(marks, word.marks), one.marks) : everywhere
    for (const [index, word] of words.slice(from, at).entries())
      word.marks = (replaced.length === at - from ? replaced[index]?.marks : undefined) ?? all
    const word = words[at]
    if (word) word.marks = old[oldAt]?.marks ?? []
    oldFrom = oldAt + 1
    from = at + 1
  }
  for (const line of lines) {
    for (const [at, piece] of line.entries()) {
      const [before, after] = [line[at - 1], line[at + 1]]
      if (!isWord(piece.text) && before && after) piece.marks = shared(before.marks, after.marks)
    }
  }
  const write = (nodes: readonly JSONContent[]): JSONContent[] =>
    nodes.flatMap((node): JSONContent[] => {
      if (node.text === undefined) return [node.content ? { ...node, content: write(node.content) } : node]
      const parts: JSONContent[] = []
      for (const { text, marks } of pieces.get(node) ?? []) {
        const own = node.marks ?? []
        const all = [...own, ...marks.filter(({ type }) => !own.some((one) => one.type === type.name)).map((mark) => mark.toJSON())]
        const last = parts.at(-1)
        // Text of one look is one node.
        if (last && JSON.stringify(last.marks ?? []) === JSON.stringify(all)) last.text += text
        else parts.push({ type: 'text', text, ...(all.length && { marks: all }) })
      }
      return parts
    })
  return write(content)
}
