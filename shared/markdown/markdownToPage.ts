// Markdown as the nodes of a page. The editor's own reader needs an editor; this one runs in the core.
import { type Block, eachMarkdownBlock, type ListItem } from './blocks.ts'
import type { Inline } from './inline.ts'
import type { PageDocument, PageNode } from './pageText.ts'

type Marks = NonNullable<PageNode['marks']>
const MARKS = { strong: 'bold', emphasis: 'italic', strike: 'strike' } as const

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

function line(type: string, nodes: readonly Inline[], attrs?: Record<string, unknown>): PageNode {
  const content: PageNode[] = []
  addInline(nodes, NO_MARKS, content)
  const node: PageNode = attrs ? { type, attrs } : { type }
  if (content.length) node.content = content
  return node
}

/** Tasks and other items that follow each other are lists of their own in a page. */
function listsOf(items: readonly ListItem[]): ListItem[][] {
  const lists: ListItem[][] = []
  for (const item of items) {
    const last = lists.at(-1)
    if (last && (last[0]?.checked === null) === (item.checked === null)) last.push(item)
    else lists.push([item])
  }
  return lists
}

function list(items: readonly ListItem[], start: number | null): PageNode {
  const content = items.map(({ checked, blocks }): PageNode => {
    const parts = blocks.flatMap(nodesOf)
    const own = parts[0]?.type === 'paragraph' ? parts : [{ type: 'paragraph' }, ...parts]
    return checked === null ? { type: 'listItem', content: own } : { type: 'taskItem', attrs: { checked }, content: own }
  })
  if (items[0]?.checked !== null) return { type: 'taskList', content }
  return start === null ? { type: 'bulletList', content } : { type: 'orderedList', attrs: { start }, content }
}

const row = (type: string, cells: readonly Inline[][]): PageNode => ({
  type: 'tableRow',
  content: cells.map((cell) => ({ type, content: [line('paragraph', cell)] })),
})

function nodesOf(block: Block): PageNode[] {
  switch (block.type) {
    case 'heading':
      return [line('heading', block.children, { level: Math.min(3, block.level) })]
    case 'paragraph':
      return [line('paragraph', block.children)]
    case 'list':
      return listsOf(block.items).map((items) => list(items, block.start))
    case 'quote':
      return [{ type: 'blockquote', content: block.blocks.length ? block.blocks.flatMap(nodesOf) : [{ type: 'paragraph' }] }]
    case 'code':
      return [
        {
          type: 'codeBlock',
          attrs: { language: block.language || null },
          ...(block.text && { content: [{ type: 'text', text: block.text }] }),
        },
      ]
    case 'table':
      return [{ type: 'table', content: [row('tableHeader', block.head), ...block.rows.map((cells) => row('tableCell', cells))] }]
    case 'rule':
      return [{ type: 'horizontalRule' }]
  }
}

export function markdownToNodes(text: string): PageNode[] {
  const nodes: PageNode[] = []
  eachMarkdownBlock(text, (block) => nodes.push(...nodesOf(block)))
  return nodes
}

export function markdownToPage(text: string): PageDocument {
  const content = markdownToNodes(text)
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
}
