// One open deck: the slide that is shown, what is selected on it, and every earlier state. Every change goes through `changeDeck`,
// which is the one place that knows whether the deck may be changed.
import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { mergeStep } from '../../../../shared/liveDocuments/mergeStored.ts'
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
import { chosenAmong, ElementSession, type ElementState, emptyElementState, onlyOne } from '../../elements/index.ts'
import type { LivePeople } from '../../lib/documents/liveEditing.ts'

export type Tool = 'select' | 'text' | 'line' | ShapeName

export interface SlidesState extends ElementState {
  deck: SlideDeck
  index: number
  tool: Tool
  isPresenting: boolean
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

export class SlidesSession extends ElementSession<SlidesState, Step> {
  readonly store: StoreApi<SlidesState>
  readonly singleSlide: boolean
  /** The slides beside it. */
  readonly list: { current: HTMLOListElement | null } = { current: null }
  /** Who else has it open, when it is a shared one. */
  people: LivePeople | undefined
  readonly #onChange: (deck: SlideDeck) => void

  constructor(deck: SlideDeck, { readOnly, singleSlide = false, index = 0, onChange, history = new EditHistory() }: SessionOptions) {
    super(readOnly, history)
    this.singleSlide = singleSlide
    this.#onChange = onChange
    this.store = createStore<SlidesState>(() => ({
      ...emptyElementState(history),
      deck,
      index: Math.max(0, Math.min(index, deck.slides.length - 1)),
      tool: 'select',
      isPresenting: false,
    }))
  }

  get memory(): EditHistory<Step> {
    return this.history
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
  get all(): readonly SlideElement[] {
    return this.state.deck.slides.flatMap(({ elements }) => elements)
  }
  get chosen(): readonly SlideElement[] {
    return chosenOf(this.state)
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
        canUndo: this.history.canUndo,
        canRedo: this.history.canRedo,
      }
    })
  }

  changeDeck(next: SlideDeck, { run, ...part }: Changes = {}): boolean {
    if (this.readOnly || this.isOver || next === this.state.deck) return false
    this.history.record(this.step, run)
    this.#take(next, part)
    this.#onChange(next)
    return true
  }

  /** What others have changed meanwhile; no step of one's own. The same slide stays open, wherever it stands now. */
  takeIn(deck: SlideDeck): void {
    const { index } = this.state
    const at = deck.slides.findIndex(({ id }) => id === this.slide?.id)
    this.takeFromOthers(() => this.#take(deck, { index: at < 0 ? index : at }))
  }

  /** The same for a stored deck. Undo takes back only what was done here. */
  takeStored(next: SlideDeck): void {
    const carry = (shown: Step, step: Step, now: Step) => ({ ...step, deck: mergeStep(shown.deck, step.deck, now.deck) })
    this.history.takeIn(this.step, { ...this.step, deck: next }, carry)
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
    return this.changeSlide((slide) => {
      const { title, bullets, ...rest } = slide
      const elements = change(slide.elements)
      // Without any, those of the first format would be shown again.
      return elements.length ? { ...slide, elements } : { ...rest, elements }
    }, options)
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
  changeAll(change: (element: SlideElement) => SlideElement): boolean {
    const { deck } = this.state
    const slides = deck.slides.map((slide) => {
      const elements = slide.elements.map(change)
      return elements.some((element, at) => element !== slide.elements[at]) ? { ...slide, elements } : slide
    })
    return slides.some((slide, at) => slide !== deck.slides[at]) && this.changeDeck({ ...deck, slides })
  }
  amendElement(id: string, change: (element: SlideElement) => SlideElement): void {
    const { deck, index } = this.state
    const slide = deck.slides[index]
    if (this.readOnly || this.isOver || !slide) return
    const elements = slide.elements.map((element) => (element.id === id ? change(element) : element))
    this.#take({ ...deck, slides: deck.slides.with(index, { ...slide, elements }) }, {})
    this.#onChange(this.state.deck)
  }

  protected get step(): Step {
    const { deck, index, selected } = this.state
    return { deck, index, selected }
  }
  protected travel({ deck, index, selected }: Step): void {
    this.#take(deck, { index, selected })
    this.#onChange(deck)
  }

  goTo(index: number): void {
    const { deck, index: now } = this.state
    const at = Math.max(0, Math.min(index, deck.slides.length - 1))
    if (at !== now) this.store.setState({ index: at, selected: NOBODY })
  }

  endTool(): void {
    this.store.setState({ tool: 'select' })
  }
}

export const slideOf = ({ deck, index }: Pick<SlidesState, 'deck' | 'index'>): Slide | undefined => deck.slides[index]

const NONE: readonly SlideElement[] = []
export const chosenOf = (state: Pick<SlidesState, 'deck' | 'index' | 'selected'>): readonly SlideElement[] =>
  chosenAmong(slideOf(state)?.elements ?? NONE, state.selected)
export function singleOf(state: Pick<SlidesState, 'deck' | 'index' | 'selected'>): SlideElement | undefined {
  return onlyOne(chosenOf(state))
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
