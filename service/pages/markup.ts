// Words as markup. Whatever a desk brought along, nothing of it can run, load or leave its place in the page.
import { parseDocument } from 'htmlparser2'
import { type Block, parseMarkdown } from '../../shared/markdown/blocks.ts'
import { type Inline, TAGS } from '../../shared/markdown/inline.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { isObject } from '../../shared/records/common.ts'

type Node = ReturnType<typeof parseDocument>['children'][number]

/** Everything else loses its tag and keeps its words; what is in DROPPED loses both. */
const KEPT = new Set(
  'a b blockquote br caption code col colgroup del div em figcaption figure h1 h2 h3 h4 h5 h6 hr i img li mark ol p pre s small span strong sub sup table tbody td tfoot th thead tr u ul'.split(
    ' ',
  ),
)
const DROPPED = new Set(
  'script style iframe frame object embed applet template noscript link meta base title svg math form input button select textarea'.split(
    ' ',
  ),
)
const EMPTY = new Set(['br', 'hr', 'img', 'col'])
const ATTRIBUTES = new Set(['colspan', 'rowspan', 'start'])
const DEEPEST = 200

export const safeLink = (address: unknown): string | null =>
  typeof address === 'string' && /^(?:https?:\/\/|mailto:)/i.test(address.trim()) ? address.trim() : null
const anchor = (address: unknown, inside: string) => {
  const href = safeLink(address)
  return href ? `<a href="${escapeHtml(href)}" rel="noopener nofollow" target="_blank">${inside}</a>` : inside
}

function write(node: Node, depth: number): string {
  if (node.type === 'text') return escapeHtml((node as { data: string }).data)
  if (!('attribs' in node) || DROPPED.has(node.name) || depth > DEEPEST) return ''
  const { name, attribs } = node
  const inside = (node.children as Node[]).map((child) => write(child, depth + 1)).join('')
  if (name === 'a') return anchor(attribs.href, inside)
  if (name === 'img') {
    const isOwn = /^data:image\/(?:png|jpeg|gif|webp);base64,[\w+/=]+$/i.test(attribs.src ?? '')
    return isOwn ? `<img src="${attribs.src}" alt="${escapeHtml(attribs.alt ?? '')}">` : escapeHtml(attribs.alt ?? '')
  }
  if (!KEPT.has(name)) return inside
  const kept = Object.entries(attribs).filter(([key, value]) => ATTRIBUTES.has(key) && /^\d{1,4}$/.test(value))
  const opening = `<${name}${kept.map(([key, value]) => ` ${key}="${value}"`).join('')}>`
  return EMPTY.has(name) ? opening : `${opening}${inside}</${name}>`
}
export const cleanMarkup = (html: string): string =>
  parseDocument(html)
    .children.map((node) => write(node, 0))
    .join('')

const INLINE = { strong: 'strong', emphasis: 'em', strike: 's', ...TAGS } as const
function inlineHtml(nodes: readonly Inline[]): string {
  return nodes
    .map((node) => {
      if (node.type === 'text') return escapeHtml(node.text)
      if (node.type === 'code') return `<code>${escapeHtml(node.text)}</code>`
      if (node.type === 'break') return '<br>'
      if (node.type === 'link') return anchor(node.href, inlineHtml(node.children))
      if (node.type === 'image') return anchor(node.src, escapeHtml(node.alt || node.src))
      return `<${INLINE[node.type]}>${inlineHtml(node.children)}</${INLINE[node.type]}>`
    })
    .join('')
}
const tick = (isDone: boolean) => `<i class="tick${isDone ? ' on' : ''}"></i>`
export const taskHtml = (title: string, isDone: boolean, note = '') =>
  `<li class="task${isDone ? ' done' : ''}">${tick(isDone)}<span class="cut">${escapeHtml(title)}</span>${note && `<small>${escapeHtml(note)}</small>`}</li>`

function blockHtml(block: Block): string {
  switch (block.type) {
    case 'heading':
      return `<h${Math.min(6, block.level + 2)}>${inlineHtml(block.children)}</h${Math.min(6, block.level + 2)}>`
    case 'paragraph':
      return `<p>${inlineHtml(block.children)}</p>`
    case 'quote':
      return `<blockquote>${block.blocks.map(blockHtml).join('')}</blockquote>`
    case 'code':
      return `<pre>${escapeHtml(block.text)}</pre>`
    case 'rule':
      return '<hr>'
    case 'table':
      return gridHtml(
        block.head.map((cell) => ({ html: inlineHtml(cell) })),
        block.rows.map((row) => row.map((cell) => ({ html: inlineHtml(cell) }))),
      )
    case 'list': {
      const items = block.items.map(({ checked, blocks }) => {
        const inside = blocks.map(blockHtml).join('')
        return checked === null
          ? `<li>${inside}</li>`
          : `<li class="task${checked ? ' done' : ''}">${tick(checked)}<div>${inside}</div></li>`
      })
      return block.start === null ? `<ul>${items.join('')}</ul>` : `<ol start="${block.start}">${items.join('')}</ol>`
    }
  }
}
export const markdownHtml = (text: string): string => parseMarkdown(text).map(blockHtml).join('')
export const plainHtml = (text: string): string =>
  text
    .split(/\n{2,}/)
    .filter((part) => part.trim())
    .map((part) => `<p>${escapeHtml(part).replaceAll('\n', '<br>')}</p>`)
    .join('')

export type Cell = string | { html: string }
const cellHtml = (cell: Cell) => (typeof cell === 'string' ? escapeHtml(cell) : cell.html)
const isAmount = (cell: Cell | undefined) =>
  typeof cell === 'string' && /^[^\w]{0,3}\s?-?[\d.,\s]+\s?[%€£$]?$/.test(cell) && /\d/.test(cell)
export function gridHtml(head: Cell[], rows: Cell[][]): string {
  const numeric = head.map(
    (_, at) => rows.length > 0 && rows.every((row) => row[at] === '' || isAmount(row[at])) && rows.some((row) => isAmount(row[at])),
  )
  const line = (cells: Cell[], tag: string) =>
    `<tr>${cells.map((cell, at) => `<${tag}${numeric[at] ? ' class="num"' : ''}>${cellHtml(cell)}</${tag}>`).join('')}</tr>`
  return `<table class="grid"><thead>${line(head, 'th')}</thead><tbody>${rows.map((row) => line(row, 'td')).join('')}</tbody></table>`
}

const MARKS = new Map(
  Object.entries({
    bold: 'strong',
    italic: 'em',
    strike: 's',
    underline: 'u',
    code: 'code',
    highlight: 'mark',
    subscript: 'sub',
    superscript: 'sup',
  }),
)
const NODES = new Map(
  Object.entries({
    paragraph: 'p',
    blockquote: 'blockquote',
    bulletList: 'ul',
    orderedList: 'ol',
    listItem: 'li',
    taskList: 'ul',
    codeBlock: 'pre',
    table: 'table',
    tableRow: 'tr',
    tableCell: 'td',
    tableHeader: 'th',
  }),
)
/** A written document, as its editor keeps it. */
export function richTextHtml(node: unknown, depth = 0): string {
  if (!isObject(node) || depth > DEEPEST) return ''
  if (typeof node.text === 'string') {
    const marks = Array.isArray(node.marks) ? node.marks.filter(isObject) : []
    return marks.reduce((inside, { type, attrs }) => {
      if (type === 'link') return anchor(isObject(attrs) && attrs.href, inside)
      const tag = MARKS.get(String(type))
      return tag ? `<${tag}>${inside}</${tag}>` : inside
    }, escapeHtml(node.text))
  }
  const inside = (Array.isArray(node.content) ? node.content : []).map((child) => richTextHtml(child, depth + 1)).join('')
  const attrs = isObject(node.attrs) ? node.attrs : {}
  if (node.type === 'hardBreak') return '<br>'
  if (node.type === 'horizontalRule') return '<hr>'
  if (node.type === 'heading')
    return `<h${Math.min(6, (Number(attrs.level) || 1) + 2)}>${inside}</h${Math.min(6, (Number(attrs.level) || 1) + 2)}>`
  if (node.type === 'taskItem')
    return `<li class="task${attrs.checked === true ? ' done' : ''}">${tick(attrs.checked === true)}<div>${inside}</div></li>`
  const tag = NODES.get(String(node.type))
  return tag ? `<${tag}>${inside}</${tag}>` : inside
}
