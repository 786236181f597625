// How high the blocks of a text are and where their lines lie. In a long text, what is far from the view is neither laid out nor painted:
// it stands there with the height that was measured once.
import type { Node } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'

export interface Line {
  /** Of its letters. */
  top: number
  bottom: number
  /** Of all its room, which printers go by. */
  start: number
  end: number
  /** Whether a page may begin with it. One line of a paragraph is left alone on neither side, as on paper. */
  mayBegin: boolean
}
export interface BlockSize {
  /** The size holds for this content, drawn like this. */
  node: Node
  look: string
  /** Without the room put into it for page ends. */
  height: number
  lines: readonly Line[]
  /** Where lines begin, counted from the start of the block's node; null where no words begin the line. */
  starts: Map<number, number | null>
  /** The line in which each footnote has its mark. */
  marks: readonly number[]
}

export const SPACER = 'zv-page-spacer'
export const REPEATED = 'zv-repeat-header'
/** From this many blocks on the browser's own work for a key is felt. */
export const LONG = 200
/** From this many on, even to ask the browser which of them are near costs more than a key may: then it is told. */
const HUGE = 2500
/** How far beyond the window blocks are laid out, in heights of it. */
const NEAR = 1.5
const MOST_NEAR = 400
const NEAR_MARK = 'data-near'
const HELD = /^(?:P|H[1-6]|UL|OL|BLOCKQUOTE|PRE)$/
const isHeld = (element: Element) => HELD.test(element.tagName) || element.classList.contains('tableWrapper')

export const isOwn = (element: Element) => element.classList.contains(SPACER) || element.classList.contains(REPEATED)

/** What a spacer takes, without a look at the layout, which would bring blocks back that are far away. */
export const roomOf = (spacer: HTMLElement): number =>
  spacer instanceof HTMLTableRowElement ? spacer.offsetHeight : Number.parseFloat(spacer.style.height) || 0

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

const PARAGRAPHS = 'p, h1, h2, h3, h4, h5, h6, pre'

/** Text and what stands like a letter or a block among it, each with its paragraph, but not the boxes around them. */
function* boxesOf(block: HTMLElement): Generator<readonly [DOMRect, Element | null | undefined]> {
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT
    if (isOwn(node)) return NodeFilter.FILTER_REJECT
    return node.matches('br, img, hr') ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const paragraph = node.parentElement?.closest(PARAGRAPHS)
    if (node instanceof Element) yield [node.getBoundingClientRect(), paragraph]
    else if (range) {
      range.selectNodeContents(node)
      for (const rect of range.getClientRects()) yield [rect, paragraph]
    }
  }
}

/** The least lines of a paragraph that stand together on a page. Printing has the same by itself. */
const TOGETHER = 2

/** Lines from `from` on are one paragraph, which reaches from `start` to `end`. */
function joinLines(lines: readonly Line[], from: number, { start, end }: { start: number; end: number }): void {
  for (const [index, line] of lines.entries()) {
    if (index < from) continue
    const [above, below] = [lines[index - 1], lines[index + 1]]
    line.start = index === from || !above ? start : (above.bottom + line.top) / 2
    line.end = below ? (line.bottom + below.top) / 2 : end
    line.mayBegin = index === from || (index - from >= TOGETHER && lines.length - index >= TOGETHER)
  }
}

function linesOf(block: HTMLElement, scale: number): Line[] {
  const { at } = ruler(block, scale)
  const lines: Line[] = []
  let own: Element | null | undefined
  let first = 0
  const finish = () => {
    if (first === lines.length) return
    const { top, bottom } = (own ?? block).getBoundingClientRect()
    joinLines(lines, first, { start: at(top, top), end: at(bottom, bottom) })
    first = lines.length
  }
  for (const [rect, paragraph] of boxesOf(block)) {
    if (!rect.height) continue
    const [top, bottom] = [at(rect.top, rect.top), at(rect.top, rect.bottom)]
    const last = lines.at(-1)
    // Words in several fonts make several boxes in one line.
    if (last && top < last.bottom - 2) {
      last.top = Math.min(last.top, top)
      last.bottom = Math.max(last.bottom, bottom)
      continue
    }
    if (paragraph !== own) finish()
    own = paragraph
    lines.push({ top, bottom, start: top, end: bottom, mayBegin: true })
  }
  finish()
  const { offsetHeight: height } = block
  // Without any line it is one thing, such as an embedded widget.
  return lines.length ? lines : [{ top: 0, bottom: height, start: 0, end: height, mayBegin: true }]
}

function linesOfMarks(block: HTMLElement, scale: number, lines: readonly Line[]): number[] {
  const marks = [...block.querySelectorAll('[data-note-mark] > button')]
  if (!marks.length) return []
  const { at } = ruler(block, scale)
  return marks.map((mark) => {
    const { top, bottom } = mark.getBoundingClientRect()
    const middle = at(top, (top + bottom) / 2)
    const line = lines.findIndex((one) => middle < one.bottom)
    return line < 0 ? lines.length - 1 : line
  })
}

function paddingOf(block: HTMLElement): number {
  const { paddingTop, paddingBottom, borderTopWidth, borderBottomWidth } = getComputedStyle(block)
  return [paddingTop, paddingBottom, borderTopWidth, borderBottomWidth].reduce((sum, width) => sum + (Number.parseFloat(width) || 0), 0)
}

/** Where the last line of a block ends, from its top. */
function bottomOf(block: HTMLElement): number {
  range?.selectNodeContents(block)
  return (range?.getBoundingClientRect().bottom ?? 0) - block.getBoundingClientRect().top
}

/** The first line of a list item takes its mark along to the next page. */
function outermostStart(doc: Node, position: number): number {
  const at = doc.resolve(position)
  if (at.parentOffset > 0) return position
  let { depth } = at
  while (depth > 1 && at.index(depth - 1) === 0) depth--
  return depth >= 1 ? at.before(depth) : position
}

export class BlockSizes {
  readonly #view: EditorView
  readonly #known = new WeakMap<Element, BlockSize>()
  readonly #ofNode = new WeakMap<Node, BlockSize>()
  /** Changes with everything outside the text that its lines depend on. */
  #look = ''
  #scale = 1
  #isHeld = false
  readonly #open = new Set<Element>()
  #kept: { element: HTMLElement; bottom: number } | null = null
  /** Above and below the words, by the kind of block. */
  readonly #paddings = new Map<string, number>()
  /** Laid out by our word. Left to the browser, each would cost a second look at the whole text whenever it is written in or measured. */
  #near: ReadonlySet<Element> = new Set()
  /** Of the longest texts, where nothing is left to the browser. */
  readonly #far = new WeakSet<Element>()
  #isTold = false

  constructor(view: EditorView) {
    this.#view = view
  }

  get isLong(): boolean {
    return this.#view.dom.dataset.long !== undefined
  }

  get isHuge(): boolean {
    return this.isLong && this.#view.state.doc.childCount >= HUGE
  }

  /** Before sizes are asked for. */
  look(of: string): void {
    const { dom } = this.#view
    this.#look = `${dom.offsetWidth} ${of}`
    this.#scale = dom.getBoundingClientRect().width / (dom.offsetWidth || 1) || 1
  }

  /** What was measured of a block, unless it is another one now. `room` is what stands in it for page ends. */
  of(element: HTMLElement, node: Node, room: number): BlockSize | undefined {
    const size = this.#known.get(element)
    const holds = size?.node === node && size.look === this.#look && Math.abs(element.offsetHeight - room - size.height) < 1
    return holds ? size : undefined
  }

  heightOf(element: Element): number | undefined {
    return this.#known.get(element)?.height
  }

  forget(element: Element): void {
    this.#known.delete(element)
  }

  measure(element: HTMLElement, node: Node, room: number): BlockSize {
    const height = element.getBoundingClientRect().height / this.#scale - room
    // A table ends its pages between two rows, which are looked at where that happens.
    const lines = node.type.name === 'table' ? [] : linesOf(element, this.#scale)
    const size = { node, look: this.#look, height, lines, starts: new Map(), marks: linesOfMarks(element, this.#scale, lines) }
    this.#known.set(element, size)
    this.#ofNode.set(node, size)
    if (!this.#paddings.has(element.tagName)) this.#paddings.set(element.tagName, paddingOf(element))
    return size
  }

  /** The editor may have drawn blocks anew, or into each other's elements, to make room for a page's end. They are as high as they were. */
  follow(blocks: readonly { element: HTMLElement; node: Node; room: number }[]): void {
    const moved = blocks.filter(({ element, node }) => {
      const size = this.#ofNode.get(node)
      if (!size || size.look !== this.#look || this.#known.get(element)?.node === node) return false
      this.#known.set(element, size)
      return true
    })
    if (moved.length) this.hold(moved)
  }

  /** The place in the document where a line begins. The block has to be laid out. */
  findStart(element: HTMLElement, wanted: Line): number | null {
    const own = range
    if (!own) return null
    const { at } = ruler(element, this.#scale)
    const middleOf = (text: Text, offset: number) => {
      own.setStart(text, offset)
      own.setEnd(text, Math.min(offset + 1, text.length))
      const rect = own.getClientRects()[0] ?? own.getBoundingClientRect()
      return rect.height ? at(rect.top, (rect.top + rect.bottom) / 2) : null
    }
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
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
      return outermostStart(this.#view.state.doc, this.#view.posAtDOM(text, low))
    }
    return null
  }

  /** Lays blocks out wherever they are, for as long as `run` takes. */
  open<T>(elements: readonly HTMLElement[], run: () => T): T {
    // Each change of what is laid out costs a look at the whole text.
    const closed = this.isLong ? elements.filter((element) => !this.#open.has(element) && !this.#near.has(element)) : []
    const [typed, ...more] = closed
    if (!typed || (!more.length && this.#isWritten(typed))) return run()
    const show = (value: string) => {
      for (const element of closed) element.style.contentVisibility = value || (this.#far.has(element) ? 'hidden' : '')
    }
    for (const element of closed) this.#open.add(element)
    this.#unseen(() => show('visible'))
    try {
      return run()
    } finally {
      for (const element of closed) this.#open.delete(element)
      this.#unseen(() => show(''))
    }
  }

  /** The block with the caret is always laid out. */
  #isWritten(element: HTMLElement): boolean {
    return element.contains(element.ownerDocument.getSelection()?.focusNode ?? null)
  }

  /** What the blocks take while they are not laid out. */
  hold(blocks: readonly { element: HTMLElement; room: number }[]): void {
    if (!this.isLong) return
    this.#isHeld = true
    const changed: HTMLElement[] = []
    this.#unseen(() => {
      for (const { element, room } of blocks) {
        const height = this.#known.get(element)?.height
        if (height === undefined || !isHeld(element)) continue
        // The browser adds the padding itself.
        const value = `${Math.round((height + room - (this.#paddings.get(element.tagName) ?? 0)) * 64) / 64}px`
        const before = element.style.getPropertyValue('contain-intrinsic-height')
        if (before === value) continue
        if (before && !this.#far.has(element) && !this.#near.has(element)) changed.push(element)
        element.style.setProperty('contain-intrinsic-height', value)
      }
      // The browser would keep to the height that a block had when it was last in sight; one that is shown wherever it is has none.
      for (const element of changed) element.style.contentVisibility = 'visible'
      for (const element of changed) void getComputedStyle(element).contentVisibility
      for (const element of changed) element.style.contentVisibility = ''
    })
  }

  /** A text that has grown long block by block, once all of it is measured. */
  becomeLong(blocks: () => readonly { element: HTMLElement; room: number }[]): void {
    if (this.isLong || this.#view.state.doc.childCount < LONG) return
    this.#view.dom.dataset.long = ''
    this.hold(blocks())
  }

  /**
   * While the lines of a block stay where they are, it keeps its size whatever is written in it: then a key makes the browser look at
   * this block alone. Returns whether the lines of the block that was kept so have stayed.
   */
  keepsLines(element: HTMLElement): boolean {
    return this.#kept?.element === element && this.#kept.bottom === bottomOf(element)
  }

  keep(element: HTMLElement): void {
    if (!this.isLong || this.#kept?.element === element || !/^(?:P|H[1-6])$/.test(element.tagName)) return
    this.letGo()
    const height = `${element.getBoundingClientRect().height / this.#scale}px`
    this.#kept = { element, bottom: bottomOf(element) }
    this.#unseen(() => Object.assign(element.style, { contain: 'strict', height }))
  }

  /** Before the picture, or its last line would be drawn over the next block. */
  letGrow(): void {
    if (this.#kept && this.#kept.bottom !== bottomOf(this.#kept.element)) this.letGo()
  }

  letGo(): void {
    const element = this.#kept?.element
    if (!element) return
    this.#kept = null
    this.#unseen(() => Object.assign(element.style, { contain: '', height: '' }))
  }

  #setFar(element: Element, isFar: boolean): void {
    if (!(element instanceof HTMLElement) || isFar === this.#far.has(element) || (isFar && !isHeld(element))) return
    if (isFar) this.#far.add(element)
    else this.#far.delete(element)
    element.style.contentVisibility = isFar ? 'hidden' : ''
  }

  /** All but what is near, in the longest texts. `isGrowing`: what comes now is far, wherever the view is. */
  hideFar(isGrowing = false): void {
    const { dom } = this.#view
    if (!this.isHuge && !(isGrowing && this.isLong)) return
    this.#isTold = true
    this.#setNear(isGrowing && this.#near.size ? this.#near : new Set(this.#findNear()))
    this.#unseen(() => {
      for (const element of dom.children) this.#setFar(element, !this.#near.has(element))
    })
  }

  /** After each move of the view or of the caret. */
  showNear(): void {
    if (!this.isLong) return
    if (this.isHuge && !this.#isTold) this.hideFar()
    else this.#setNear(new Set(this.#findNear()))
  }

  #setNear(near: ReadonlySet<Element>): void {
    const before = this.#near
    const come = [...near].filter((element) => !before.has(element))
    const gone = [...before].filter((element) => !near.has(element))
    this.#near = near
    if (!come.length && !gone.length) return
    this.#unseen(() => {
      for (const element of gone) element.removeAttribute(NEAR_MARK)
      for (const element of come) if (isHeld(element)) element.setAttribute(NEAR_MARK, '')
      if (!this.#isTold) return
      for (const element of gone) this.#setFar(element, true)
      for (const element of come) this.#setFar(element, false)
    })
  }

  #findNear(): Element[] {
    const { dom, state, docView } = this.#view as EditorView & { docView?: { domFromPos(at: number): { node: globalThis.Node } } }
    const { children } = dom
    const found: Element[] = []
    // The caret can be far from the view, and must be there for the next key.
    for (const at of [state.selection.anchor, state.selection.head]) {
      let block = docView?.domFromPos(at).node
      while (block?.parentNode && block.parentNode !== dom) block = block.parentNode
      if (!(block instanceof Element) || block.parentNode !== dom) continue
      for (const one of [block.previousElementSibling, block, block.nextElementSibling]) if (one) found.push(one)
    }
    const { top } = dom.getBoundingClientRect()
    const beyond = NEAR * innerHeight
    const start = (-top - beyond) / this.#scale
    const end = (innerHeight - top + beyond) / this.#scale
    const topOf = (at: number) => (children[at] as HTMLElement | undefined)?.offsetTop ?? 0
    let [low, high] = [0, children.length - 1]
    while (low < high) {
      const half = (low + high + 1) >> 1
      if (topOf(half) <= start) low = half
      else high = half - 1
    }
    for (let at = low; at < children.length && at - low < MOST_NEAR && topOf(at) < end; at++) found.push(children[at] as Element)
    return found
  }

  /** From here on the browser itself remembers how high each was. */
  release(): void {
    this.#setNear(new Set())
    if (this.#isTold) {
      this.#isTold = false
      this.#unseen(() => {
        for (const element of this.#view.dom.children) this.#setFar(element, false)
      })
    }
    if (!this.#isHeld) return
    this.#isHeld = false
    this.#unseen(() => {
      for (const element of this.#view.dom.children)
        if (element instanceof HTMLElement && element.style.containIntrinsicHeight) element.style.containIntrinsicHeight = ''
    })
  }

  /** The editor takes a changed style for something that was typed, so it looks away. */
  #unseen(run: () => void): void {
    const { domObserver } = this.#view as unknown as { domObserver?: { stop(): void; start(): void } }
    domObserver?.stop()
    try {
      run()
    } finally {
      domObserver?.start()
    }
  }
}
