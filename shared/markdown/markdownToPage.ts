// Markdown as the nodes of a page. The editor's own reader needs an editor; this one runs in the core.
import { type Block, eachMarkdownBlock, type ListItem } from './blocks.ts'
import type { Inline } from './inline.ts'
import type { PageDocument, PageNode } from './pageText.ts'

type Marks = NonNullable<PageNode['marks']>
const MARKS = {
  strong: 'bold',
  emphasis: 'italic',
  strike: 'strike',
  underline: 'underline',
  subscript: 'subscript',
  superscript: 'superscript',
  highlight: 'highlight',
} as const

const NO_MARKS: Marks = []

function addWords(text: string, marks: Marks, into: PageNode[]): void {
  if (text) into.push(marks.length ? { type: 'text', text, marks } : { type: 'text', text })
}

const linked = (marks: Marks, href: string): Marks =>
  /^(?:https?|mailto|ombrix):/i.test(href) ? [...marks, { type: 'link', attrs: { href } }] : marks

function addInline(nodes: readonly Inline[], marks: Marks, into: PageNode[]): void {
  for (const node of nodes) {
    switch (node.type) {
      case 'text':
        addWords(node.text.replaceAll('\n', ' '), marks, into)
        break
      case 'code':
        addWords(node.text, [...marks, { type: 'code' }], into)
        break
      case 'break':
        into.push({ type: 'hardBreak' })
        break
      // A picture from outside stays a link until somebody asks for it.
      case 'image':
        addWords(node.alt || node.src, linked(marks, node.src), into)
        break
      case 'link':
        addInline(node.children, linked(marks, node.href), into)
        break
      default:
        addInline(node.children, [...marks, { type: MARKS[node.type] }], into)
    }
  }
}

function wordsOf(nodes: readonly Inline[]): PageNode[] {
  const only = nodes.length === 1 ? nodes[0] : undefined
  if (only?.type === 'text' && only.text) return [{ type: 'text', text: only.text.replaceAll('\n', ' ') }]
  const content: PageNode[] = []
  addInline(nodes, NO_MARKS, content)
  // The copy takes no more room than it needs: a list that grew keeps some for many more.
  return content.slice()
}

function line(type: string, nodes: readonly Inline[], attrs?: Record<string, unknown>): PageNode {
  const content = wordsOf(nodes)
  if (!content.length) return attrs ? { type, attrs } : { type }
  return attrs ? { type, attrs, content } : { type, content }
}

function itemNode({ checked, blocks }: ListItem): PageNode {
  const parts = nodesOf(blocks)
  const content = parts[0]?.type === 'paragraph' ? parts : [{ type: 'paragraph' }, ...parts]
  return checked === null ? { type: 'listItem', content } : { type: 'taskItem', attrs: { checked }, content }
}

/** Tasks and other items that follow each other are lists of their own in a page. */
function addLists(items: readonly ListItem[], start: number | null, into: PageNode[]): void {
  for (let from = 0, to = 0; from < items.length; from = to) {
    const isTask = items[from]?.checked !== null
    while (to < items.length && (items[to]?.checked !== null) === isTask) to++
    const content = items.slice(from, to).map(itemNode)
    if (isTask) into.push({ type: 'taskList', content })
    else into.push(start === null ? { type: 'bulletList', content } : { type: 'orderedList', attrs: { start }, content })
  }
}

const row = (type: string, cells: readonly Inline[][]): PageNode => ({
  type: 'tableRow',
  content: cells.map((cell) => ({ type, content: [line('paragraph', cell)] })),
})

function nodeOf(block: Exclude<Block, { type: 'list' }>): PageNode {
  switch (block.type) {
    case 'heading':
      return line('heading', block.children, { level: block.level })
    case 'paragraph':
      return line('paragraph', block.children)
    case 'quote':
      return { type: 'blockquote', content: block.blocks.length ? nodesOf(block.blocks) : [{ type: 'paragraph' }] }
    case 'code': {
      const attrs = { language: block.language || null }
      return block.text ? { type: 'codeBlock', attrs, content: [{ type: 'text', text: block.text }] } : { type: 'codeBlock', attrs }
    }
    case 'table':
      return { type: 'table', content: [row('tableHeader', block.head), ...block.rows.map((cells) => row('tableCell', cells))] }
    case 'rule':
      return { type: 'horizontalRule' }
  }
}

function addNodes(block: Block, into: PageNode[]): void {
  if (block.type === 'list') addLists(block.items, block.start, into)
  else into.push(nodeOf(block))
}

function nodesOf(blocks: readonly Block[]): PageNode[] {
  const only = blocks.length === 1 ? blocks[0] : undefined
  if (only && only.type !== 'list') return [nodeOf(only)]
  const nodes: PageNode[] = []
  for (const block of blocks) addNodes(block, nodes)
  return nodes.slice()
}

export function markdownToNodes(text: string): PageNode[] {
  const nodes: PageNode[] = []
  eachMarkdownBlock(text, (block) => addNodes(block, nodes))
  return nodes
}

export function markdownToPage(text: string): PageDocument {
  const content = markdownToNodes(text)
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
}
