// What was said about passages of a Word file, with the words that each comment is about.
import { collapseWhitespace } from '../../../shared/liveDocuments/commentAnchors.ts'
import { all, childrenOf, isOn, type OfficeParts, textOf, type Xml } from '../package.ts'

export interface WordComment {
  author: string
  text: string
  /** Empty only where there are no words at all. */
  quote: string
  /** The words around, which tell passages apart that say the same. */
  before?: string
  after?: string
  time?: number
  /** The number of the comment that it answers. */
  parent?: number
  resolved?: true
}

const MOST_COMMENTS = 1000
const WORDS_AROUND = 24
const MOST_NAMED = 60

interface Passage {
  from: number
  to: number
}

/** All words, with the passages by the number of their comment. */
function readPassages(root: Xml | undefined): { text: string; passages: ReadonlyMap<string, Passage> } {
  const passages = new Map<string, Passage>()
  let text = ''
  const visit = (node: Xml): void => {
    const id = node.attribs['w:id'] ?? ''
    if (node.name === 'w:commentRangeStart') passages.set(id, { from: text.length, to: text.length })
    else if (node.name === 'w:commentRangeEnd' || node.name === 'w:commentReference') {
      const passage = passages.get(id) ?? { from: text.length, to: text.length }
      if (node.name === 'w:commentRangeEnd' || !passages.has(id)) passages.set(id, { ...passage, to: text.length })
    } else if (node.name === 'w:t' || node.name === 'w:delText') text += textOf(node)
    for (const child of childrenOf(node)) visit(child)
    if (node.name === 'w:p') text += '\n'
  }
  if (root) visit(root)
  return { text, passages }
}

/** A picture has no words: those beside it lead to it, and the line below it is mostly its caption. */
function withWords(text: string, { from, to }: Passage): Passage {
  const quoted = text.slice(from, to)
  if (quoted.trim()) return { from: from + quoted.length - quoted.trimStart().length, to: from + quoted.trimEnd().length }
  const below = /^\s*(\S[^\n]*)/.exec(text.slice(to))
  const line = below?.[1]?.trimEnd() ?? ''
  const start = to + (below?.[0].length ?? 0) - (below?.[1]?.length ?? 0)
  if (line) return { from: start, to: start + Math.min(MOST_NAMED, line.length) }
  const end = text.slice(0, from).trimEnd().length
  return { from: Math.max(0, text.lastIndexOf('\n', end - 1) + 1, end - MOST_NAMED), to: end }
}

const writtenIn = (parts: OfficeParts) => childrenOf(parts.root('word/comments.xml')).filter(({ name }) => name === 'w:comment')
export const countComments = (parts: OfficeParts): number => writtenIn(parts).length

/** `root`: the main part as it stands in the file. */
export function commentsOf(parts: OfficeParts, root: Xml | undefined): WordComment[] {
  const written = writtenIn(parts)
  if (!written.length) return []
  const { text: words, passages } = readPassages(root)
  // Threads stand in a part of their own, which calls each comment by its last paragraph.
  const nameOf = (comment: Xml) => all(comment, 'w:p').at(-1)?.attribs['w14:paraId'] ?? ''
  const threads = new Map(childrenOf(parts.root('word/commentsExtended.xml')).map((one) => [one.attribs['w15:paraId'] ?? '', one]))
  const wordsIn = (node: Xml): string => (node.name === 'w:t' ? textOf(node) : childrenOf(node).map(wordsIn).join(''))
  const kept = written
    .slice(0, MOST_COMMENTS)
    .map((comment) => ({ comment, text: childrenOf(comment).map(wordsIn).join('\n').trim() }))
    .filter(({ text }) => text)
  const numbers = new Map(kept.map(({ comment }, number) => [nameOf(comment), number]))
  /** Some programs write no threads: what is said about the same words belongs together. */
  const begun = new Map<string, number>()
  return kept.map(({ comment, text }, number): WordComment => {
    const passage = passages.get(comment.attribs['w:id'] ?? '')
    const { from, to } = passage ? withWords(words, passage) : { from: 0, to: 0 }
    const [before, after] = [words.slice(Math.max(0, from - WORDS_AROUND), from), words.slice(to, to + WORDS_AROUND)]
    const time = Date.parse(comment.attribs['w:date'] ?? '')
    const thread = threads.get(nameOf(comment))
    const place = passage && to > from && !threads.size ? `${passage.from} ${passage.to}` : undefined
    const parent = place ? begun.get(place) : numbers.get(thread?.attribs['w15:paraIdParent'] ?? '-')
    if (place && parent === undefined) begun.set(place, number)
    return {
      author: comment.attribs['w:author'] || 'Unknown',
      text,
      quote: words.slice(from, to),
      ...(collapseWhitespace(before) && { before }),
      ...(collapseWhitespace(after) && { after }),
      ...(time > 0 && { time }),
      ...(parent !== undefined && parent !== number && { parent }),
      ...(isOn(thread, 'w15:done') && { resolved: true as const }),
    }
  })
}
