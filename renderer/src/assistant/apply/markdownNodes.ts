// Markdown as the blocks of a rich-text document.
import type { RichTextNode } from '../../../../shared/assistant/richText.ts'
import { type Block, parseMarkdown } from '../answer/markdown/blocks.ts'
import type { Inline } from '../answer/markdown/inline.ts'

interface Mark {
  type: string
  attrs?: Record<string, unknown>
}
type MarkedNode = RichTextNode & { marks?: Mark[] }
const MARKS = { strong: 'bold', emphasis: 'italic', strike: 'strike' } as const

function inlineNodes(nodes: readonly Inline[], marks: readonly Mark[] = []): MarkedNode[] {
  const text = (words: string, own = marks): MarkedNode[] =>
    words ? [{ type: 'text', text: words, ...(own.length && { marks: [...own] }) }] : []
  return nodes.flatMap((node): MarkedNode[] => {
    switch (node.type) {
      case 'text':
        return text(node.text.replaceAll('\n', ' '))
      case 'code':
        return text(node.text, [{ type: 'code' }])
      case 'break':
        return [{ type: 'hardBreak' }]
      case 'image':
        return text(node.alt || node.src)
      case 'link': {
        const isSafe = /^(?:https?|mailto|ombrix):/i.test(node.href)
        return inlineNodes(node.children, isSafe ? [...marks, { type: 'link', attrs: { href: node.href } }] : marks)
      }
      default:
        return inlineNodes(node.children, [...marks, { type: MARKS[node.type] }])
    }
  })
}
const paragraph = (nodes: readonly Inline[]): RichTextNode => {
  const content = inlineNodes(nodes)
  return { type: 'paragraph', ...(content.length && { content }) }
}
/** An item and a cell begin with a paragraph, also when they are empty. */
const itemContent = (blocks: readonly Block[]): RichTextNode[] => {
  const content = blocks.map(blockNode)
  return content[0]?.type === 'paragraph' ? content : [{ type: 'paragraph' }, ...content]
}

function blockNode(block: Block): RichTextNode {
  switch (block.type) {
    case 'heading':
      return { type: 'heading', attrs: { level: block.level }, content: inlineNodes(block.children) }
    case 'paragraph':
      return paragraph(block.children)
    case 'code':
      return {
        type: 'codeBlock',
        attrs: { language: block.language || null },
        content: block.text ? [{ type: 'text', text: block.text }] : [],
      }
    case 'quote':
      return { type: 'blockquote', content: itemContent(block.blocks) }
    case 'rule':
      return { type: 'horizontalRule' }
    case 'table': {
      const row = (cells: readonly Inline[][], type: string) => ({
        type: 'tableRow',
        content: cells.map((cell) => ({ type, content: [paragraph(cell)] })),
      })
      return { type: 'table', content: [row(block.head, 'tableHeader'), ...block.rows.map((cells) => row(cells, 'tableCell'))] }
    }
    case 'list': {
      const areTasks = block.items.some(({ checked }) => checked !== null)
      if (areTasks) {
        const content = block.items.map(({ checked, blocks }) => ({
          type: 'taskItem',
          attrs: { checked: checked === true },
          content: itemContent(blocks),
        }))
        return { type: 'taskList', content }
      }
      const content = block.items.map(({ blocks }) => ({ type: 'listItem', content: itemContent(blocks) }))
      return block.start === null ? { type: 'bulletList', content } : { type: 'orderedList', attrs: { start: block.start }, content }
    }
  }
}

export const markdownToNodes = (text: string): RichTextNode[] => parseMarkdown(text).map(blockNode)
