// One open deck: the slide that is shown, what is selected on it, and every earlier state. Every change goes through `changeDeck`,
// which is the one place that knows whether the deck may be changed.
import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type { SearchOptions } from '../../../../shared/findText.ts'
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { withGroups } from '../../../../shared/slides/arrange.ts'
import { resolveTheme } from '../../../../shared/slides/themes.ts'
import {
  type ShapeName,
  SLIDE_H,
  SLIDE_W,
  type Slide,
  type SlideDeck,
  type SlideElement,
  type SlideTheme,
} from '../../../../shared/slides/types.ts'
import { EditHistory } from '../../editorKit/index.ts'
import { chosenAmong, type ElementHost } from '../../elements/index.ts'
import type { LivePeople } from '../../lib/documents/liveEditing.ts'

export type Tool = 'select' | 'text' | 'line' | ShapeName

export interface SlidesState {
  deck: SlideDeck
  index: number
  selected: ReadonlySet<string>
  tool: Tool
  notice: string | null
  find: { replace: boolean } | null
  search: { query: string; options: SearchOptions; current: string } | null
  dialog: { id: string; elementId?: string } | null
  panels: readonly string[]
  /** Beside the slide. */
  pane: string | null
  isPresenting: boolean
  canUndo: boolean
  canRedo: boolean
}

export interface Step {
  deck: SlideDeck
  index: number
  selected: ReadonlySet<string>
}

const NOBODY: ReadonlySet<string> = new Set()

export interface SessionOptions {
  readOnly: boolean
  /** The deck of one saved slide: none can be added or taken away. */
  singleSlide?: boolean
  /** The slide that is shown first. */
  index?: number
  onChange: (deck: SlideDeck) => void
  /** Of a deck that others write in too. */
  history?: EditHistory<Step> | undefined
}
type Changes = Partial<Omit<SlidesState, 'deck'>> & {
  /** Changes of one run, such as the letters of a name, are one step. */
  run?: string
}

/** `pageId`: for an answer that comes later, when another slide may be shown. */
type SlideChanges = Changes & { pageId?: string | undefined }

export class SlidesSession implements ElementHost {
  readonly store: StoreApi<SlidesState>
  readonly readOnly: boolean
  readonly singleSlide: boolean
  /** What takes the keys while nothing is typed. */
  readonly stage: { current: HTMLElement | null } = { current: null }
  /** The slides beside it. */
  readonly list: { current: HTMLOListElement | null } = { current: null }
  /** Who else has it open, when it is a shared one. */
  people: LivePeople | undefined
  readonly #onChange: (deck: SlideDeck) => void
  readonly #history: EditHistory<Step>
  #noticeTimer: ReturnType<typeof setTimeout> | undefined
  #isOver = false

  constructor(deck: SlideDeck, { readOnly, singleSlide = false, index = 0, onChange, history = new EditHistory() }: SessionOptions) {
    this.#history = history
    this.readOnly = readOnly
    this.singleSlide = singleSlide
    this.#onChange = onChange
    this.store = createStore<SlidesState>(() => ({
      deck,
      index: Math.max(0, Math.min(index, deck.slides.length - 1)),
      selected: NOBODY,
      tool: 'select',
      notice: null,
      find: null,
      search: null,
      dialog: null,
      panels: [],
      pane: null,
      isPresenting: false,
      canUndo: history.canUndo,
      canRedo: history.canRedo,
    }))
  }

  get memory(): EditHistory<Step> {
    return this.#history
  }
  get state(): SlidesState {
    return this.store.getState()
  }
  get slide(): Slide | undefined {
    return slideOf(this.state)
  }
  get theme(): SlideTheme {
    return resolveTheme(this.state.deck.theme)
  }
  get size(): { w: number; h: number } {
    return this.state.deck.size ?? { w: SLIDE_W, h: SLIDE_H }
  }
  get pageId(): string | undefined {
    return this.slide?.id
  }
  get elements(): readonly SlideElement[] {
    return this.slide?.elements ?? NONE
  }
  get selected(): ReadonlySet<string> {
    return this.state.selected
  }
  get chosen(): readonly SlideElement[] {
    return chosenOf(this.state)
  }
  /** When exactly one is selected. */
  get single(): SlideElement | undefined {
    return singleOf(this.state)
  }

  #take(deck: SlideDeck, part: Partial<SlidesState>): void {
    this.store.setState((before) => {
      const { index, selected } = { ...before, ...part }
      const at = Math.max(0, Math.min(index, deck.slides.length - 1))
      const there = new Set(deck.slides[at]?.elements.map(({ id }) => id))
      const kept = [...selected].filter((id) => there.has(id))
      return {
        ...part,
        deck,
        index: at,
        selected: kept.length === selected.size ? selected : new Set(kept),
        canUndo: this.#history.canUndo,
        canRedo: this.#history.canRedo,
      }
    })
  }

  changeDeck(next: SlideDeck, { run, ...part }: Changes = {}): boolean {
    // An answer that comes after the editor was left would write over what another one has saved since.
    if (this.readOnly || this.#isOver || next === this.state.deck) return false
    this.#history.record(this.#step, run)
    this.#take(next, part)
    this.#onChange(next)
    return true
  }

  /** What others have changed meanwhile; no step of one's own. The same slide stays open, wherever it stands now. */
  takeIn(deck: SlideDeck): void {
    const { index } = this.state
    const at = deck.slides.findIndex(({ id }) => id === this.slide?.id)
    this.#take(deck, { index: at < 0 ? index : at })
  }

  /** The same for a stored deck. Undo takes back only what was done here. */
  takeStored(next: SlideDeck): void {
    const { deck } = this.state
    this.#history.takeIn((step) => ({ ...step, deck: mergeBodies(deck, step.deck, next) }))
    this.takeIn(next)
  }

  changeSlide(change: (slide: Slide) => Slide, { pageId, ...options }: SlideChanges = {}): boolean {
    const { deck, index } = this.state
    const at = pageId === undefined ? index : deck.slides.findIndex((one) => one.id === pageId)
    const before = deck.slides[at]
    const after = before && change(before)
    return !!after && after !== before && this.changeDeck({ ...deck, slides: deck.slides.with(at, after) }, options)
  }
  changeElements(change: (elements: SlideElement[]) => SlideElement[], options?: SlideChanges): boolean {
    return this.changeSlide((slide) => ({ ...slide, elements: change(slide.elements) }), options)
  }
  /** Copies of a slide hold elements with the same ids. */
  changeElement(id: string, change: (element: SlideElement) => SlideElement, options?: SlideChanges): boolean {
    return this.changeSlide((slide) => {
      const before = slide.elements.find((element) => element.id === id)
      const after = before && change(before)
      if (!after || after === before) return slide
      return { ...slide, elements: slide.elements.map((element) => (element === before ? after : element)) }
    }, options)
  }
  endRun(): void {
    this.#history.endRun()
  }

  get #step(): Step {
    const { deck, index, selected } = this.state
    return { deck, index, selected }
  }
  #travel(step: Step | undefined): void {
    if (!step) return
    this.#take(step.deck, { index: step.index, selected: step.selected })
    this.#onChange(step.deck)
  }
  readonly undo = (): void => {
    this.settle()
    if (!this.readOnly) this.#travel(this.#history.undo(this.#step))
  }
  readonly redo = (): void => {
    this.settle()
    if (!this.readOnly) this.#travel(this.#history.redo(this.#step))
  }

  goTo(index: number): void {
    const { deck, index: now } = this.state
    const at = Math.max(0, Math.min(index, deck.slides.length - 1))
    if (at !== now) this.store.setState({ index: at, selected: NOBODY })
  }

  /** With a group all of it; `additive` adds, or takes away what was selected. */
  select(ids: readonly string[], additive = false): void {
    const elements = this.slide?.elements ?? []
    const wanted = withGroups(elements, new Set(ids))
    this.store.setState(({ selected }) => {
      if (!additive) return { selected: wanted }
      const next = new Set(selected)
      const isOff = [...wanted].every((id) => next.has(id))
      for (const id of wanted) {
        if (isOff) next.delete(id)
        else next.add(id)
      }
      return { selected: next }
    })
  }

  /** Menus and strips leave the caret where it is, and what is being typed is written only as its field is left. */
  settle(): void {
    const { activeElement } = document
    if (activeElement instanceof HTMLTextAreaElement && this.stage.current?.contains(activeElement)) this.focus()
  }
  endTool(): void {
    this.store.setState({ tool: 'select' })
  }
  refresh(): void {
    this.store.setState({})
  }
  focus(): void {
    this.stage.current?.focus({ preventScroll: true })
  }
  tell(notice: string | null, milliseconds = 8000): void {
    clearTimeout(this.#noticeTimer)
    this.store.setState({ notice })
    if (notice) this.#noticeTimer = setTimeout(() => this.store.setState({ notice: null }), milliseconds)
  }
  openDialog(id: string, elementId?: string): void {
    this.store.setState({ dialog: { id, ...(elementId && { elementId }) } })
  }
  closeDialog(): void {
    this.store.setState({ dialog: null })
  }
  togglePanel(id: string): void {
    this.store.setState(({ panels }) => ({ panels: panels.includes(id) ? panels.filter((one) => one !== id) : [...panels, id] }))
  }
  end(): void {
    this.#isOver = true
    clearTimeout(this.#noticeTimer)
  }
}

export const slideOf = ({ deck, index }: Pick<SlidesState, 'deck' | 'index'>): Slide | undefined => deck.slides[index]

const NONE: readonly SlideElement[] = []
export const chosenOf = (state: Pick<SlidesState, 'deck' | 'index' | 'selected'>): readonly SlideElement[] =>
  chosenAmong(slideOf(state)?.elements ?? NONE, state.selected)
export function singleOf(state: Pick<SlidesState, 'deck' | 'index' | 'selected'>): SlideElement | undefined {
  const chosen = chosenOf(state)
  return chosen.length === 1 ? chosen[0] : undefined
}

const Session = createContext<SlidesSession | null>(null)
export const SlidesSessionProvider = Session.Provider
export function useSlidesSession(): SlidesSession {
  const session = useContext(Session)
  if (!session) throw new Error('This stands outside a slides editor.')
  return session
}
export const useSlides = <T>(selector: (state: SlidesState) => T): T => useStore(useSlidesSession().store, selector)
export const useTheme = (): SlideTheme => resolveTheme(useSlides(({ deck }) => deck.theme))
