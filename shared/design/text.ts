// The running text of a design: blocks in order, without looks.
import { isObject } from '../records/common.ts'

interface Styled {
  /** Stands in for the style of its kind. */
  styleId?: string
}
export type DesignTextBlock =
  | ({ kind: 'title' | 'subtitle' | 'paragraph'; text: string } & Styled)
  | ({ kind: 'heading'; level: 1 | 2 | 3; text: string } & Styled)
  | ({ kind: 'list'; ordered: boolean; items: string[] } & Styled)
  | ({ kind: 'quote'; text: string; attribution?: string } & Styled)
  | { kind: 'image'; src: string; alt?: string; caption?: string }
  | { kind: 'divider' | 'pagebreak' }
  /** Its sign in the text is "[^id]". */
  | { kind: 'footnote'; id: string; text: string }
export interface DesignText {
  blocks: DesignTextBlock[]
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

interface Reading {
  /** Somebody is writing in it: the item of a list that was just begun has no words yet. */
  isOpen?: boolean
}
export function normalizeBlock(raw: unknown, { isOpen = false }: Reading = {}): DesignTextBlock | null {
  if (!isObject(raw)) return null
  const { kind } = raw
  const text = textOf(raw.text)
  const style = textOf(raw.styleId) ? { styleId: textOf(raw.styleId) } : {}
  switch (kind) {
    case 'title':
    case 'subtitle':
    case 'paragraph':
      return { kind, text, ...style }
    case 'heading':
      return { kind, level: raw.level === 2 || raw.level === 3 ? raw.level : 1, text, ...style }
    case 'list': {
      const items = (Array.isArray(raw.items) ? raw.items : []).map(textOf).filter((item) => isOpen || item)
      return items.length ? { kind, ordered: raw.ordered === true, items, ...style } : null
    }
    case 'quote': {
      const attribution = textOf(raw.attribution)
      return { kind, text, ...(attribution && { attribution }), ...style }
    }
    case 'image': {
      const [src, alt, caption] = [textOf(raw.src), textOf(raw.alt), textOf(raw.caption)]
      return src ? { kind, src, ...(alt && { alt }), ...(caption && { caption }) } : null
    }
    case 'divider':
    case 'pagebreak':
      return { kind }
    case 'footnote': {
      const id = textOf(raw.id).trim()
      return id ? { kind, id, text } : null
    }
    default:
      return null
  }
}

export function normalizeContent(raw: unknown, reading?: Reading): DesignText {
  const blocks = isObject(raw) && Array.isArray(raw.blocks) ? raw.blocks : []
  return { blocks: blocks.flatMap((block) => normalizeBlock(block, reading) ?? []) }
}

const FOOTNOTE = /^\[\^([\w-]{1,32})\]:\s*(.*)$/
const HEADING = /^(#{1,6})\s+(.*)$/
const ITEM = /^(?:[-*•]|(\d+)[.)])\s+(.*)$/
const SIGNED = /^(.*)\s[\u2014\u2013-]{1,2}\s*([^\u2014\u2013-]{2,60})$/

const countWords = (text: string): number => text.split(/\s+/).filter(Boolean).length

/** Only for what was typed or pasted: "#", "-" and their like are taken as signs. */
export function parsePlainText(input: string, { firstLineIsTitle = true }: { firstLineIsTitle?: boolean } = {}): DesignText {
  const blocks: DesignTextBlock[] = []
  let lines: string[] = []
  let list: { ordered: boolean; items: string[] } | null = null
  const endParagraph = () => {
    const text = lines.join(' ').trim()
    lines = []
    if (text) blocks.push({ kind: 'paragraph', text })
  }
  const endList = () => {
    if (list?.items.length) blocks.push({ kind: 'list', ...list })
    list = null
  }
  const endAll = () => {
    endParagraph()
    endList()
  }
  const hasTitle = () => blocks.some(({ kind }) => kind === 'title')
  /** A list counts from 1: "12. February" would get another number there. Some write "1." before each item. */
  const isCounted = (number: string) => number === '1' || (list?.ordered && number === String(list.items.length + 1))

  for (const line of input.split(/\r\n?|\n/).map((one) => one.trim())) {
    const [, noteId, note = ''] = FOOTNOTE.exec(line) ?? []
    const [, signs, heading = ''] = HEADING.exec(line) ?? []
    const item = ITEM.exec(line)
    if (!line) endAll()
    else if (noteId) {
      endAll()
      blocks.push({ kind: 'footnote', id: noteId, text: note.trim() })
    } else if (signs) {
      endAll()
      if (signs.length === 1 && !hasTitle()) blocks.push({ kind: 'title', text: heading.trim() })
      else blocks.push({ kind: 'heading', level: signs.length < 3 ? 1 : signs.length === 3 ? 2 : 3, text: heading.trim() })
    } else if (line === '---' || line === '___' || line === '***') {
      endAll()
      blocks.push({ kind: 'divider' })
    } else if (line.startsWith('>')) {
      endAll()
      addQuote(blocks, line.slice(1).trim())
    } else if (item?.[1] && !isCounted(item[1])) {
      endAll()
      lines.push(line)
    } else if (item) {
      endParagraph()
      const ordered = !!item[1]
      if (list && (list as { ordered: boolean }).ordered !== ordered) endList()
      list ??= { ordered, items: [] }
      list.items.push((item[2] ?? '').trim())
    } else {
      endList()
      lines.push(line)
    }
  }
  endAll()
  if (firstLineIsTitle && !hasTitle()) findTitle(blocks)
  return { blocks }
}

function addQuote(blocks: DesignTextBlock[], text: string): void {
  const last = blocks.at(-1)
  const by = /^[\u2014\u2013-]{1,2}\s*(.+)$/.exec(text)?.[1]
  if (by && last?.kind === 'quote' && !last.attribution) last.attribution = by
  else {
    const [, words, name] = SIGNED.exec(text) ?? []
    blocks.push(words && name ? { kind: 'quote', text: words.trim(), attribution: name.trim() } : { kind: 'quote', text })
  }
}

/** A first line that is no sentence is meant as a title. */
function findTitle(blocks: DesignTextBlock[]): void {
  const [first, second] = blocks
  if (first?.kind !== 'paragraph' || /[.!?]$/.test(first.text) || ITEM.test(first.text)) return
  const words = countWords(first.text)
  if (words < 2 || words > 14) return
  blocks[0] = { kind: 'title', text: first.text }
  if (second?.kind === 'paragraph' && !ITEM.test(second.text) && blocks.length > 2 && countWords(second.text) <= 28)
    blocks[1] = { kind: 'subtitle', text: second.text }
}

export function blockPlainText(block: DesignTextBlock): string {
  switch (block.kind) {
    case 'quote':
      return block.attribution ? `${block.text} — ${block.attribution}` : block.text
    case 'list':
      return block.items.join(' ')
    case 'image':
      return block.caption ?? block.alt ?? ''
    case 'divider':
    case 'pagebreak':
      return ''
    default:
      return block.text
  }
}

export const storyPlainText = ({ blocks }: DesignText): string => blocks.map(blockPlainText).filter(Boolean).join('\n')

export const isStoryEmpty = ({ blocks }: DesignText): boolean =>
  blocks.every((block) => block.kind !== 'image' && !blockPlainText(block).trim())

export const storyNotes = ({ blocks }: DesignText): { id: string; text: string }[] =>
  blocks.flatMap((block) => (block.kind === 'footnote' ? { id: block.id, text: block.text } : []))

export function designTextStats({ blocks }: DesignText) {
  const count = (kind: DesignTextBlock['kind']) => blocks.filter((block) => block.kind === kind).length
  const words = blocks.map((block) => countWords(blockPlainText(block)))
  return {
    words: words.reduce((sum, own) => sum + own, 0),
    paragraphs: count('paragraph'),
    headings: count('heading'),
    images: count('image'),
    lists: count('list'),
    quotes: count('quote'),
    hasTitle: count('title') > 0,
    longestParagraph: Math.max(0, ...words.filter((_, at) => blocks[at]?.kind === 'paragraph')),
  }
}
