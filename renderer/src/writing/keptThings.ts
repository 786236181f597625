// Footnotes, pictures and tables among words that the assistant rewrites: it gets a sign for each, and they stand in its answer again.
import type { JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { isStruckOut } from './words.ts'

/** By their signs. */
export type Kept = ReadonlyMap<string, Node>

const SIGN = /(⟦[^⟦⟧]+⟧)/
const NAMES: Readonly<Record<string, string>> = { footnote: 'footnote', image: 'picture', table: 'table' }
export const KEEP_SIGNS = 'Keep every sign in ⟦ ⟧ where it belongs.'

/** What is marked of a paragraph, an item or a heading. */
export interface Line {
  from: number
  to: number
  text: string
}
export interface Passage {
  text: string
  kept: Kept
  /** Those with words. Null where a line ends within its paragraph. */
  lines: readonly Line[] | null
}

export function passageOf(doc: Node, from: number, to: number): Passage {
  const kept = new Map<string, Node>()
  const texts: string[] = []
  const lines: Line[] = []
  let isBroken = false
  const write = (words: string) => texts.push((texts.pop() ?? '') + words)
  const writeWords = (words: string) => {
    write(words)
    const line = lines.at(-1)
    if (line) line.text += words
  }
  doc.nodesBetween(from, to, (node, at) => {
    const isWhole = at >= from && at + node.nodeSize <= to
    const isKept = isWhole && (node.type.name === 'table' || (node.isLeaf && !node.isText && node.type.name !== 'hardBreak'))
    if (node.isTextblock || (node.isBlock && isKept)) texts.push('')
    if (node.isTextblock) lines.push({ from: Math.max(from, at + 1), to: Math.min(to, at + node.nodeSize - 1), text: '' })
    if (isKept) {
      const sign = `⟦${NAMES[node.type.name] ?? 'object'} ${kept.size + 1}⟧`
      kept.set(sign, node)
      if (node.isBlock) write(sign)
      else writeWords(sign)
    } else if (node.isText && !isStruckOut(node)) writeWords((node.text ?? '').slice(Math.max(0, from - at), to - at))
    else if (node.type.name === 'hardBreak') {
      texts.push('')
      isBroken = true
    }
    return !isKept
  })
  return { text: texts.join('\n'), kept, lines: isBroken ? null : lines.filter(({ text }) => text.trim()) }
}

/** What the answer has left out stands at its end: nothing goes without being asked for. */
export const withAllSigns = (answer: string, kept: Kept): string =>
  [...kept].reduce((text, [sign, node]) => (text.includes(sign) ? text : `${text}${node.isInline ? '' : '\n\n'}${sign}`), answer)

/**
 * The answer for each line, when it has as many: then pictures, tables, headings and lists around the words stay where they are. Null
 * when the answer is built otherwise.
 */
export function answerByLines(answer: string, { kept, lines }: Passage): string[] | null {
  const blocks = [...kept].flatMap(([sign, { isBlock }]) => (isBlock ? [sign] : []))
  const words = blocks.reduce((text, sign) => text.replaceAll(sign, ''), answer)
  const answers = words.split('\n').flatMap((line) => line.trim() || [])
  if (!lines || answers.length !== lines.length) return null
  return answers.map((line, index) => {
    const before = lines[index]?.text ?? ''
    const own = new Map([...kept].filter(([sign]) => before.includes(sign) && !words.includes(sign)))
    // A marked passage may begin or end with a blank.
    return (/^\s*/.exec(before)?.[0] ?? '') + withAllSigns(line, own) + (/\s*$/.exec(before)?.[0] ?? '')
  })
}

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
