// Lays a running text out on pages: room is put in wherever a page ends. The document itself does not change.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as DocumentNode } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { DecorationSet, type EditorView } from '@tiptap/pm/view'
import { hearCaret } from '../../lib/richText/heardCaret.ts'
import { BlockSizes, LONG } from './blockSizes.ts'
import { NoteRoom } from './noteRoom.ts'
import {
  blocksIn,
  firstChange,
  keepsLayout,
  type Laid,
  layoutPages,
  type PagesPart,
  type PaginationSettings,
  type Whole,
  withHeadings,
} from './pageBreaks.ts'

const settingsOf = new WeakMap<Editor, PaginationSettings>()
const drawn = new WeakMap<Editor, Pages>()
const watchers = new WeakMap<Editor, Set<() => void>>()
const key = new PluginKey<PageEnds>('pagePagination')
/** Pages behind those in sight wait until the typing rests. */
const REST_MS = 300
/** Somebody else may type without a rest, far above. */
const LONGEST_WAIT_MS = 2000
const MOST_TRIES = 3

export function getPaginationSettings(editor: Editor): PaginationSettings {
  let settings = settingsOf.get(editor)
  if (!settings) {
    settings = { enabled: false, pageContentPx: 0, gapPx: 0, mTop: 0, mBottom: 0, onPages: null }
    settingsOf.set(editor, settings)
  }
  return settings
}

export function setPaginationSettings(editor: Editor, patch: Partial<PaginationSettings>) {
  Object.assign(getPaginationSettings(editor), patch)
  drawn.get(editor)?.layOutAnew()
}

/** The page, from 1 on, that a place of the text stands on. Null where there are no pages, or not all of them yet. */
export const pageFinder = (editor: Editor): ((position: number) => number) | null => drawn.get(editor)?.finder() ?? null

/** Until it is told that all of a long text is there, it lays out no pages. */
export const fillPages = (editor: Editor, isFilling: boolean): void => drawn.get(editor)?.fill(isFilling)

/** `run` hears when the pages have been laid out anew. */
export function watchPages(editor: Editor, run: () => void): () => void {
  const all = watchers.get(editor) ?? new Set()
  watchers.set(editor, all.add(run))
  return () => void all.delete(run)
}

/** The library goes through all page ends again for each block of the text. Here each finds its own at once. */
function asSource(set: DecorationSet): DecorationSet {
  if (set === DecorationSet.empty) return set
  const { children } = set as unknown as { children: readonly (number | DecorationSet)[] }
  const inside = new Map<unknown, unknown>()
  for (let at = 0; at < children.length; at += 3) inside.set(children[at], children[at + 2])
  // Every one is a widget, so that none reaches into a block from outside.
  const forChild = (offset: number, node: DocumentNode) => (node.isLeaf ? undefined : inside.get(offset)) ?? DecorationSet.empty
  return Object.create(set, { forChild: { value: forChild } }) as DecorationSet
}

interface PageEnds {
  set: DecorationSet
  source: DecorationSet
  /** Came long at one go, opened or pasted: its first picture must not wait for hundreds of pages. */
  cameLong: boolean
}
const pageEnds = (set: DecorationSet, cameLong: boolean): PageEnds => ({ set, source: asSource(set), cameLong })
const comesLong = (doc: DocumentNode, before = 0) => doc.childCount - before >= LONG

/** Keeps the pages of one drawn text. */
class Pages {
  readonly #view: EditorView
  readonly #settings: PaginationSettings
  readonly #sizes: BlockSizes
  readonly #notes: NoteRoom
  readonly #observer: ResizeObserver
  #laid: Laid | null = null
  #whole: Whole | null = null
  #frame = 0
  #later: ReturnType<typeof setTimeout> | undefined
  #typedAt = Number.NEGATIVE_INFINITY
  /** The size that the text has with its pages, so that only other changes of it are looked into. Null until they are drawn. */
  #expected: string | null = ''
  #width = 0
  #fonts = 0
  /** Since when pages wait to be laid out. */
  #waitingSince = Number.POSITIVE_INFINITY
  #failed = 0
  /** This slice. */
  #startedAt = 0
  /** Its size has changed since something was typed. */
  #hasGrown = false
  /**
   * The view moved between two slices of the first layout: blocks that came into sight may have changed their height under those already
   * laid out. Later all are known.
   */
  #isStirred = false
  /** While a long text comes in piece by piece, its pages wait for all of it. */
  #isFilling = false
  readonly #onLaid: () => void

  constructor(view: EditorView, settings: PaginationSettings, onLaid: () => void) {
    this.#onLaid = onLaid
    this.#view = view
    this.#settings = settings
    this.#sizes = new BlockSizes(view)
    this.#notes = new NoteRoom(view.dom)
    this.#observer = new ResizeObserver(() => {
      const isAsWide = view.dom.offsetWidth === this.#width
      if (this.#expected === null && isAsWide) this.#expected = this.#size()
      else if (this.#size() === this.#expected) return
      // It has grown by what was typed, and is about to be laid out from there on.
      else if (isAsWide && this.#sizes.isLong && this.#laid && this.#laid.doc !== view.state.doc) this.#hasGrown = true
      else this.layOutAnew()
    })
    this.#observer.observe(view.dom)
    document.fonts?.addEventListener('loadingdone', this.#onFonts)
    view.dom.addEventListener('load', this.#onPicture, true)
    document.addEventListener('scroll', this.#onScroll, { capture: true, passive: true })
    this.layOutAnew()
  }

  end(): void {
    cancelAnimationFrame(this.#frame)
    clearTimeout(this.#later)
    this.#observer.disconnect()
    document.fonts?.removeEventListener('loadingdone', this.#onFonts)
    this.#view.dom.removeEventListener('load', this.#onPicture, true)
    document.removeEventListener('scroll', this.#onScroll, true)
  }

  readonly layOutAnew = (): void => {
    this.#laid = null
    this.#whole = null
    this.#soon()
  }

  /** What was measured while all of it was laid out says how high the blocks are that no longer are. */
  afterGrowth(): void {
    this.#sizes.hold([...blocksIn(this.#view)])
    this.#laid = null
    this.#whole = null
    // The picture with the last of it is work enough.
    this.#soon(true)
  }

  afterTyping(): void {
    this.#typedAt = performance.now()
    this.#soon(this.#sizes.isLong)
  }

  fill(isFilling: boolean): void {
    this.#isFilling = isFilling
    if (!isFilling) this.afterGrowth()
  }

  /** `added`: so many blocks more than before. */
  showNear(added: number): void {
    if (!this.#settings.enabled) return
    if (added >= LONG) this.#sizes.hideFar(this.#isFilling)
    else if (!this.#isFilling) this.#sizes.showNear()
  }
  readonly #onScroll = ({ target }: Event) => {
    if (!(target instanceof Node && target.contains(this.#view.dom))) return
    if (this.#laid?.next && !this.#whole) this.#isStirred = true
    this.showNear(0)
  }

  readonly #onFonts = () => {
    this.#fonts++
    this.#notes.forget()
    this.layOutAnew()
  }

  /** Nothing else says that a block is higher now, far from the view or while the text has its pages drawn. */
  readonly #onPicture = ({ target }: Event) => {
    let block = target instanceof HTMLImageElement ? (target as HTMLElement) : null
    while (block?.parentElement && block.parentElement !== this.#view.dom) block = block.parentElement
    if (!block) return
    this.#sizes.forget(block)
    this.layOutAnew()
  }

  finder(): ((position: number) => number) | null {
    const laid = this.#laid
    if (!laid || laid.next !== null) return null
    const starts: number[] = []
    let position = 0
    let next = 0
    laid.doc.forEach((block, _, index) => {
      for (; laid.breaks[next]?.child === index; next++) starts.push(position + (laid.breaks[next]?.offset ?? 0))
      position += block.nodeSize
    })
    return (at) => 1 + starts.filter((start) => start <= at).length
  }

  /** Of the words themselves: the room around them grows and shrinks with the number of pages. */
  #size(): string {
    const { offsetWidth, lastElementChild: last } = this.#view.dom
    return `${offsetWidth} ${last instanceof HTMLElement ? last.offsetTop + last.offsetHeight : 0}`
  }

  /** Behind the next picture, what was typed is seen before the pages of a long text are looked at. */
  #soon(isBehindPicture = false): void {
    clearTimeout(this.#later)
    cancelAnimationFrame(this.#frame)
    if (this.#isFilling) return
    const run = () => {
      if (this.#view.isDestroyed || !this.#view.dom.isConnected) return
      this.#startedAt = performance.now()
      try {
        this.#layOut()
        this.#failed = 0
      } catch {
        // The text was changing under the measurement.
        this.#laid = null
        this.#whole = null
        if (++this.#failed < MOST_TRIES) this.#goOn()
      }
    }
    this.#frame = requestAnimationFrame(() => {
      if (!isBehindPicture) return run()
      this.#sizes.letGrow()
      this.#later = setTimeout(run)
    })
  }

  #layOut(): void {
    const { state } = this.#view
    const { enabled, pageContentPx, onPages, look = '' } = this.#settings
    if (!enabled || pageContentPx <= 0) {
      this.#sizes.letGo()
      this.#sizes.release()
      this.#laid = null
      onPages?.(1)
      this.#onLaid()
      if (key.getState(state)?.set !== DecorationSet.empty) this.#show(DecorationSet.empty)
      return
    }
    this.#sizes.look(`${look} ${this.#fonts}`)
    this.#sizes.showNear()
    this.#width = this.#view.dom.offsetWidth
    const hasGrown = this.#hasGrown
    this.#hasGrown = false
    const laid = this.#laid
    if (laid && laid.doc !== state.doc && keepsLayout(this.#view, laid, this.#sizes)) {
      // Then by something else than the words.
      if (hasGrown) {
        this.layOutAnew()
        return
      }
      const child = firstChange(laid.doc, state.doc)
      // The words that begin a page within the block may have moved in it.
      if (laid.breaks.some((one) => one.child === child && one.offset > 0)) this.#whole = null
      laid.doc = state.doc
      if (laid.next !== null) this.#goOn()
      else if (this.#whole) this.#whole.doc = state.doc
      return
    }
    this.#sizes.letGo()
    const changed = laid ? (laid.doc === state.doc ? state.doc.childCount : firstChange(laid.doc, state.doc)) : 0
    const first = withHeadings(state.doc, Math.min(changed, laid?.next ?? changed))
    const known = (laid?.breaks ?? []).filter(({ child }) => child < first)
    const part = layoutPages(this.#view, this.#sizes, this.#settings, {
      first,
      known,
      pace: this.#restLeft() > 0 ? 'typing' : 'resting',
      notes: this.#notes,
      whole: this.#whole,
    })
    this.#laid = { doc: state.doc, breaks: part.breaks, next: part.next }
    if (part.next === null) this.#whole = { doc: state.doc, breaks: part.breaks, shown: state.doc.childCount, end: part.end }
    else if (this.#whole) this.#whole.shown = Math.min(this.#whole.shown, state.doc.childCount - part.next)
    const later = this.#place(part)
    onPages?.(part.breaks.length + 1 + (part.next === null ? 0 : later || Math.ceil(part.rest / pageContentPx)))
    if (part.next !== null) this.#goOn()
    else {
      this.#waitingSince = Number.POSITIVE_INFINITY
      this.#onLaid()
      this.#sizes.becomeLong(() => [...blocksIn(this.#view)])
      if (this.#isStirred) {
        this.#isStirred = false
        this.layOutAnew()
      }
    }
    // Asked for now, it would have the browser lay out all of the text once more.
    this.#expected = null
    setTimeout(() => {
      if (!this.#view.isDestroyed) this.#expected ??= this.#size()
    })
  }

  #restLeft(): number {
    return Math.max(0, Math.min(this.#typedAt + REST_MS, this.#waitingSince + LONGEST_WAIT_MS) - performance.now())
  }

  #goOn(): void {
    this.#waitingSince = Math.min(this.#waitingSince, performance.now())
    // In the longest texts there is as much time for everything else between two slices as one takes.
    const took = this.#sizes.isHuge ? performance.now() - this.#startedAt : 0
    this.#later = setTimeout(() => this.#soon(), Math.max(this.#restLeft(), took))
  }

  /** Puts the room for page ends into that part of the text. Returns how many pages end behind it. */
  #place({ decorations, from, to, next, joins }: PagesPart): number {
    const { state } = this.#view
    const before = key.getState(state)?.set ?? DecorationSet.empty
    const end = next === null && !joins ? Number.POSITIVE_INFINITY : to
    const old = before.find(from).filter((one) => one.from >= from)
    const gone = old.filter((one) => one.from < end)
    const nameOf = (one: { from: number; spec: { key?: string } }) => `${one.from} ${one.spec.key}`
    if (gone.map(nameOf).sort().join() !== decorations.map(nameOf).sort().join()) {
      this.#show(before.remove(gone).add(state.doc, [...decorations]))
      this.#sizes.follow([...blocksIn(this.#view)])
    }
    return old.filter((one) => one.from >= end && !/^head/.test(one.spec.key)).length
  }

  #show(set: DecorationSet): void {
    hearCaret(this.#view)
    this.#view.dispatch(this.#view.state.tr.setMeta(key, set).setMeta('addToHistory', false))
  }
}

export const pagePagination = Extension.create({
  name: 'pagePagination',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin<PageEnds>({
        key,
        state: {
          init: (_config, { doc }) => pageEnds(DecorationSet.empty, comesLong(doc)),
          apply(transaction, before) {
            const laid = transaction.getMeta(key) as DecorationSet | undefined
            if (laid) return pageEnds(laid, before.cameLong)
            if (!transaction.docChanged) return before
            const cameLong = before.cameLong || comesLong(transaction.doc, transaction.before.childCount)
            return pageEnds(before.set.map(transaction.mapping, transaction.doc), cameLong)
          },
        },
        props: {
          decorations: (state) => key.getState(state)?.source,
          // The editor sets them before it draws the text and asks where the caret stands.
          attributes: (state) => (key.getState(state)?.cameLong ? { 'data-long': '' } : undefined) as Record<string, string>,
        },
        view(view) {
          const pages = new Pages(view, getPaginationSettings(editor), () => {
            for (const run of watchers.get(editor) ?? []) run()
          })
          drawn.set(editor, pages)
          return {
            update(_view, before) {
              const { doc, selection } = view.state
              if (before.doc !== doc || !before.selection.eq(selection)) pages.showNear(doc.childCount - before.doc.childCount)
              if (before.doc === doc) return
              if (key.getState(view.state)?.cameLong && !key.getState(before)?.cameLong) pages.afterGrowth()
              else pages.afterTyping()
            },
            destroy() {
              pages.end()
              drawn.delete(editor)
            },
          }
        },
      }),
    ]
  },
})
