// Footnotes, pictures and tables among words that the assistant rewrites: it gets a sign for each, and they stand in its answer again.
import type { JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'

/** By their signs. */
type Kept = ReadonlyMap<string, Node>

const SIGN = /(⟦[^⟦⟧]+⟧)/
const NAMES: Readonly<Record<string, string>> = { footnote: 'footnote', image: 'picture', table: 'table' }
export const KEEP_SIGNS = 'Keep every sign in ⟦ ⟧ where it belongs.'

export function passageOf(doc: Node, from: number, to: number): { text: string; kept: Kept } {
  const kept = new Map<string, Node>()
  const lines: string[] = []
  const write = (words: string) => lines.push((lines.pop() ?? '') + words)
  doc.nodesBetween(from, to, (node, at) => {
    const isWhole = at >= from && at + node.nodeSize <= to
    const isKept = isWhole && (node.type.name === 'table' || (node.isLeaf && !node.isText && node.type.name !== 'hardBreak'))
    if (node.isTextblock || (node.isBlock && isKept)) lines.push('')
    if (isKept) {
      const sign = `⟦${NAMES[node.type.name] ?? 'object'} ${kept.size + 1}⟧`
      kept.set(sign, node)
      write(sign)
    } else if (node.isText) write((node.text ?? '').slice(Math.max(0, from - at), to - at))
    else if (node.type.name === 'hardBreak') lines.push('')
    return !isKept
  })
  return { text: lines.join('\n'), kept }
}

/** What the answer has left out stands at its end: nothing goes without being asked for. */
export const withAllSigns = (answer: string, kept: Kept): string =>
  [...kept].reduce((text, [sign, node]) => (text.includes(sign) ? text : `${text}${node.isInline ? '' : '\n\n'}${sign}`), answer)

/** The things in place of their signs. A picture among words ends their paragraph. */
export function putBack(content: readonly JSONContent[], kept: Kept): JSONContent[] {
  return content.flatMap((node): JSONContent[] => {
    if (node.text !== undefined) {
      const parts = node.text.split(SIGN).filter(Boolean)
      return parts.map((text) => kept.get(text)?.toJSON() ?? { ...node, text })
    }
    if (!node.content) return [node]
    const inside = putBack(node.content, kept)
    const isBlock = ({ type }: JSONContent) => [...kept.values()].some((one) => one.isBlock && one.type.name === type)
    if (!/^(?:paragraph|heading)$/.test(node.type ?? '') || !inside.some(isBlock)) return [{ ...node, content: inside }]
    const blocks: JSONContent[] = []
    let words: JSONContent[] | null = null
    for (const one of inside) {
      if (isBlock(one)) {
        blocks.push(one)
        words = null
      } else if (words) words.push(one)
      else {
        words = [one]
        blocks.push({ ...node, content: words })
      }
    }
    return blocks
  })
}
