// Rich text as lines of Markdown and back: headings, lists, quotes, code and paragraphs with their marks. A line is a block.
import { isObject } from '../records/common.ts'

export interface PageNode {
  type: string
  text?: string
  attrs?: Record<string, unknown>
  marks?: { type: string; attrs?: Record<string, unknown> }[]
  content?: PageNode[]
}
export interface PageDocument {
  type: 'doc'
  content: PageNode[]
}

const MARKS: readonly (readonly [type: string, sign: string])[] = [
  ['code', '`'],
  ['bold', '**'],
  ['strike', '~~'],
  ['italic', '*'],
]
const INLINE =
  /`([^`\s](?:[^`]*[^`\s])?)`|\*\*([^*\s](?:[^*]*[^*\s])?)\*\*|~~([^~\s](?:[^~]*[^~\s])?)~~|\*([^*\s](?:[^*]*[^*\s])?)\*|\[([^\]]+)\]\((https?:\/\/[^\s)]+)\)/g

function readInline(line: string): PageNode[] {
  const nodes: PageNode[] = []
  let at = 0
  for (const found of line.matchAll(INLINE)) {
    if (found.index > at) nodes.push({ type: 'text', text: line.slice(at, found.index) })
    const [whole, code, bold, strike, italic, label, href] = found
    const type = [code, bold, strike, italic].findIndex((text) => text !== undefined)
    const mark = label === undefined ? { type: MARKS[type]?.[0] ?? 'bold' } : { type: 'link', attrs: { href } }
    nodes.push({ type: 'text', text: label ?? code ?? bold ?? strike ?? italic ?? '', marks: [mark] })
    at = found.index + whole.length
  }
  if (at < line.length) nodes.push({ type: 'text', text: line.slice(at) })
  return nodes
}

const block = (type: string, text: string, attrs?: Record<string, unknown>): PageNode => {
  const content = readInline(text)
  return { type, ...(attrs && { attrs }), ...(content.length && { content }) }
}

/** `gaps`: an empty line stays as an empty paragraph, as the user wrote it. */
export function textToPage(text: string, { gaps = true } = {}): PageDocument {
  const content: PageNode[] = []
  const addItem = (list: string, item: PageNode) => {
    const last = content.at(-1)
    if (last?.type === list) last.content?.push(item)
    else content.push({ type: list, content: [item] })
  }
  const lines = text.split('\n')
  for (let at = 0; at < lines.length; at++) {
    const line = (lines[at] ?? '').trimEnd()
    const [, tick, task] = /^\s*[-*]\s+\[([ xX])\]\s+(.*)$/.exec(line) ?? []
    const [, item] = /^\s*[-*]\s+(.*)$/.exec(line) ?? []
    const [, numbered] = /^\s*\d{1,3}[.)]\s+(.*)$/.exec(line) ?? []
    const [, signs, title] = /^(#{1,6})\s+(.*)$/.exec(line) ?? []
    const [, quote] = /^>\s?(.*)$/.exec(line) ?? []
    const [, language] = /^```\s*(\w*)\s*$/.exec(line) ?? []
    const end = language === undefined ? -1 : lines.findIndex((later, index) => index > at && /^```\s*$/.test(later))
    if (end > 0) {
      const code = lines.slice(at + 1, end).join('\n')
      content.push({ type: 'codeBlock', attrs: { language: language || null }, ...(code && { content: [{ type: 'text', text: code }] }) })
      at = end
    } else if (task !== undefined) {
      addItem('taskList', { type: 'taskItem', attrs: { checked: tick !== ' ' }, content: [block('paragraph', task)] })
    } else if (item !== undefined) addItem('bulletList', { type: 'listItem', content: [block('paragraph', item)] })
    else if (numbered !== undefined) addItem('orderedList', { type: 'listItem', content: [block('paragraph', numbered)] })
    else if (signs && title !== undefined) content.push(block('heading', title, { level: Math.min(3, signs.length) }))
    else if (quote !== undefined) addItem('blockquote', block('paragraph', quote))
    else if (/^(?:-{3,}|\*{3,})$/.test(line)) content.push({ type: 'horizontalRule' })
    else if (line || gaps) content.push(block('paragraph', line))
  }
  return { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }
}

const children = (node: unknown): Record<string, unknown>[] =>
  isObject(node) && Array.isArray(node.content) ? node.content.filter(isObject) : []

function inlineText(node: Record<string, unknown>): string {
  if (node.type === 'hardBreak') return ' '
  if (typeof node.text !== 'string') return children(node).map(inlineText).join('')
  const marks = Array.isArray(node.marks) ? node.marks.filter(isObject) : []
  const link = marks.find(({ type }) => type === 'link')?.attrs
  // A sign beside a blank would not be read again.
  const [, before = '', words = '', after = ''] = /^(\s*)([\s\S]*?)(\s*)$/.exec(node.text) ?? []
  const signed = MARKS.reduceRight((text, [type, sign]) => (marks.some((mark) => mark.type === type) ? sign + text + sign : text), words)
  const linked = isObject(link) && typeof link.href === 'string' && words ? `[${words}](${link.href})` : signed
  return words ? before + linked + after : node.text
}

const LISTS = new Set(['bulletList', 'orderedList', 'taskList'])

function blockLines(node: Record<string, unknown>, indent = ''): string[] {
  const { type } = node
  const attrs = isObject(node.attrs) ? node.attrs : {}
  const parts = children(node)
  if (type === 'heading') return [`${'#'.repeat(typeof attrs.level === 'number' ? Math.min(3, attrs.level) : 1)} ${inlineText(node)}`]
  if (type === 'horizontalRule') return ['---']
  if (type === 'codeBlock') return ['```', ...inlineText(node).split('\n'), '```']
  if (type === 'blockquote') return parts.flatMap((part) => blockLines(part)).map((line) => `> ${line}`)
  if (typeof type === 'string' && LISTS.has(type)) {
    return parts.flatMap((item, at) => {
      const [first = '', ...more] = children(item).flatMap((part) => blockLines(part, `${indent}  `))
      const isDone = isObject(item.attrs) && item.attrs.checked === true
      const sign = type === 'taskList' ? `- [${isDone ? 'x' : ' '}]` : type === 'orderedList' ? `${at + 1}.` : '-'
      return [`${indent}${sign} ${first.trimStart()}`, ...more]
    })
  }
  const isLine = !parts.length || parts.some((part) => typeof part.text === 'string' || part.type === 'hardBreak')
  return isLine ? [indent + inlineText(node)] : parts.flatMap((part) => blockLines(part, indent))
}

export const pageToText = (document: unknown): string =>
  children(document)
    .flatMap((node) => blockLines(node))
    .join('\n')
    .trim()
