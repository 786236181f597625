// Where the pages of a text end, measured from what is drawn. Room put in for earlier breaks is left out of every measurement.
import type { Node } from '@tiptap/pm/model'
import { Decoration, type EditorView } from '@tiptap/pm/view'

export interface PaginationSettings {
  enabled: boolean
  /** The height of the text on one page. All lengths are pixels. */
  pageContentPx: number
  gapPx: number
  mTop: number
  mBottom: number
  /** Hears the number of pages after every layout. */
  onPages: ((count: number) => void) | null
}

export interface PageLayout {
  decorations: Decoration[]
  pages: number
  /** Equal for layouts that look the same. */
  signature: string
  /** Of each block, without the room put into it. */
  heights: readonly number[]
}

const SPACER = 'zv-page-spacer'
const REPEATED = 'zv-repeat-header'
/** Rounding of the browser's own lengths. */
const SLACK = 0.5

const hide = (element: HTMLElement) => {
  element.contentEditable = 'false'
  element.setAttribute('aria-hidden', 'true')
  element.style.userSelect = 'none'
  return element
}

function makeSpacer(height: number): HTMLElement {
  const spacer = hide(document.createElement('div'))
  spacer.className = SPACER
  spacer.style.height = `${height}px`
  return spacer
}

function makeRowSpacer(height: number, columns: number): HTMLElement {
  const row = hide(document.createElement('tr'))
  row.className = SPACER
  const cell = document.createElement('td')
  cell.colSpan = columns
  cell.style.cssText = `height:${height}px;padding:0;border:0;background:none`
  row.append(cell)
  return row
}

/** Of the widest row; merged cells count as many as they cover. */
export function countTableColumns(table: Node): number {
  let most = 1
  table.forEach((row) => {
    let count = 0
    row.forEach((cell) => {
      count += Number(cell.attrs.colspan) || 1
    })
    most = Math.max(most, count)
  })
  return most
}

export function cloneRepeatHeaderRow(row: HTMLElement): HTMLElement {
  const copy = hide(row.cloneNode(true) as HTMLElement)
  copy.classList.add(REPEATED)
  copy.style.pointerEvents = 'none'
  return copy
}

const isOwn = (element: Element) => element.classList.contains(SPACER) || element.classList.contains(REPEATED)
const heightOf = (element: Element) => (element as HTMLElement).offsetHeight

interface Line {
  top: number
  bottom: number
}
interface Measured {
  width: number
  height: number
  /** From the top of the block, without the room put between them. */
  lines: Line[]
  /** Where lines begin, counted from the start of the block's node. */
  starts: Map<number, number | null>
}

/** A block that is the same as before, at the same size, has the same lines. */
const measured = new WeakMap<Node, Measured>()
/** The only one: the browser keeps every range up to date at each change of the page, also those that nobody uses any more. */
const range = typeof document === 'undefined' ? null : document.createRange()

/** Screen lengths to lengths within the block, leaving out the room put into it. */
function ruler(block: HTMLElement, scale: number) {
  const start = block.getBoundingClientRect().top
  const spacers = [...block.getElementsByClassName(SPACER)].map((spacer) => spacer.getBoundingClientRect())
  return {
    at(top: number, y: number) {
      const above = spacers.reduce((sum, spacer) => (spacer.top < top - 1 ? sum + spacer.height : sum), 0)
      return (y - start - above) / scale
    },
  }
}

/** Text and what stands like a letter or a block among it, but not the boxes around them. */
function* boxesOf(block: HTMLElement): Generator<DOMRect> {
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    if (isOwn(node)) return NodeFilter.FILTER_REJECT
    return node.matches('br, img, hr') ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node instanceof Element) yield node.getBoundingClientRect()
    else if (range) {
      range.selectNodeContents(node)
      yield* range.getClientRects()
    }
  }
}

function linesOf(block: HTMLElement, scale: number): Line[] {
  const { at } = ruler(block, scale)
  const lines: Line[] = []
  for (const rect of boxesOf(block)) {
    if (!rect.height) continue
    const line = { top: at(rect.top, rect.top), bottom: at(rect.top, rect.bottom) }
    const last = lines.at(-1)
    // Words in several fonts make several boxes in one line.
    if (last && line.top < last.bottom - 2) {
      last.top = Math.min(last.top, line.top)
      last.bottom = Math.max(last.bottom, line.bottom)
    } else lines.push(line)
  }
  // Without any line it is one thing, such as an embedded widget.
  return lines.length ? lines : [{ top: 0, bottom: block.offsetHeight }]
}

/** The place in the document where a line begins. Works for text that is scrolled out of sight too. */
function startOfLine(view: EditorView, block: HTMLElement, wanted: Line, scale: number): number | null {
  const own = range
  if (!own) return null
  const { at } = ruler(block, scale)
  const middleOf = (text: Text, offset: number) => {
    own.setStart(text, offset)
    own.setEnd(text, Math.min(offset + 1, text.length))
    const rect = own.getClientRects()[0] ?? own.getBoundingClientRect()
    return rect.height ? at(rect.top, (rect.top + rect.bottom) / 2) : null
  }
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  for (let text = walker.nextNode() as Text | null; text; text = walker.nextNode() as Text | null) {
    if (!text.length || text.parentElement?.closest(`.${SPACER}`)) continue
    const end = middleOf(text, text.length - 1)
    if (end === null || end < wanted.top) continue
    let [low, high] = [0, text.length - 1]
    while (low < high) {
      const half = (low + high) >> 1
      if ((middleOf(text, half) ?? wanted.bottom) < wanted.top) low = half + 1
      else high = half
    }
    return outermostStart(view.state.doc, view.posAtDOM(text, low))
  }
  return null
}

/** The first line of a list item takes its mark along to the next page. */
function outermostStart(doc: Node, position: number): number {
  const at = doc.resolve(position)
  if (at.parentOffset > 0) return position
  let { depth } = at
  while (depth > 1 && at.index(depth - 1) === 0) depth--
  return depth >= 1 ? at.before(depth) : position
}

/** Whether a change left every block as high as it was, so that no page can end elsewhere. True for most keys. */
export function keepsLayout(view: EditorView, before: Node, heights: readonly number[]): boolean {
  const { doc } = view.state
  if (before.childCount !== doc.childCount || heights.length !== doc.childCount) return false
  let [first, last] = [0, doc.childCount - 1]
  while (first < last && before.child(first) === doc.child(first)) first++
  while (last > first && before.child(last) === doc.child(last)) last--
  if (first !== last) return false
  let position = 0
  for (let index = 0; index < first; index++) position += doc.child(index).nodeSize
  const element = view.nodeDOM(position)
  // A page may end inside the block; then its words can move on without its height changing.
  return element instanceof HTMLElement && !element.querySelector(`.${SPACER}`) && element.offsetHeight === heights[first]
}

export function layoutPageBreaks(view: EditorView, settings: PaginationSettings): PageLayout {
  const { enabled, pageContentPx: page, gapPx, mTop, mBottom } = settings
  if (!enabled || page <= 0) return { decorations: [], pages: 1, signature: 'off', heights: [] }
  const decorations: Decoration[] = []
  const signature: string[] = []
  const between = mBottom + gapPx + mTop
  let pageTop = 0

  const roomAt = (y: number) => Math.max(0, Math.round(pageTop + page - y + between))
  /** The signature counts from the block, since the layout moves along with what is typed before it. */
  const breakAt = (offset: number, y: number) => {
    const height = roomAt(y)
    decorations.push(
      Decoration.widget(position + offset, () => makeSpacer(height), { side: -1, key: `page ${height}`, ignoreSelection: true }),
    )
    signature.push(`${child}.${offset}:${height}`)
    pageTop = y
  }

  const root = view.dom
  const scale = root.getBoundingClientRect().width / (root.offsetWidth || 1) || 1
  const { doc } = view.state
  /** The room that already stands inside a block. */
  const inner = new Map<Element, number>()
  for (const name of [SPACER, REPEATED]) {
    for (const spacer of root.getElementsByClassName(name)) {
      let block: Element = spacer
      while (block.parentElement && block.parentElement !== root) block = block.parentElement
      if (block !== spacer) inner.set(block, (inner.get(block) ?? 0) + heightOf(spacer))
    }
  }
  const heights: number[] = []
  let added = 0
  let child = 0
  let position = 0
  for (let element = root.firstElementChild as HTMLElement | null; element; element = element.nextElementSibling as HTMLElement | null) {
    if (isOwn(element)) {
      added += heightOf(element)
      continue
    }
    // Cursors between blocks and the like belong to no block.
    if (element.classList.contains('ProseMirror-widget') || element.classList.contains('ProseMirror-gapcursor')) continue
    const node = child < doc.childCount ? doc.child(child) : null
    if (!node) break
    const ownRoom = inner.get(element) ?? 0
    const top = element.offsetTop - added
    const height = element.offsetHeight - ownRoom
    heights.push(height)
    if (top + height > pageTop + page + SLACK) {
      if (node.type.name === 'table') breakTable(node, element, top)
      else breakBlock(node, element, top, height)
    }
    added += ownRoom
    position += node.nodeSize
    child++
  }
  return { decorations, pages: signature.length + 1, signature: signature.join('|'), heights }

  function breakBlock(node: Node, element: HTMLElement, top: number, height: number) {
    const width = element.offsetWidth
    let known = measured.get(node)
    if (!known || known.width !== width || known.height !== height) {
      known = { width, height, lines: linesOf(element, scale), starts: new Map() }
      measured.set(node, known)
    }
    for (const [index, line] of known.lines.entries()) {
      const y = top + line.top
      // A line taller than the page stays where it begins.
      if (top + line.bottom <= pageTop + page + SLACK || y <= pageTop + SLACK) continue
      if (index === 0) {
        breakAt(0, top)
        continue
      }
      let start = known.starts.get(index)
      if (start === undefined) {
        const found = startOfLine(view, element, line, scale)
        start = found === null ? null : found - position
        known.starts.set(index, start)
      }
      if (start === null) breakAt(0, top)
      else breakAt(start, y)
    }
  }

  function breakTable(table: Node, element: HTMLElement, top: number) {
    const rows = [...element.querySelectorAll<HTMLElement>(':scope tr')].filter(
      (row) => row.closest('table') === element.querySelector('table'),
    )
    const columns = countTableColumns(table)
    const repeats = table.attrs.headerRepeat === true && !!table.firstChild && allHeaders(table.firstChild)
    const first = rows.find((row) => !isOwn(row))
    let header = 0
    let room = 0
    let index = 0
    let at = position + 1
    let startedPage = false
    for (const row of rows) {
      if (isOwn(row)) {
        room += row.offsetHeight
        continue
      }
      const node = index < table.childCount ? table.child(index) : null
      if (!node) break
      const rowTop = top + row.offsetTop - room
      const overflows = rowTop + row.offsetHeight > pageTop + page - header + SLACK && rowTop > pageTop + SLACK
      if (overflows && index === 0) {
        breakAt(0, top)
        startedPage = true
      } else if (overflows && !startedPage) {
        const height = Math.max(0, Math.round(pageTop + page - header - rowTop + between))
        const name = `row${child}.${index}:${height}${repeats ? '+h' : ''}`
        const place = { side: -1, ignoreSelection: true }
        decorations.push(Decoration.widget(at, () => makeRowSpacer(height, columns), { ...place, key: `row ${height} ${columns}` }))
        if (repeats && first) {
          const source = first
          decorations.push(
            Decoration.widget(at, () => cloneRepeatHeaderRow(source), {
              ...place,
              key: `head ${source.offsetHeight} ${source.textContent}`,
            }),
          )
          header = source.offsetHeight
        }
        signature.push(name)
        pageTop = rowTop
        startedPage = true
      } else startedPage = false
      at += node.nodeSize
      index++
    }
  }
}

const allHeaders = (row: Node): boolean => {
  let all = row.childCount > 0
  row.forEach((cell) => {
    all &&= cell.type.name === 'tableHeader'
  })
  return all
}
