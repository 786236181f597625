// The markup of a written document, ready to leave the editor: what lived there is a name or a plain text, pictures have their stored
// address, and nothing is left that could run or load.

import { parseDocument } from 'htmlparser2'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { isObject } from '../../../shared/records/common.ts'
import { type ContentsEntry, headingsOfContents } from '../../../shared/writing/contents.ts'
import { EMBEDS, type EmbedMark, embedName } from './embedName.ts'

type Node = ReturnType<typeof parseDocument>['children'][number]
type Element = Extract<Node, { attribs: Record<string, string> }>

const DROPPED: ReadonlySet<string> = new Set(
  'script style iframe frame object embed applet template noscript link meta base title'.split(' '),
)
const EMPTY: ReadonlySet<string> = new Set(['br', 'hr', 'col', 'img', 'input', 'wbr'])
const KEPT: ReadonlySet<string> = new Set(
  'style class lang dir colspan rowspan width height start type checked disabled alt title href src data-type data-checked data-header-repeat data-author data-color data-ts data-added data-footnote'.split(
    ' ',
  ),
)

export interface MarkupOptions {
  /** Footnotes as a list at the end, with their numbers in the text. Otherwise each stays where it is, with its text. */
  listNotes?: boolean
  /** Pictures of the web stay links to them, for a page that is itself read in a browser. */
  keepsWebPictures?: boolean
  /** Links that name a file beside this one stay, for a file that goes along with it. */
  keepsFileLinks?: boolean
  /** On which page each heading stands, by its name here, for contents on paper. Of those still missing the room is kept. */
  pages?: ReadonlyMap<string, number>
}

const isElement = (node: Node | undefined): node is Element => !!node && 'attribs' in node

/** Stored here or held by the text itself; everything else would have to be fetched. */
const isOwnPicture = (address: string) => /^(?:zv-file:\/\/[\w-]+|data:image\/)/i.test(address)

const attributes = (given: Readonly<Record<string, string>>) =>
  Object.entries(given)
    .filter(([name]) => KEPT.has(name))
    .map(([name, value]) => ` ${name}="${escapeHtml(value)}"`)
    .join('')

export function cleanMarkup(
  html: string,
  { listNotes = false, keepsWebPictures = false, keepsFileLinks = false, pages }: MarkupOptions = {},
): string {
  const notes: string[] = []

  const root = parseDocument(html).children as Node[]
  /** Each heading has a name that links and the contents lead to. Several may say the same. */
  const names = new Map<Node, string>()
  const headings: (ContentsEntry & { name: string })[] = []
  const nameHeadings = (nodes: readonly Node[]): void => {
    for (const node of nodes) {
      if (!isElement(node)) continue
      const text = /^h[1-6]$/.test(node.name) ? wordsOf(node) : ''
      if (text) {
        const name = `heading-${names.size + 1}`
        names.set(node, name)
        headings.push({ name, text, level: Number(node.name.slice(1)) })
      }
      nameHeadings(node.children as Node[])
    }
  }
  nameHeadings(root)
  const linked = new Set<string>()
  const linkTo = (name: string | undefined, inside: string) => {
    if (!name) return inside
    linked.add(name)
    return `<a href="#${name}">${inside}</a>`
  }
  const contents = (stored: string | undefined): string => {
    const entries = readItems(stored)
    const found = headingsOfContents(entries, headings)
    const lines = entries.map(({ level, text }, index) => {
      const name = found[index]?.name
      const inset = `style="margin-left:${(level - 1) * 16}px"`
      const link = linkTo(name, escapeHtml(text || 'Untitled'))
      if (!pages) return `<p ${inset}>${link}</p>`
      const page = name ? `<span class="page" data-page="${name}">${pages.get(name) ?? ''}</span>` : '<span class="page"></span>'
      return `<p class="entry" ${inset}><span>${link}</span><span class="dots"></span>${page}</p>`
    })
    return lines.length ? `<div class="contents"><p><strong>Contents</strong></p>${lines.join('')}</div>` : ''
  }

  const writeAll = (nodes: readonly Node[]): string => nodes.map(write).join('')

  function write(node: Node): string {
    if ('data' in node && node.type === 'text') return escapeHtml(node.data)
    if (!isElement(node) || DROPPED.has(node.name)) return ''
    const { name, attribs } = node
    const mark = (Object.keys(EMBEDS) as EmbedMark[]).find((one) => one in attribs)
    if (mark) return `<div class="embed">${escapeHtml(embedName(mark, attribs[mark] ?? ''))}</div>`
    if ('data-table-of-contents' in attribs) return contents(attribs['data-items'])
    if (listNotes && 'data-footnote' in attribs) {
      notes.push(attribs['data-footnote'] ?? '')
      // A number alone at the start of the next line would belong to nothing.
      return `\u2060<sup data-note="${notes.length}">[${notes.length}]</sup>`
    }
    if (name === 'img') return picture(attribs)
    if (name === 'a' && attribs.href?.startsWith('#')) {
      const wanted = nameIn(attribs.href).trim()
      return linkTo(headings.find(({ text }) => text === wanted)?.name, writeAll(node.children as Node[]))
    }
    if (name === 'a' && !/^(?:https?|mailto):/i.test(attribs.href ?? '') && !(keepsFileLinks && isFileLink(attribs.href)))
      return writeAll(node.children as Node[])
    if (EMPTY.has(name)) return `<${name}${attributes(attribs)}>`
    const heading = names.get(node)
    if (heading) return `<${name} id="${heading}"${attributes(attribs)}>${writeAll(node.children as Node[])}</${name}>`
    const inside = name === 'table' && attribs['data-header-repeat'] === 'true' ? withHead(node) : writeAll(node.children as Node[])
    return `<${name}${attributes(attribs)}>${inside}</${name}>`
  }

  const picture = ({ 'data-src': stored, ...attribs }: Record<string, string>) => {
    const src = stored || attribs.src || ''
    if (isOwnPicture(src) || (keepsWebPictures && /^https?:/i.test(src))) return `<img${attributes({ ...attribs, src })}>`
    return attribs.alt ? `<em>[${escapeHtml(attribs.alt)}]</em>` : ''
  }

  /** Only a head is repeated on every page. */
  const withHead = (table: Element) => {
    const body = (table.children as Node[]).find((child) => isElement(child) && child.name === 'tbody') as Element | undefined
    const [first, ...rest] = ((body?.children ?? []) as Node[]).filter(isElement)
    if (!body || !first || !rest.length) return writeAll(table.children as Node[])
    const before = (table.children as Node[]).filter((child) => child !== (body as Node))
    return `${writeAll(before)}<thead>${write(first)}</thead><tbody>${writeAll(rest)}</tbody>`
  }

  // Only those that something leads to keep their name.
  const text = writeAll(root).replace(/ id="(heading-\d+)"/g, (whole, name: string) => (linked.has(name) ? whole : ''))
  const list = notes.map((note, at) => `<p>[${at + 1}] ${escapeHtml(note)}</p>`).join('')
  return list ? `${text}<section class="notes">${list}</section>` : text
}

/** By its place beside or below this one; no address of this computer leaves it. */
const isFileLink = (address = '') => /^(?![a-z][a-z\d+.-]*:)[^\\/?#][^\\?#]*\.[a-z\d]{1,5}(?:#.*)?$/i.test(address)

const wordsOf = (node: Node): string =>
  'data' in node && node.type === 'text' ? node.data : isElement(node) ? (node.children as Node[]).map(wordsOf).join('').trim() : ''

function nameIn(address: string): string {
  try {
    return decodeURIComponent(address.slice(1))
  } catch {
    return address.slice(1)
  }
}

function readItems(stored: string | undefined): ContentsEntry[] {
  let items: unknown
  try {
    items = JSON.parse(stored ?? '')
  } catch {
    return []
  }
  return (Array.isArray(items) ? items : []).filter(isObject).map(({ level, text }) => ({
    level: typeof level === 'number' ? Math.min(6, Math.max(1, level)) : 1,
    text: typeof text === 'string' ? text : '',
  }))
}
