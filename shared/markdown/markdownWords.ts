// Markdown as plain lines, for places that show the beginning of a text.
import { type Block, parseMarkdown } from './blocks.ts'
import type { Inline } from './inline.ts'

function wordsOf(nodes: readonly Inline[]): string {
  const words = nodes.map((node) => {
    if (node.type === 'break') return '\n'
    if (node.type === 'image') return node.alt
    return 'text' in node ? node.text : wordsOf(node.children)
  })
  return words.join('')
}

function linesOf(block: Block): string[] {
  switch (block.type) {
    case 'heading':
    case 'paragraph':
      return [wordsOf(block.children)]
    case 'list':
      return block.items.map(
        ({ blocks }, at) => `${block.start === null ? '•' : `${block.start + at}.`} ${blocks.flatMap(linesOf).join('\n')}`,
      )
    case 'quote':
      return block.blocks.flatMap(linesOf)
    case 'code':
      return [block.text]
    case 'table':
      return [block.head, ...block.rows].map((cells) => cells.map(wordsOf).join(' · '))
    case 'rule':
      return []
  }
}

export const markdownWords = (text: string): string => parseMarkdown(text).flatMap(linesOf).join('\n')

const LIST_SIGNS = /^(?:(?:•|\d+\.) )?(?:\[[ xX]\] )?/gm
/** For a line or two, in which the signs of a list or of its boxes say nothing. */
export const markdownGist = (text: string): string => markdownWords(text).replace(LIST_SIGNS, '')
