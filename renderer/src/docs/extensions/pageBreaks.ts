// Where the pages of a text end, measured from what is drawn. Room put in for earlier breaks is left out of every measurement.
import type { Node } from '@tiptap/pm/model'
import { Decoration, type EditorView } from '@tiptap/pm/view'
import { countTableColumns, type PaginationSettings } from './pagination.ts'

export interface PageLayout {
  decorations: Decoration[]
  pages: number
  /** Equal for layouts that look the same. */
  signature: string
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

/** The lines of one block, from the top of the block and without the room put between them. */
function linesOf(block: HTMLElement, scale: number): Line[] {
  const range = document.createRange()
  range.selectNodeContents(block)
  const start = block.getBoundingClientRect().top
  const spacers = [...block.querySelectorAll(`.${SPACER}`)].map((spacer) => spacer.getBoundingClientRect())
  const lines: Line[] = []
  for (const rect of range.getClientRects()) {
    if (!rect.height || spacers.some((spacer) => Math.abs(spacer.top - rect.top) < 1 && Math.abs(spacer.height - rect.height) < 1)) continue
    const above = spacers.reduce((sum, spacer) => (spacer.top < rect.top - 1 ? sum + spacer.height : sum), 0)
    const line = { top: (rect.top - start - above) / scale, bottom: (rect.bottom - start - above) / scale }
    const last = lines.at(-1)
    // Words in several fonts make several boxes in one line.
    if (last && line.top < last.bottom - 2) {
      last.top = Math.min(last.top, line.top)
      last.bottom = Math.max(last.bottom, line.bottom)
    } else lines.push(line)
  }
  return lines
}

/** Where in the document the line with that number begins. Works for text that is scrolled out of sight too. */
function startOfLine(view: EditorView, block: HTMLElement, line: number, scale: number): number | null {
  const wanted = linesOf(block, scale)[line]
  if (!wanted) return null
  const start = block.getBoundingClientRect().top
  const spacers = [...block.querySelectorAll(`.${SPACER}`)].map((spacer) => spacer.getBoundingClientRect())
  const topOf = (text: Text, at: number) => {
    const range = document.createRange()
    range.setStart(text, at)
    range.setEnd(text, Math.min(at + 1, text.length))
    const rect = range.getClientRects()[0] ?? range.getBoundingClientRect()
    const above = spacers.reduce((sum, spacer) => (spacer.top < rect.top - 1 ? sum + spacer.height : sum), 0)
    return { middle: ((rect.top + rect.bottom) / 2 - start - above) / scale, empty: !rect.height }
  }
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  for (let text = walker.nextNode() as Text | null; text; text = walker.nextNode() as Text | null) {
    if (!text.length || text.parentElement?.closest(`.${SPACER}`)) continue
    const end = topOf(text, text.length - 1)
    if (end.empty || end.middle < wanted.top) continue
    let [low, high] = [0, text.length - 1]
    while (low < high) {
      const middle = (low + high) >> 1
      if (topOf(text, middle).middle < wanted.top) low = middle + 1
      else high = middle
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

export function layoutPageBreaks(view: EditorView, settings: PaginationSettings): PageLayout {
  const { enabled, pageContentPx: page, gapPx, mTop, mBottom } = settings
  if (!enabled || page <= 0) return { decorations: [], pages: 1, signature: 'off' }
  const decorations: Decoration[] = []
  const signature: string[] = []
  const between = mBottom + gapPx + mTop
  let pageTop = 0

  const roomAt = (y: number) => Math.max(0, Math.round(pageTop + page - y + between))
  const breakAt = (position: number, y: number) => {
    const height = roomAt(y)
    const name = `${position}:${height}`
    decorations.push(Decoration.widget(position, () => makeSpacer(height), { side: -1, key: `page ${name}`, ignoreSelection: true }))
    signature.push(name)
    pageTop = y
  }

  const root = view.dom
  const scale = root.getBoundingClientRect().width / (root.offsetWidth || 1) || 1
  const elements = [...root.children] as HTMLElement[]
  const { doc } = view.state
  let added = 0
  let child = 0
  let position = 0
  for (const element of elements) {
    if (isOwn(element)) {
      added += heightOf(element)
      continue
    }
    // Cursors between blocks and the like belong to no block.
    if (element.classList.contains('ProseMirror-widget') || element.classList.contains('ProseMirror-gapcursor')) continue
    const node = child < doc.childCount ? doc.child(child) : null
    if (!node) break
    const top = element.offsetTop - added
    const inner = [...element.getElementsByClassName(SPACER), ...element.getElementsByClassName(REPEATED)]
    const ownRoom = inner.reduce((sum, spacer) => sum + heightOf(spacer), 0)
    const bottom = top + element.offsetHeight - ownRoom
    if (node.type.name === 'table') breakTable(node, position, element, top)
    else if (bottom > pageTop + page + SLACK) breakBlock(element, position, top)
    added += ownRoom
    position += node.nodeSize
    child++
  }
  return { decorations, pages: signature.length + 1, signature: signature.join('|') }

  function breakBlock(element: HTMLElement, start: number, top: number) {
    const lines = linesOf(element, scale)
    for (const [index, line] of lines.entries()) {
      const y = top + line.top
      // A line taller than the page stays where it begins.
      if (top + line.bottom <= pageTop + page + SLACK || y <= pageTop + SLACK) continue
      if (index === 0) {
        breakAt(start, top)
        continue
      }
      const at = startOfLine(view, element, index, scale)
      breakAt(at ?? start, at === null ? top : y)
    }
  }

  function breakTable(table: Node, start: number, element: HTMLElement, top: number) {
    const rows = [...element.querySelectorAll<HTMLElement>(':scope tr')].filter(
      (row) => row.closest('table') === element.querySelector('table'),
    )
    const columns = countTableColumns(table)
    const repeats = table.attrs.headerRepeat === true && !!table.firstChild && allHeaders(table.firstChild)
    const first = rows.find((row) => !isOwn(row))
    let header = 0
    let room = 0
    let index = 0
    let at = start + 1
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
        breakAt(start, top)
        startedPage = true
      } else if (overflows && !startedPage) {
        const height = Math.max(0, Math.round(pageTop + page - header - rowTop + between))
        const name = `row${at}:${height}${repeats ? '+h' : ''}`
        const place = { side: -1, ignoreSelection: true }
        decorations.push(Decoration.widget(at, () => makeRowSpacer(height, columns), { ...place, key: `page ${name}` }))
        if (repeats && first) {
          const source = first
          decorations.push(
            Decoration.widget(at, () => cloneRepeatHeaderRow(source), { ...place, key: `head ${name} ${source.textContent}` }),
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
