// Where the pages of a text end, measured from what is drawn. Room put in for earlier breaks is left out of every measurement.
import type { Node } from '@tiptap/pm/model'
import { Decoration, type EditorView } from '@tiptap/pm/view'
import { type BlockSize, type BlockSizes, isOwn, type Line, REPEATED, roomOf, SPACER } from './blockSizes.ts'
import { type NoteRoom, notesIn } from './noteRoom.ts'

export interface PaginationSettings {
  enabled: boolean
  /** The height of the text on one page. All lengths are pixels. */
  pageContentPx: number
  gapPx: number
  mTop: number
  mBottom: number
  /** Hears the number of pages after every layout. */
  onPages: ((count: number) => void) | null
  /** The styles of the text: with others its lines lie elsewhere. */
  look?: string
}

/** The beginning of a page. */
export interface PageBreak {
  /** The block that it stands in or before. */
  child: number
  /** In the text, without the room for other breaks. */
  top: number
  /** Of the place in the block's node. */
  offset: number
}
export interface PagesPart {
  breaks: readonly PageBreak[]
  decorations: readonly Decoration[]
  /** The part of the document that was looked at. */
  from: number
  to: number
  /** The block to go on with; null at the end of the text. */
  next: number | null
  /** Behind this part the pages end where they did. */
  joins: boolean
  /** Where the text ends, without the room for page ends. */
  end: number
  /** What the text behind it takes. */
  rest: number
}

/** The pages of a text as they were laid out last. */
export interface Laid {
  doc: Node
  breaks: readonly PageBreak[]
  /** The block to go on with, while a long text is being laid out. */
  next: number | null
}

/** All pages of the text as it was before it changed. */
export interface Whole extends Pick<Laid, 'doc' | 'breaks'> {
  /** So many blocks at the end of the text still show these pages. */
  shown: number
  /** Where the text ended, without the room for page ends. */
  end: number
}

/** Blocks never measured before: what can be done between two pictures. */
const MOST_NEW_BLOCKS = 100
/** In the longest texts the browser's look at all of it takes longer than a few blocks more. */
const MOST_NEW_AMONG_MANY = 600
/** How much of a long text is looked at in one go: while somebody types, little more than is in sight. */
const MOST = { typing: { blocks: 80, pages: 5 }, resting: { blocks: 1500, pages: 120 } } as const
/** Rounding of the browser's own lengths. */
const SLACK = 0.5
/** The same of two places in whole pixels. */
const MOST_ROUNDED = 2

const hide = (element: HTMLElement) => {
  element.contentEditable = 'false'
  element.setAttribute('aria-hidden', 'true')
  element.style.userSelect = 'none'
  return element
}

/** Before which row of the contents a page ends. */
export interface ContentsRoom {
  row: number
  height: number
}

export function makeSpacer(height: number): HTMLElement {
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

const allHeaders = (row: Node): boolean => {
  let all = row.childCount > 0
  row.forEach((cell) => {
    all &&= cell.type.name === 'tableHeader'
  })
  return all
}

interface Block {
  element: HTMLElement
  node: Node
  child: number
  position: number
  /** The room for page ends that stands before it, and in it. */
  above: number
  room: number
  isBlankEnd: boolean
}

/** The line to write on at the end begins no page before something stands in it: paper has none for it. */
const isBlankEnd = (doc: Node, child: number): boolean => {
  const node = doc.child(child)
  return child > 0 && child === doc.childCount - 1 && node.type.name === 'paragraph' && !node.childCount
}

/** The blocks as they are drawn. Cursors between blocks and the like belong to none. */
export function* blocksIn(view: EditorView): Generator<Block> {
  const { dom: root, state } = view
  const rooms = new Map<Element, number>()
  for (const name of [SPACER, REPEATED]) {
    for (const spacer of root.getElementsByClassName(name)) {
      let block: Element = spacer
      while (block.parentElement && block.parentElement !== root) block = block.parentElement
      rooms.set(block, (rooms.get(block) ?? 0) + roomOf(spacer as HTMLElement))
    }
  }
  let [above, child, position] = [0, 0, 0]
  for (const element of [...root.children] as HTMLElement[]) {
    const room = rooms.get(element) ?? 0
    if (!isOwn(element)) {
      if (element.classList.contains('ProseMirror-widget') || element.classList.contains('ProseMirror-gapcursor')) continue
      if (child >= state.doc.childCount) return
      const node = state.doc.child(child)
      yield { element, node, child, position, above, room, isBlankEnd: isBlankEnd(state.doc, child) }
      position += node.nodeSize
      child++
    }
    above += room
  }
}

/** The block whose change left everything else where it was, so that no page can end elsewhere. True for most keys. */
export function keepsLayout(view: EditorView, { doc: before, breaks }: Laid, sizes: BlockSizes): boolean {
  const { doc } = view.state
  if (before.childCount !== doc.childCount) return false
  const first = firstChange(before, doc)
  let last = doc.childCount - 1
  while (last > first && before.child(last) === doc.child(last)) last--
  if (first !== last || before.child(first).type !== doc.child(first).type) return false
  if (isBlankEnd(before, first) !== isBlankEnd(doc, first)) return false
  // They stand elsewhere on the page.
  if (notesIn(before.child(first)).join('\n') !== notesIn(doc.child(first)).join('\n')) return false
  let position = 0
  for (let index = 0; index < first; index++) position += doc.child(index).nodeSize
  const element = view.nodeDOM(position)
  if (!(element instanceof HTMLElement)) return false
  if (sizes.keepsLines(element)) return true
  sizes.letGo()
  const height = sizes.heightOf(element)
  // Where a page ends inside the block, words before that can move on without its height changing.
  const ends = breaks.filter(({ child, offset }) => child === first && offset > 0)
  const room = [...element.getElementsByClassName(SPACER)].reduce((sum, spacer) => sum + roomOf(spacer as HTMLElement), 0)
  const keeps =
    height !== undefined &&
    Math.abs(element.offsetHeight - room - height) < 1 &&
    ends.every(({ offset }) => keepsPageEnd(before.child(first), doc.child(first), offset - 1))
  if (keeps) sizes.keep(element)
  return keeps
}

/** Whether no word can have gone back over the end of a page: one that got shorter, or was parted, could fit on the line before. */
function keepsPageEnd(before: Node, now: Node, lineStart: number): boolean {
  const changed = before.content.findDiffStart(now.content) ?? 0
  const end = before.content.findDiffEnd(now.content)
  if (!now.isTextblock || !end) return false
  const isAddition = end.a <= changed && now.content.size > before.content.size
  const added = isAddition ? now.textBetween(changed, changed + now.content.size - before.content.size, undefined, ' ') : ''
  if (/^[\p{L}\p{N}]+$/u.test(added)) return true
  return changed > lineStart && /\s/.test(now.textBetween(lineStart, changed, undefined, ' '))
}

export function firstChange(before: Node, doc: Node): number {
  const most = Math.min(before.childCount, doc.childCount)
  let first = 0
  while (first < most && before.child(first) === doc.child(first)) first++
  // What was the last block is it no longer.
  return Math.max(0, Math.min(first, before.childCount - 1, doc.childCount - 1))
}

/** No text has as many headings below each other. */
const MOST_HEADINGS = 20

/** Where the layout has to begin for a block: headings go to the next page together with what they stand over. */
export function withHeadings(doc: Node, first: number): number {
  let start = first
  while (start > 0 && first - start < MOST_HEADINGS && isHeading(doc.child(start - 1))) start--
  return start
}
const isHeading = (node: Node) => node.type.name === 'heading'

type PagesBehind = (start: PageBreak, child: number) => PageBreak[] | null
/**
 * Finds the pages that follow one which begins where a page began before the change: they are the same as then. The editor may have drawn
 * blocks anew up to `last`, and those have to be looked at; `end` tells whether anything further on has another height than then.
 */
export function pagesBehind(doc: Node, whole: Whole | null, { last, end }: { last: number; end: number }): PagesBehind {
  if (!whole) return () => null
  const { doc: before, breaks, shown } = whole
  const further = doc.childCount - before.childCount
  let same = before.childCount
  while (same > 0 && same + further > 0 && before.child(same - 1) === doc.child(same - 1 + further)) same--
  const old = new Map(breaks.map((one, index) => [`${one.child + further} ${one.offset}`, index]))
  return (start, child) => {
    const holds = child >= last && start.child - further >= same && doc.childCount - child - 1 <= shown
    const index = holds ? old.get(`${start.child} ${start.offset}`) : undefined
    if (index === undefined) return null
    const lower = start.top - (breaks[index]?.top ?? 0)
    if (Math.abs(end - whole.end - lower) > MOST_ROUNDED) return null
    return breaks.slice(index + 1).map(({ child, top, offset }) => ({ child: child + further, top: top + lower, offset }))
  }
}

interface From {
  first: number
  /** The breaks before it. */
  known: readonly PageBreak[]
  pace: keyof typeof MOST
  notes: NoteRoom
  whole: Whole | null
}

/** Lays out the pages from a block on. In a long text, only as many as fit between two pictures. */
export function layoutPages(
  view: EditorView,
  sizes: BlockSizes,
  settings: PaginationSettings,
  { first, known, pace, notes, whole }: From,
): PagesPart {
  const most = sizes.isLong ? MOST[pace] : { blocks: Number.POSITIVE_INFINITY, pages: Number.POSITIVE_INFINITY }
  const mostFresh = sizes.isHuge ? MOST_NEW_AMONG_MANY : MOST_NEW_BLOCKS
  const blocks: Block[] = []
  const fresh: Block[] = []
  let next: number | null = null
  const all = [...blocksIn(view)]
  sizes.follow(all)
  for (const block of all) {
    if (block.child < first) continue
    if (fresh.length >= mostFresh || blocks.length >= most.blocks) {
      next = block.child
      break
    }
    blocks.push(block)
    if (!sizes.of(block.element, block.node, block.room)) fresh.push(block)
  }
  const elements = fresh.map(({ element }) => element)
  const part = sizes.open(elements, () => {
    for (const { element, node, room } of fresh) sizes.measure(element, node, room)
    const { top = 0 } = known.at(-1) ?? {}
    const start = { top, foot: notes.add(0, notesBefore(view.state.doc, first, known.at(-1))) }
    const end = endOf(all.at(-1))
    const behind = pagesBehind(view.state.doc, whole, { last: fresh.at(-1)?.child ?? 0, end })
    const laid = new PagesLayout(sizes, settings, notes, start).layOut(blocks, most.pages, behind)
    const last = blocks[laid.count - 1]
    // While the lengths are known: each look after a change is one more layout. Of the words alone: the field is as high as the pages that
    // were guessed last, and each guess would lead to a higher one.
    return { ...laid, last, end, rest: Math.max(0, bottomOf(all.at(-1)) - bottomOf(last)) }
  })
  const { last } = part
  const isCut = part.count < blocks.length
  const rooms = part.rooms
  sizes.hold(blocks.slice(0, part.count).map(({ element, child }) => ({ element, room: rooms.get(child) ?? 0 })))
  const from = blocks[0]?.position ?? view.state.doc.content.size
  return {
    breaks: [...known, ...part.breaks, ...(part.behind ?? [])],
    decorations: part.decorations,
    from,
    to: last ? last.position + last.node.nodeSize : view.state.doc.content.size,
    next: part.behind ? null : isCut && last ? last.child + 1 : next,
    joins: part.behind !== null,
    end: part.end,
    rest: part.rest,
  }
}

const bottomOf = (block: Block | undefined) => (block ? block.element.offsetTop + block.element.offsetHeight : 0)
const endOf = (last: Block | undefined) => (last ? bottomOf(last) - last.above - last.room : 0)

/** The footnotes of the page that has begun before the block `first`. */
function notesBefore(doc: Node, first: number, start: PageBreak | undefined): string[] {
  const notes: string[] = []
  for (let child = start?.child ?? 0; child < first; child++)
    notes.push(...notesIn(doc.child(child), child === start?.child ? start.offset : 0))
  return notes
}

interface PageStart {
  top: number
  /** What the footnotes of the page take at its foot. */
  foot: number
}

interface Headings {
  /** The first of them. */
  block: Block
  top: number
  notes: readonly string[]
}

class PagesLayout {
  readonly #sizes: BlockSizes
  readonly #notes: NoteRoom
  readonly #page: number
  readonly #between: number
  readonly #start: PageStart
  #pageTop: number
  #foot: number
  #breaks: PageBreak[] = []
  #decorations: Decoration[] = []
  /** The room for breaks inside of blocks. */
  #rooms = new Map<number, number>()
  readonly #known = new Map<Block, BlockSize>()
  /** Those that stand right above the next block. */
  #headings: Headings | null = null

  constructor(sizes: BlockSizes, { pageContentPx, gapPx, mTop, mBottom }: PaginationSettings, notes: NoteRoom, start: PageStart) {
    this.#sizes = sizes
    this.#notes = notes
    this.#page = pageContentPx
    this.#between = mBottom + gapPx + mTop
    this.#start = start
    this.#pageTop = start.top
    this.#foot = start.foot
  }

  /**
   * Whether what ends there still stands on the page, with its own footnotes below; then they have their room.
   */
  #takes(end: number, notes: readonly string[]): boolean {
    const foot = this.#notes.add(this.#foot, notes)
    if (end + foot > this.#pageTop + this.#page + SLACK) return false
    this.#foot = foot
    return true
  }

  layOut(blocks: readonly Block[], mostPages: number, pagesBehind: PagesBehind) {
    for (;;) {
      const missing: { block: Block; size: BlockSize; index: number }[] = []
      let count = 0
      let behind: PageBreak[] | null = null
      let looked = 0
      for (const block of blocks) {
        if (this.#breaks.length >= mostPages) break
        count++
        const top = block.element.offsetTop - block.above
        if (block.node.type.name === 'table') this.#breakTable(block, top)
        else if (block.node.type.name === 'tableOfContents') this.#breakContents(block, top)
        else if (!block.isBlankEnd) this.#breakBlock(block, top, (size, index) => missing.push({ block, size, index }))
        this.#headings = isHeading(block.node)
          ? { block, top, ...this.#headings, notes: [...(this.#headings?.notes ?? []), ...notesIn(block.node)] }
          : null
        // Headings may still go to the next page with what follows them.
        if (this.#headings || this.#breaks.length === looked) continue
        looked = this.#breaks.length
        behind = pagesBehind(this.#breaks[looked - 1] as PageBreak, block.child)
        if (behind) break
      }
      if (!missing.length) return { breaks: this.#breaks, decorations: this.#decorations, rooms: this.#rooms, count, behind }
      // All at one go: each block that is laid out for itself costs a look at the whole text.
      const elements = [...new Set(missing.map(({ block }) => block.element))]
      this.#sizes.open(elements, () => {
        for (const { block, size, index } of missing) {
          const line = size.lines[index]
          const found = line ? this.#sizes.findStart(block.element, line) : null
          size.starts.set(index, found === null ? null : found - block.position)
        }
      })
      this.#pageTop = this.#start.top
      this.#foot = this.#start.foot
      this.#headings = null
      this.#breaks = []
      this.#decorations = []
      this.#rooms = new Map()
    }
  }

  #breakAt({ child, position }: Block, offset: number, y: number): void {
    const height = Math.max(0, Math.round(this.#pageTop + this.#page - y + this.#between))
    this.#decorations.push(
      Decoration.widget(position + offset, () => makeSpacer(height), { side: -1, key: `page ${height}`, ignoreSelection: true }),
    )
    if (offset > 0) this.#addRoom(child, height)
    this.#breaks.push({ child, top: y, offset })
    this.#pageTop = y
    this.#foot = 0
  }

  #addRoom(child: number, height: number): void {
    this.#rooms.set(child, (this.#rooms.get(child) ?? 0) + height)
  }

  /** Takes the headings along that stand right above, unless the page begins with them. */
  #breakBefore(block: Block, top: number): void {
    const above = this.#headings
    this.#headings = null
    if (above && above.top > this.#pageTop + SLACK) {
      this.#breakAt(above.block, 0, above.top)
      this.#foot = this.#notes.add(0, above.notes)
    } else this.#breakAt(block, 0, top)
  }

  #breakBlock(block: Block, top: number, onMissing: (size: BlockSize, index: number) => void): void {
    const { element, node, room } = block
    const size = this.#known.get(block) ?? this.#sizes.of(element, node, room) ?? this.#sizes.measure(element, node, room)
    this.#known.set(block, size)
    const notes = size.marks.length ? notesIn(node) : []
    if (this.#takes(top + size.height, notes)) return
    const { lines } = size
    /** The line of this block with which its page begins. */
    let first = 0
    for (let index = 0; index < lines.length; index++) {
      const { start: begun, end } = lines[index] as Line
      const own = notes.filter((_, at) => size.marks[at] === index)
      // A line taller than the page stays where it begins.
      if (this.#takes(top + end, own) || top + begun <= this.#pageTop + SLACK) continue
      const isAtTop = top <= this.#pageTop + SLACK
      const next = lineOfNextPage(lines, first, index, isAtTop)
      const start = next === 0 ? null : size.starts.get(next)
      if (start === undefined) onMissing(size, next)
      if (start !== null) {
        this.#breakAt(block, start ?? 1, top + (lines[next] as Line).start)
        first = next
      } else if (isAtTop) continue
      else {
        this.#breakBefore(block, top)
        first = 0
      }
      index = first - 1
    }
  }

  /** Its lines are no text, in which room could be put: the box lays it between them itself. */
  #breakContents(block: Block, top: number): void {
    const { element, node, child, position } = block
    if (this.#takes(top + element.offsetHeight - block.room, [])) return
    const rooms: ContentsRoom[] = []
    let [room, index] = [0, 0]
    for (const row of [...element.children] as HTMLElement[]) {
      if (isOwn(row)) {
        room += row.offsetHeight
        continue
      }
      const rowTop = top + row.offsetTop - room
      if (!this.#takes(rowTop + row.offsetHeight, []) && rowTop > this.#pageTop + SLACK) {
        // The title stands with its first entry.
        if (index < 2) this.#breakBefore(block, top)
        else {
          const height = Math.max(0, Math.round(this.#pageTop + this.#page - rowTop + this.#between))
          rooms.push({ row: index, height })
          this.#addRoom(child, height)
          this.#breaks.push({ child, top: rowTop, offset: 1 })
          this.#pageTop = rowTop
          this.#foot = 0
        }
      }
      index++
    }
    const name = rooms.map(({ row, height }) => `${row} ${height}`).join()
    if (name) this.#decorations.push(Decoration.node(position, position + node.nodeSize, {}, { rooms, key: `contents ${name}` }))
  }

  #breakTable(block: Block, top: number): void {
    const { element, node: table, child, position } = block
    if (this.#takes(top + element.offsetHeight - block.room, notesIn(table))) return
    const rows = [...element.querySelectorAll<HTMLElement>(':scope tr')].filter(
      (row) => row.closest('table') === element.querySelector('table'),
    )
    const columns = countTableColumns(table)
    const repeats = table.attrs.headerRepeat === true && !!table.firstChild && allHeaders(table.firstChild)
    const first = rows.find((row) => !isOwn(row))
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
      const notes = notesIn(node)
      const overflows = !this.#takes(rowTop + row.offsetHeight, notes) && rowTop > this.#pageTop + SLACK
      // No row of headings stays alone.
      const head = index === 1 && !startedPage && top > this.#pageTop + SLACK ? table.firstChild : null
      if (overflows && (index === 0 || (head && allHeaders(head)))) {
        this.#breakBefore(block, top)
        this.#takes(rowTop + row.offsetHeight, head ? [...notesIn(head), ...notes] : notes)
        startedPage = true
      } else if (overflows && !startedPage) {
        const height = Math.max(0, Math.round(this.#pageTop + this.#page - rowTop + this.#between))
        const place = { side: -1, ignoreSelection: true }
        this.#decorations.push(Decoration.widget(at, () => makeRowSpacer(height, columns), { ...place, key: `row ${height} ${columns}` }))
        let header = 0
        if (repeats && first) {
          const source = first
          header = source.offsetHeight
          this.#decorations.push(
            Decoration.widget(at, () => cloneRepeatHeaderRow(source), { ...place, key: `head ${header} ${source.textContent}` }),
          )
        }
        this.#addRoom(child, height + header)
        // The head that stands there again takes its part of the page, also from what follows the table.
        this.#pageTop = rowTop - header
        this.#breaks.push({ child, top: this.#pageTop, offset: at - position })
        this.#foot = 0
        this.#takes(rowTop + row.offsetHeight, notes)
        startedPage = true
      } else startedPage = false
      at += node.nodeSize
      index++
    }
  }
}

/** The line from which on a block goes to the next page when the one at `index` has no room; 0 for the whole block. */
function lineOfNextPage(lines: readonly Line[], first: number, index: number, isAtTop: boolean): number {
  let next = index
  while (next > first && !lines[next]?.mayBegin) next--
  // Where nothing may part, the page still ends.
  return next > first || (first === 0 && !isAtTop) ? next : index
}
