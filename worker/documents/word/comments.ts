// What was said about passages of a Word file, with the words that each comment is about.
import { childrenOf, type OfficeParts, textOf, type Xml } from '../package.ts'

export interface WordComment {
  author: string
  text: string
  /** Empty for one that stands at a place without words. */
  quote: string
}

const MOST_COMMENTS = 1000

/** `root`: the main part as it stands in the file. */
export function commentsOf(parts: OfficeParts, root: Xml | undefined): WordComment[] {
  const open = new Map<string, string>()
  const quotes = new Map<string, string>()
  const add = (text: string) => {
    for (const [id, words] of open) open.set(id, words + text)
  }
  const visit = (node: Xml): void => {
    const id = node.attribs['w:id'] ?? ''
    if (node.name === 'w:commentRangeStart') open.set(id, '')
    else if (node.name === 'w:commentRangeEnd') {
      quotes.set(id, (open.get(id) ?? '').trim())
      open.delete(id)
    } else if (node.name === 'w:t') add(textOf(node))
    for (const child of childrenOf(node)) visit(child)
    if (node.name === 'w:p') add('\n')
  }
  if (root) visit(root)
  const wordsIn = (node: Xml): string => (node.name === 'w:t' ? textOf(node) : childrenOf(node).map(wordsIn).join(''))
  return childrenOf(parts.root('word/comments.xml'))
    .filter(({ name }) => name === 'w:comment')
    .slice(0, MOST_COMMENTS)
    .map((comment) => ({
      author: comment.attribs['w:author'] || 'Unknown',
      text: childrenOf(comment).map(wordsIn).join('\n').trim(),
      quote: quotes.get(comment.attribs['w:id'] ?? '') ?? '',
    }))
    .filter(({ text }) => text)
}
