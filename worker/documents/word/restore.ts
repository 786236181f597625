// What the converter of Word files gives, in the form that the editor reads: check boxes, footnotes, head cells, alignment.
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { PlacedPicture } from './changedPictures.ts'
import { type DiagramEntry, type Drawn, type ParagraphLook, replaceMarks } from './drawings.ts'
import { type Look, lookName } from './prepare.ts'
import { childrenOf, type Element, elementsOf, HIGHLIGHT_NAMES, highlightColor, isElement, type Node, parseMarkup, textOf } from './tree.ts'

const EMPTY: ReadonlySet<string> = new Set(['br', 'hr', 'img', 'input'])
const BLOCKS: ReadonlySet<string> = new Set(['p', 'ul', 'ol', 'table', 'blockquote', 'pre'])
export const ALIGNED = ['center', 'right', 'justify'] as const

/** A note here is plain text: where a link leads to stands behind its words. */
function noteWords(node: Node): string {
  if (!isElement(node)) return textOf(node)
  if (node.name === 'br') return ' '
  const words = childrenOf(node).map(noteWords).join('')
  const { href = '' } = node.attribs
  return /^https?:/i.test(href) && !href.includes(words.trim()) ? `${words} (${href})` : words
}

/** The notes at the end, by the id that the text refers to. */
function notesIn(nodes: readonly Node[]): ReadonlyMap<string, string> {
  const notes = new Map<string, string>()
  for (const list of nodes.filter(isElement)) {
    for (const item of list.name === 'ol' ? elementsOf(list) : []) {
      if (/^(?:foot|end)note-/.test(item.attribs.id ?? ''))
        notes.set(
          `#${item.attribs.id}`,
          childrenOf(item)
            .map((part) => noteWords(part).trim())
            .join(' ')
            .replace(/\s*↑\s*$/, '')
            .trim(),
        )
    }
  }
  return notes
}

const lookOfSpan = (node: Element, looks: readonly Look[]): Look | undefined =>
  node.name === 'span' ? looks.find((_, index) => lookName(index) === node.attribs.class) : undefined

/** As contents and links name a heading: without its footnotes, and what is only still there until somebody agrees that it goes. */
function nameOf(heading: Element, looks: readonly Look[]): string {
  const remaining = (node: Node): string => {
    if (!isElement(node)) return textOf(node)
    if (node.name === 'sup' && /^#(?:foot|end)note-/.test(elementsOf(node)[0]?.attribs.href ?? '')) return ''
    return lookOfSpan(node, looks)?.del ? '' : childrenOf(node).map(remaining).join('')
  }
  return replaceMarks(remaining(heading), () => '').trim()
}

/** The headings that bookmarks of the file stand in, by the bookmark's name. */
function headingsWithMarks(nodes: readonly Node[], looks: readonly Look[]): ReadonlyMap<string, string> {
  const found = new Map<string, string>()
  const visit = (node: Node, heading: string) => {
    if (!isElement(node)) return
    const own = /^h[1-6]$/.test(node.name) ? nameOf(node, looks) : heading
    // The beginning of the file has this name in every one.
    if (own && !found.has('_top')) found.set('_top', own)
    if (own && node.name === 'a' && node.attribs.id) found.set(node.attribs.id, own)
    for (const child of childrenOf(node)) visit(child, own)
  }
  for (const node of nodes) visit(node, '')
  return found
}

const boxOf = (node: Element): Element | undefined => {
  const [first] = childrenOf(node).filter((child) => isElement(child) || textOf(child).trim())
  if (!isElement(first)) return undefined
  if (first.name === 'input') return first
  // Its font makes a span of it.
  return first.name === 'p' || first.name === 'span' ? boxOf(first) : undefined
}
const isTask = (node: Node | undefined): node is Element => isElement(node) && (node.name === 'p' || node.name === 'li') && !!boxOf(node)

interface Task {
  checked: boolean
  depth: number
  words: string
}
/** Those that stand further in belong to the one before. */
function taskList(tasks: readonly Task[]): string {
  let written = ''
  for (let at = 0, end = 0; at < tasks.length; at = end) {
    const { checked, depth, words } = tasks[at] as Task
    end = at + 1
    while ((tasks[end]?.depth ?? 0) > depth) end++
    const inner = tasks.slice(at + 1, end)
    written += `<li data-type="taskItem" data-checked="${checked}">${words}${inner.length ? taskList(inner) : ''}</li>`
  }
  return `<ul data-type="taskList">${written}</ul>`
}

/** Further paragraphs of an item stand in a list of their own where the item is a task, which the converter takes for no item. */
function takeContinued(list: Element): Node[] {
  const [item] = elementsOf(list)
  const [first] = item ? childrenOf(item) : []
  if (!item || !isElement(first)) return []
  const end = childrenOf(item).findIndex((child) => !isElement(child) || child.name !== 'p')
  const taken = first.name === 'ul' ? takeContinued(first) : childrenOf(item).slice(0, end < 0 ? undefined : end)
  const isEmpty = (child: Node) => isElement(child) && child.name === 'ul' && !child.children.length
  item.children = item.children.filter((child) => !taken.includes(child) && !isEmpty(child))
  list.children = list.children.filter((child) => child !== item || item.children.length > 0)
  return taken
}

interface LostMarkup {
  /** In their order. */
  pictures: readonly PlacedPicture[]
  /** What the converter does not know, by the marks in the text. */
  drawn: readonly Drawn[]
  looks: readonly Look[]
  /** Widths of the columns of each table, in pixels. */
  columns: readonly (readonly number[])[]
  /** Colours behind the cells, in their order. */
  shades: readonly string[]
  /** Between the margins. */
  room?: number
}

export function restoreMarkup(html: string, { pictures, drawn, looks, columns, shades, room }: LostMarkup): string {
  const nodes = parseMarkup(html)
  // Where they do not answer to those of the converter one by one, nothing is known.
  const places = (html.match(/<img\b/g)?.length === pictures.length ? pictures : []).values()
  const hasAllTables = (html.match(/<table/g)?.length ?? 0) === columns.length
  const grids = columns.values()
  const hasAllCells = (html.match(/<t[dh]\b/g)?.length ?? 0) === shades.length
  const grounds = shades.values()
  const notes = notesIn(nodes)
  const marks = headingsWithMarks(nodes, looks)

  const writeAll = (all: readonly Node[]): string => {
    let text = ''
    for (let at = 0; at < all.length; at++) {
      const tasks: Task[] = []
      for (let node = all[at]; ; node = all[++at]) {
        const list = isElement(node) && node.name === 'ul' ? node : undefined
        if (isTask(node)) {
          tasks.push(readTask(node))
          continue
        }
        const last = tasks.at(-1)
        const more = last && list ? takeContinued(list) : []
        if (last && more.length) last.words += writeAll(more)
        if (!more.length || !list || list.children.length) break
      }
      if (tasks.length) text += taskList(tasks)
      if (at < all.length) text += write(all[at] as Node)
    }
    return text
  }

  /** Those that say whether a task is done; others are signs among the words. */
  const boxes = new Set<Element>()
  const readTask = (item: Element): Task => {
    const box = boxOf(item)
    if (box) boxes.add(box)
    const checked = 'checked' in (box?.attribs ?? {})
    const inside = writeAll(childrenOf(item)).replace(/^(<p[^>]*>)?\s+/, '$1')
    const { depth = 0, ...own } = item.name === 'p' ? lookHere() : {}
    return { checked, depth, words: item.name === 'p' ? `${openParagraph(own)}${inside}</p>` : inside }
  }

  let latest: ParagraphLook = {}
  /** Of the paragraph whose words have just been written. */
  const lookHere = () => {
    const own = latest
    latest = {}
    return own
  }

  /** Of items that do not follow the one before. */
  const numbers = new Map<Element, number>()
  const numberedList = (list: Element): string => {
    const items = elementsOf(list).map((item) => ({ text: write(item), number: numbers.get(item) }))
    const written = items.map(({ text, number }, at) => {
      if (!number) return text
      return `${at ? '</ol>' : ''}<ol${number > 1 ? ` start="${number}"` : ''}>${text}`
    })
    return `${items[0]?.number ? '' : '<ol>'}${written.join('')}</ol>`
  }

  /** Lists stand between paragraphs: they wait until the one that holds their mark is written. */
  let waiting: string[] = []
  const drawnPicture = (index: number) => {
    const picture = drawn[index]
    if (!picture) return ''
    if ('paragraph' in picture) {
      latest = picture.paragraph
      return ''
    }
    if (!('src' in picture)) {
      waiting.push('entries' in picture ? listOf(picture.entries) : contentsOf(nodes, picture.levels, looks))
      return ''
    }
    const shown = Math.min(picture.width, room ?? picture.width)
    return `<img src="${picture.src}" alt="${escapeHtml(picture.alt)}" width="${Math.round(shown)}">`
  }
  const isNote = (node: Node) => isElement(node) && node.name === 'sup' && notes.has(elementsOf(node)[0]?.attribs.href ?? '')
  const write = (node: Node): string => {
    if (!isElement(node)) return replaceMarks(escapeHtml(textOf(node)), drawnPicture)
    const { name, attribs } = node
    const inside = () => writeAll(childrenOf(node))
    // Before what is inside, which may be a table too.
    const ground = (name === 'td' || name === 'th') && hasAllCells ? grounds.next().value : ''
    const shown = name === 'img' ? places.next().value : undefined
    if (name === 'input') return boxes.has(node) ? '' : 'checked' in attribs ? '☒' : '☐'
    if (name === 'img' && !attribs.src) return ''
    if (name === 'ol' && elementsOf(node).some(({ attribs: own }) => notes.has(`#${own.id}`))) return ''
    const link = name === 'sup' ? elementsOf(node)[0]?.attribs.href : undefined
    if (link && notes.has(link)) return `<sup data-footnote="${escapeHtml(notes.get(link) ?? '')}"></sup>`
    // A mark is raised by itself: what is typed behind it is not.
    if (name === 'sup' && childrenOf(node).every(isNote)) return inside()
    // Marks of places inside the file.
    if (name === 'a' && !attribs.href) return inside()
    if (name === 'a' && attribs.href?.startsWith('#')) {
      const heading = marks.get(attribs.href.slice(1))
      return heading ? `<a href="#${encodeURIComponent(heading)}">${inside()}</a>` : inside()
    }
    if (name === 'ul' && elementsOf(node).length && elementsOf(node).every(isTask))
      return taskList(elementsOf(node).map((item) => readTask(item)))
    if (name === 'ul' || name === 'ol') {
      // One that begins further in: the converter puts it into an item without words.
      const [first] = elementsOf(node)
      const inner = first ? childrenOf(first) : []
      if (inner.length && inner.every((child) => isElement(child) && (child.name === 'ul' || child.name === 'ol'))) {
        node.children = node.children.filter((child) => child !== first)
        return writeAll(inner) + (elementsOf(node).length ? write(node) : '')
      }
    }
    if (name === 'ol' && !elementsOf(node).some(isTask)) return numberedList(node)
    if (name === 'pre') return `<pre><code>${childrenOf(node).map(codeText).join('')}</code></pre>`
    if (name === 'td' && elementsOf(node).some(({ attribs: own }) => own.class === 'head')) return cell('th', node, inside(), ground)
    if (name === 'td' || name === 'th') return cell(name, node, inside(), ground)
    if (name === 'p') {
      const before = waiting
      waiting = []
      const words = inside()
      const lists = waiting.join('')
      waiting = before
      const own = lookHere()
      return lists && !words.trim() ? lists : besidePictures(words, sideOf(node, own), (part) => element(node, part, own)) + lists
    }
    if (name === 'li') {
      const children = childrenOf(node)
      const end = children.findIndex((child) => isElement(child) && BLOCKS.has(child.name))
      const words = writeAll(children.slice(0, end < 0 ? children.length : end))
      const { number, ...own } = lookHere()
      if (number) numbers.set(node, number)
      const first = besidePictures(words, own.side, (part) =>
        part !== words || Object.keys(own).length ? `${openParagraph(own)}${part}</p>` : part,
      )
      const more = end < 0 ? '' : writeAll(children.slice(end))
      // An item begins with a paragraph: the editor would put what stands there instead behind the list.
      const isOpen = first ? first.startsWith('<img ') : /^<(?:[uo]l|img|table)\b/.test(more)
      return `<li>${isOpen ? '<p></p>' : ''}${first}${more}</li>`
    }
    const look = lookOfSpan(node, looks)
    if (look) {
      const words = inside()
      return words && withLook(words, look)
    }
    if (name === 'table' && hasAllTables) sizeColumns(node, grids.next().value ?? [], room)
    if (name === 'table') return `<table${elementsOf(node)[0]?.name === 'thead' ? ' data-header-repeat="true"' : ''}>${inside()}</table>`
    const words = EMPTY.has(name) ? '' : inside()
    if (!/^h[1-6]$/.test(name)) return element(node, words, shown)
    const own = lookHere()
    return besidePictures(words, sideOf(node, own), (part) => element(node, part, own))
  }
  const text = writeAll(nodes)
  return text + waiting.join('')
}

const rulesOf = ({ side, lineHeight }: ParagraphLook): string =>
  [side && `text-align: ${side}`, lineHeight && `line-height: ${lineHeight}`].filter(Boolean).join('; ')
const openParagraph = (look: ParagraphLook): string => {
  const style = rulesOf(look)
  return `<p${style && ` style="${style}"`}${look.added ? ' data-added=""' : ''}>`
}

const sideOf = ({ attribs }: Element, { side }: ParagraphLook) => side ?? ALIGNED.find((one) => attribs.class === one)

/** Pictures are blocks of a document: what stands before and behind one is a paragraph of its own, and all keep their side. */
function besidePictures(markup: string, side: string | undefined, write: (words: string) => string): string {
  if (!markup.includes('<img ')) return write(markup)
  const parts = ['']
  const open: string[] = []
  const add = (piece: string) => parts.push(`${parts.pop()}${piece}`)
  for (const piece of markup.split(/(<[^>]*>)/)) {
    if (piece.startsWith('<img ')) {
      add(
        open
          .map((tag) => `</${/\w+/.exec(tag)?.[0]}>`)
          .toReversed()
          .join(''),
      )
      const isPlaced = !side || side === 'justify' || piece.includes(' style=')
      // Words carry the marks of who suggests them, pictures only that they are new.
      const added = open.some((tag) => tag.startsWith('<ins class="tc-insert"')) ? ' data-added=""' : ''
      parts.push(`${piece.slice(0, -1)}${isPlaced ? '' : ` style="text-align: ${side}"`}${added}>`, open.join(''))
      continue
    }
    add(piece)
    if (piece.startsWith('</')) open.pop()
    else if (piece.startsWith('<') && piece !== '<br>') open.push(piece)
  }
  const isWord = (part: string) => /\S/.test(part.replace(/<(?!sup data-footnote)[^>]*>/g, ''))
  return parts.map((part, at) => (at % 2 ? part : isWord(part) ? write(part.replace(/^(?:\s|<br>)+|(?:\s|<br>)+$/g, '')) : '')).join('')
}

function element(node: Element, inside: string, own: ParagraphLook & Partial<PlacedPicture> = {}): string {
  const { name, attribs } = node
  const { style: side, ...look } = lookOf(node)
  const style = [side, rulesOf(own)].filter(Boolean).join('; ')
  const kept = { href: attribs.href, src: attribs.src, alt: attribs.alt, width: own.width && String(own.width), ...look, style }
  const written = Object.entries(kept).map(([key, value]) => (value ? ` ${key}="${escapeHtml(value)}"` : ''))
  return `<${name}${written.join('')}${own.added ? ' data-added=""' : ''}>${EMPTY.has(name) ? '' : `${inside}</${name}>`}`
}

function contentsOf(nodes: readonly Node[], levels: number, looks: readonly Look[]): string {
  const items: { level: number; text: string }[] = []
  const visit = (node: Node) => {
    if (!isElement(node)) return
    const level = Number(/^h([1-6])$/.exec(node.name)?.[1])
    const text = level ? nameOf(node, looks) : ''
    if (text && level <= levels) items.push({ level, text })
    for (const child of childrenOf(node)) visit(child)
  }
  for (const node of nodes) visit(node)
  return `<div data-table-of-contents="" data-items="${escapeHtml(JSON.stringify(items))}"></div>`
}

const listOf = (entries: readonly DiagramEntry[]): string =>
  `<ul>${entries.map(({ text, inside }) => `<li>${escapeHtml(text)}${inside.length ? listOf(inside) : ''}</li>`).join('')}</ul>`

const codeText = (node: Node): string =>
  !isElement(node) ? replaceMarks(escapeHtml(textOf(node)), () => '') : node.name === 'br' ? '\n' : childrenOf(node).map(codeText).join('')

function withLook(inside: string, { color, font, size, ins, del }: Look): string {
  const rules = [color && `color: ${color}`, font && `font-family: ${font.replace(/["';]/g, '')}`, size && `font-size: ${size}px`].filter(
    Boolean,
  )
  const styled = rules.length ? `<span style="${escapeHtml(rules.join('; '))}">${inside}</span>` : inside
  const about = ({ author, time }: NonNullable<Look['ins']>) => `data-author="${escapeHtml(author)}" data-ts="${time}"`
  const struck = del ? `<del class="tc-delete" ${about(del)}>${styled}</del>` : styled
  return ins ? `<ins class="tc-insert" ${about(ins)}>${struck}</ins>` : struck
}

/** Pixels: the editor draws no narrower column. */
const LEAST_COLUMN = 25

interface PlacedCell {
  own: Element
  column: number
  span: number
}

function placedCells(table: Element, columns: number): PlacedCell[] {
  /** How many rows more a cell from above takes of each column. */
  const taken: number[] = Array(columns).fill(0)
  const rows = elementsOf(table).flatMap((part) => (part.name === 'tr' ? [part] : elementsOf(part)))
  return rows.flatMap((row) => {
    let column = 0
    const cells = elementsOf(row).map((own): PlacedCell => {
      while ((taken[column] ?? 0) > 0) column++
      const span = Number(own.attribs.colspan) || 1
      taken.fill(Number(own.attribs.rowspan) || 1, column, column + span)
      column += span
      return { own, column: column - span, span }
    })
    taken.forEach((rest, at) => {
      taken[at] = Math.max(0, rest - 1)
    })
    return cells
  })
}

/** Forms are cut into many narrow columns, which no cell has for itself: each becomes part of its neighbour. */
function joinNarrow(widths: number[], cells: readonly PlacedCell[]): void {
  for (;;) {
    const own = new Set(cells.filter(({ span }) => span === 1).map(({ column }) => column))
    const narrow = widths.map((width, at) => ({ width, at })).filter(({ width, at }) => width < LEAST_COLUMN && !own.has(at))
    const [thinnest] = narrow.sort((a, b) => a.width - b.width)
    if (!thinnest || widths.length === 1) return
    const { width, at } = thinnest
    const isLeft = at > 0 && (widths[at - 1] ?? 0) <= (widths[at + 1] ?? Number.POSITIVE_INFINITY)
    const neighbour = isLeft ? at - 1 : at + 1
    widths[neighbour] = (widths[neighbour] ?? 0) + width
    widths.splice(at, 1)
    for (const cell of cells) {
      if (cell.column > at) cell.column--
      else if (cell.column + cell.span > at) cell.span--
    }
  }
}

/** What narrow columns need, the wide ones give. */
function widened(widths: readonly number[]): number[] {
  const missing = widths.reduce((sum, width) => sum + Math.max(0, LEAST_COLUMN - width), 0)
  const spare = widths.reduce((sum, width) => sum + Math.max(0, width - LEAST_COLUMN), 0)
  const share = spare ? Math.min(1, missing / spare) : 0
  return widths.map((width) => Math.round(width < LEAST_COLUMN ? LEAST_COLUMN : width - (width - LEAST_COLUMN) * share))
}

/** Cells name the widths of their columns. Equal ones across the page are what a table has anyway; wider than the page is none. */
function sizeColumns(table: Element, grid: readonly number[], room?: number): void {
  const total = grid.reduce((sum, width) => sum + width, 0)
  const isFull = !room || total > room * 0.9
  if (!total || (isFull && Math.max(...grid) - Math.min(...grid) < total * 0.02)) return
  const cells = placedCells(table, grid.length)
  const fitting = grid.map((width) => width * Math.min(1, (room ?? total) / total))
  joinNarrow(fitting, cells)
  const widths = widened(fitting)
  for (const { own, column, span } of cells) {
    if (own.attribs.colspan) own.attribs.colspan = String(span)
    own.attribs.colwidth = widths.slice(column, column + span).join(',')
  }
}

function cell(name: 'td' | 'th', { attribs }: Element, inside: string, ground = ''): string {
  const spans = (['colspan', 'rowspan', 'colwidth'] as const).map((span) =>
    attribs[span] ? ` ${span}="${escapeHtml(attribs[span])}"` : '',
  )
  return `<${name}${spans.join('')}${ground && ` style="background-color: ${ground}"`}>${inside}</${name}>`
}

function lookOf({ name, attribs }: Element): Record<string, string | undefined> {
  const look = attribs.class ?? ''
  if (name === 'mark') {
    const color = highlightColor(HIGHLIGHT_NAMES.find((one) => one === look) ?? 'yellow')
    return { 'data-color': color, style: `background-color: ${color}` }
  }
  const alignment = ALIGNED.find((one) => look === one)
  return alignment ? { style: `text-align: ${alignment}` } : {}
}
