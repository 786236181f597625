// Stories and elements of a design in the forms of other places: rich text, Markdown, slides.
import type { DocNode } from '../interchange/forms.ts'
import { cellsOfTable, isStruckOut } from '../interchange/nodes.ts'
import { isObject } from '../records/common.ts'
import type { Paragraph, SlideElement, TextRun } from '../slides/types.ts'
import { type DesignContent, fillOf } from './copies.ts'
import type { DesignText, DesignTextBlock } from './text.ts'
import { isTextFrame, storyIdOf } from './threads.ts'
import type { DesignElement, FlowLine } from './types.ts'

const LINE_END = '\u2028'
function nodeText(node: DocNode): string {
  const { text, content = [], type } = node
  if (isStruckOut(node)) return ''
  if (type === 'hardBreak') return LINE_END
  return text ?? content.map(nodeText).join(content.some((child) => child.content) ? ' ' : '')
}
const tidyText = (text: string) => text.replace(/\s+/g, ' ').trim()
const tidy = (node: DocNode) => tidyText(nodeText(node))
/** Those of an address, a poem or a letter stay apart. */
const linesOf = (node: DocNode) => nodeText(node).split(LINE_END).map(tidyText).filter(Boolean)

/** Footnotes as a story has them: a sign in the text, and the words in a block of their own. */
function withNotes(nodes: readonly DocNode[], notes: DesignTextBlock[]): DocNode[] {
  return nodes.map((node) => {
    if (node.type !== 'footnote' || isStruckOut(node)) return node.content ? { ...node, content: withNotes(node.content, notes) } : node
    const id = String(notes.length + 1)
    notes.push({ kind: 'footnote', id, text: tidyText(String(node.attrs?.text ?? '')) })
    return { type: 'text', text: `[^${id}]` }
  })
}

/** A dash stands for an empty cell: without it the next one would seem to belong to its column. */
function rowTexts(rows: readonly string[][]): string[] {
  const isUsed = (column: number) => rows.some((row) => row[column])
  return rows.flatMap((row) => {
    const cells = row.slice(0, row.findLastIndex(Boolean) + 1).flatMap((text, column) => (isUsed(column) ? [text || '–'] : []))
    return cells.length ? [cells.join(' · ')] : []
  })
}

const isList = ({ type }: DocNode) => /list$/i.test(type)

/** The first heading of the highest level is the title. */
function headingOf(level: number, text: string, hasTitle: boolean): DesignTextBlock {
  if (level === 1 && !hasTitle) return { kind: 'title', text }
  return { kind: 'heading', level: level < 3 ? 1 : level === 3 ? 2 : 3, text }
}

/** Of a document of the text editor, or of its nodes. */
export function designTextOfNodes(nodes: readonly DocNode[]): DesignText {
  const blocks: DesignTextBlock[] = []
  const addList = ({ content = [], attrs }: DocNode, ordered: boolean) => {
    let number = Number(attrs?.start ?? 1) || 1
    let items: string[] = []
    const end = () => {
      // A list counts from 1: numbers that go on behind an inner list are written out.
      if (ordered && number > 1)
        for (const [at, text] of items.entries()) blocks.push({ kind: 'paragraph', text: `${number + at}. ${text}` })
      else if (items.length) blocks.push({ kind: 'list', ordered, items })
      number += items.length
      items = []
    }
    for (const item of content) {
      const [inner, own] = [(item.content ?? []).filter(isList), (item.content ?? []).filter((child) => !isList(child))]
      const text = own.map(tidy).filter(Boolean).join(' ')
      if (text) items.push(text)
      if (inner.length) end()
      inner.forEach(add)
    }
    end()
  }
  const add = (node: DocNode): void => {
    const { type, attrs = {} } = node as DocNode & { attrs?: Record<string, unknown> }
    const text = tidy(node)
    if (type === 'bulletList' || type === 'orderedList' || type === 'taskList') addList(node, type === 'orderedList')
    else if (type === 'horizontalRule') blocks.push({ kind: 'divider' })
    else if (type === 'table') {
      for (const text of rowTexts(cellsOfTable(node.content ?? [], tidy))) blocks.push({ kind: 'paragraph', text })
    } else if (type === 'image') {
      const src = typeof attrs.src === 'string' ? attrs.src : ''
      if (/^(?:data:image\/|zv-file:)/.test(src))
        blocks.push({ kind: 'image', src, ...(typeof attrs.alt === 'string' && attrs.alt && { alt: attrs.alt }) })
    } else if (!text) return
    else if (type === 'heading')
      blocks.push(
        headingOf(
          Number(attrs.level) || 1,
          text,
          blocks.some(({ kind }) => kind === 'title'),
        ),
      )
    else if (type === 'blockquote') {
      for (const line of (node.content ?? []).flatMap(linesOf)) blocks.push({ kind: 'quote', text: line })
    } else for (const line of linesOf(node)) blocks.push({ kind: 'paragraph', text: line })
  }
  const notes: DesignTextBlock[] = []
  for (const node of withNotes(nodes, notes)) add(node)
  return { blocks: [...blocks, ...notes] }
}

/** A stored document, bare or with its settings around it. */
export function editorJsonToDesignText(body: unknown): DesignText {
  const doc = isObject(body) && isObject(body.doc) ? body.doc : body
  return designTextOfNodes(isObject(doc) && Array.isArray(doc.content) ? (doc.content as DocNode[]) : [])
}

const MARKDOWN_HEADS = { 1: '###', 2: '####', 3: '#####' } as const
export function blockMarkdown(block: DesignTextBlock): string {
  switch (block.kind) {
    case 'title':
      return `# ${block.text}`
    case 'subtitle':
      return `## ${block.text}`
    case 'heading':
      return `${MARKDOWN_HEADS[block.level]} ${block.text}`
    case 'list':
      return block.items.map((item, at) => `${block.ordered ? `${at + 1}.` : '-'} ${item}`).join('\n')
    case 'quote':
      return `> ${block.text}${block.attribution ? `\n> — ${block.attribution}` : ''}`
    case 'image':
      return `[image${block.caption ? `: ${block.caption}` : ''}]`
    case 'divider':
      return '---'
    case 'pagebreak':
      return '==='
    case 'footnote':
      return `[^${block.id}]: ${block.text}`
    default:
      return block.text
  }
}

const USUAL_SIZE = 16
type Look = Omit<TextRun, 'text'>

/** For places without stories: all of it in one frame. */
function slideParagraphs(
  { blocks }: DesignText,
  { color, fontSize = USUAL_SIZE }: { color?: string | undefined; fontSize?: number | undefined },
): Paragraph[] {
  const line = (text: string, share: number, look: Look = {}): Paragraph => ({
    runs: [{ text, fontSize: Math.round(fontSize * share), ...(color && { color }), ...look }],
  })
  const heads = { 1: 1.6, 2: 1.35, 3: 1.15 }
  return blocks.flatMap((block): Paragraph[] => {
    switch (block.kind) {
      case 'title':
        return [line(block.text, 2, { bold: true })]
      case 'subtitle':
        return [line(block.text, 1.4)]
      case 'heading':
        return [line(block.text, heads[block.level], { bold: true })]
      case 'paragraph':
        return [line(block.text, 1)]
      case 'list':
        return block.items.map((text) => ({ ...line(text, 1), listStyle: block.ordered ? 'number' : 'bullet', bulletLevel: 0 }))
      case 'quote':
        return [line(block.attribution ? `${block.text} (${block.attribution})` : block.text, 1, { italic: true })]
      default:
        return []
    }
  })
}

/** In the size that most of the text has. */
function usualLine(lines: readonly FlowLine[]): FlowLine | undefined {
  const own = lines.filter(({ footnote }) => !footnote).sort((a, b) => a.size - b.size)
  return own[Math.floor(own.length / 2)]
}

/** As slides take them: a story stands whole in its first frame, and the others stay behind. */
export function toSlideElements({ elements, stories = {} }: DesignContent, usualSize?: number): SlideElement[] {
  const firsts = new Map<string, DesignElement>()
  const orderOf = (element: DesignElement) => (isTextFrame(element) ? (element.storyOrder ?? 0) : 0)
  for (const element of elements) {
    const storyId = storyIdOf(element)
    const first = storyId && firsts.get(storyId)
    if (storyId && (!first || orderOf(element) < orderOf(first))) firsts.set(storyId, element)
  }
  return elements.flatMap((element): SlideElement[] => {
    const { layerId: _, wrap: __, locked: ___, ...own } = element as DesignElement & Record<string, unknown>
    const fill = fillOf(element)
    const { swatchId: ____, tint: _____, ...loose } = fill ?? {}
    const bare = { ...own, ...(fill && { fill: loose }) } as SlideElement
    if (!isTextFrame(element)) return [bare]
    const story = stories[element.storyId ?? '']
    if (story && firsts.get(element.storyId ?? '') !== element) return []
    const line = usualLine(element.flowLines ?? [])
    const { storyId, storyOrder, flowLines, overset, ...text } = bare as typeof element
    return [
      {
        ...text,
        paragraphs: story ? slideParagraphs(story, { color: line?.color, fontSize: line?.size ?? usualSize }) : element.paragraphs,
      },
    ]
  })
}
