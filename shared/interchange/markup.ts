// Rich text as markup for other programs, without an editor.
import { escapeMarkup } from './cells/look.ts'
import type { DocNode } from './forms.ts'

/**
 * A mark that is missing here loses its tag but not its words.
 */
const MARKS: Readonly<Record<string, string>> = { bold: 'strong', italic: 'em', underline: 'u', strike: 's', code: 'code' }
const BLOCKS: Readonly<Record<string, string>> = {
  paragraph: 'p',
  bulletList: 'ul',
  orderedList: 'ol',
  taskList: 'ul',
  listItem: 'li',
  taskItem: 'li',
  blockquote: 'blockquote',
  table: 'table',
  tableRow: 'tr',
  tableCell: 'td',
  tableHeader: 'th',
}

/**
 * Works from the inside out: the children are turned into markup first and then wrapped. A type
 * without a tag leaves only what its children gave.
 */
function nodeMarkup(node: DocNode): string {
  const { type, text = '', marks = [], attrs = {}, content = [] } = node
  if (type === 'text') {
    // The escaped words are the start value and each mark wraps what is there, so the first mark
    // ends up innermost: bold, then italic gives <em><strong>.
    return marks.reduce((inner, mark) => {
      if (mark.type === 'link') return `<a href="${escapeMarkup(String(mark.attrs?.href ?? ''))}">${inner}</a>`
      const tag = MARKS[mark.type]
      return tag ? `<${tag}>${inner}</${tag}>` : inner
    }, escapeMarkup(text))
  }
  if (type === 'hardBreak') return '<br>'
  if (type === 'horizontalRule') return '<hr>'
  // An address of this window leads nowhere elsewhere.
  if (type === 'image')
    return /^(?:data:image\/|https?:)/.test(String(attrs.src))
      ? `<img src="${escapeMarkup(String(attrs.src))}" alt="${escapeMarkup(String(attrs.alt ?? ''))}">`
      : ''
  const inner = content.map(nodeMarkup).join('')
  const tag = type === 'heading' ? `h${Math.max(1, Math.min(6, Number(attrs.level) || 1))}` : BLOCKS[type]
  // Only a single word gets into the attribute, so the value cannot end it or add another style.
  const style = typeof attrs.textAlign === 'string' && /^\w+$/.test(attrs.textAlign) ? ` style="text-align:${attrs.textAlign}"` : ''
  return tag ? `<${tag}${style}>${inner}</${tag}>` : inner
}

export const nodesMarkup = (nodes: readonly DocNode[]): string => nodes.map(nodeMarkup).join('')
