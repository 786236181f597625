// One open design: the page or master on the canvas, what is selected there, and every earlier state. Every change goes through
// `changeDesign`, which lays the stories out anew, so that what is shown, saved and printed are the same lines.

import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { allElements, changeEverywhere, changeShown, goToPage, openAtChange, shownOf } from '../../../../shared/design/changes.ts'
import { resolveFootnoteMarkers } from '../../../../shared/design/flow/notes.ts'
import { measureAhead, reflowStories, storyFrames, storyParagraphs } from '../../../../shared/design/flow/reflow.ts'
import type { FlowParagraph, Measure } from '../../../../shared/design/flow/types.ts'
import { onOpenLayer } from '../../../../shared/design/layers.ts'
import { replaceStoryRange } from '../../../../shared/design/story/edits.ts'
import { followStory } from '../../../../shared/design/story/follow.ts'
import { caretAt, type StoryPosition, type StorySelection } from '../../../../shared/design/story/places.ts'
import { type DesignText, storyNotes } from '../../../../shared/design/text.ts'
import { DESIGN_CANVAS_THEME } from '../../../../shared/design/theme.ts'
import { addToStory, isTextFrame, storyIdOf, withoutLooseStories } from '../../../../shared/design/threads.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import { mergeStep } from '../../../../shared/liveDocuments/mergeStored.ts'
import { type BrandKit, DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import type { ShapeName, SlideElement } from '../../../../shared/slides/types.ts'
import { EditHistory } from '../../editorKit/index.ts'
import { chosenAmong, type ElementChanges, ElementSession, type ElementState, emptyElementState, onlyOne } from '../../elements/index.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { loadFonts } from '../fonts.ts'
import { isTemplateText } from '../hub/templates.ts'
import { textMeasure } from '../measure.ts'

export type DesignTool = 'select' | 'text' | 'line' | ShapeName

export interface StoryEditing {
  storyId: string
  selection: StorySelection
}

export interface DesignState extends ElementState {
  design: DesignBody
  tool: DesignTool
  /** It stays after something was placed. */
  keepsTool: boolean
  /** What takes a while: "Generating image…". */
  busy: string | null
  /** A story that is typed into where it stands. */
  story: StoryEditing | null
  /** A story that looks for its next frame. */
  linking: string | null
  showsGuides: boolean
  /** Of the page; without one it fits the room. */
  zoom: number | null
}

export interface Step {
  design: DesignBody
  selected: ReadonlySet<string>
  story: StoryEditing | null
}

export interface DesignMemory {
  design: DesignBody
  history: EditHistory<Step>
}

const NOBODY: ReadonlySet<string> = new Set()
const NO_STORY: DesignText = { blocks: [] }
const [LEAST_ZOOM, MOST_ZOOM] = [0.1, 8]
/** Lines are told once the others have stopped typing for a moment. */
const LINES_AFTER_MS = 400
const PANE_KEY = 'ombrix.design.sidePane'

type Changes = Partial<Omit<DesignState, 'design'>> & {
  /** Changes of one run, such as the letters of a word, are one step. */
  run?: string | undefined
}
export interface DesignSessionOptions {
  readOnly: boolean
  onChange: (design: DesignBody) => void
  /** Of a design that others change too. */
  history?: EditHistory<Step> | undefined
}

/** `next` with the same page or master open, wherever it stands there. */
function openLike({ pages, activePage, editingMasterId }: DesignBody, next: DesignBody): DesignBody {
  const at = next.pages.findIndex(({ id }) => id === pages[activePage]?.id)
  const opened = goToPage({ ...next, activePage: -1, editingMasterId: null }, Math.max(0, at))
  const isMasterThere = next.masters?.some(({ id }) => id === editingMasterId)
  return isMasterThere ? { ...opened, editingMasterId } : opened
}

export class DesignSession extends ElementSession<DesignState, Step> {
  readonly store: StoreApi<DesignState>
  readonly theme = DESIGN_CANVAS_THEME
  kit: BrandKit = DEFAULT_BRAND_KIT
  readonly #change: (design: DesignBody) => void
  /** A shared document tells at once of what was written here, too. */
  #isWriting = false
  #linesTimer: ReturnType<typeof setTimeout> | undefined
  /** Stories whose lines were told already: on a machine with other fonts they are others, and two would correct each other for ever. */
  #told: DesignBody['stories']
  readonly #fonts = new Set<string>()
  #isMeasuring = false
  /** What the lines were last made with. */
  #laidOut: { kit: BrandKit; measure: Measure } | null = null
  #paragraphs = new WeakMap<DesignBody, Map<string, readonly FlowParagraph[]>>()
  /** Lines that nobody has changed are only stored when there were none. */
  #isUnsaved: boolean

  constructor(design: DesignBody, { readOnly, onChange, history = new EditHistory() }: DesignSessionOptions) {
    super(readOnly, history)
    this.#change = onChange
    this.#isUnsaved = Object.keys(design.stories ?? {}).some((id) => storyFrames(design, id).some(({ element }) => !element.flowLines))
    const pane = readStored(PANE_KEY)
    this.store = createStore<DesignState>(() => ({
      ...emptyElementState(history),
      design,
      tool: 'select',
      keepsTool: false,
      busy: null,
      pane: typeof pane === 'string' && pane !== 'story' ? pane : null,
      story: null,
      linking: null,
      showsGuides: true,
      zoom: null,
    }))
  }

  #onChange(design: DesignBody): void {
    clearTimeout(this.#linesTimer)
    this.#isWriting = true
    try {
      this.#change(design)
    } finally {
      this.#isWriting = false
    }
  }

  /** What the next editor of this design goes on with. */
  get memory(): DesignMemory | null {
    const { history } = this
    return history.canUndo || history.canRedo ? { design: this.design, history } : null
  }

  /** Once, when it is shown: text can only be laid out in fonts that are there. Returns the way to end it. */
  begin(): () => void {
    // Whoever measures forgets its widths at the same event, after this listener.
    const onFonts = () => setTimeout(() => void this.#layOutAnew())
    document.fonts?.addEventListener('loadingdone', onFonts)
    void this.#layOutAnew()
    return () => document.fonts?.removeEventListener('loadingdone', onFonts)
  }
  /** All of it, with every word measured in short slices before: fonts and the brand kit come one after the other while it opens. */
  async #layOutAnew(): Promise<void> {
    if (this.#isMeasuring) return
    this.#isMeasuring = true
    try {
      await this.#loadFonts()
      // Only then have the widths of the fonts that stood in been forgotten.
      await document.fonts?.ready
      const pause = () => new Promise((done) => setTimeout(done))
      while (!this.isOver && (this.#laidOut?.kit !== this.kit || this.#laidOut.measure !== textMeasure())) {
        const { kit } = this
        const measure = textMeasure()
        await measureAhead(this.design, { measure, pause, brandKit: kit })
        if (kit !== this.kit || measure !== textMeasure()) continue
        this.#laidOut = { kit, measure }
        this.#layOut()
      }
    } finally {
      this.#isMeasuring = false
    }
  }

  get design(): DesignBody {
    return this.state.design
  }
  get size(): { w: number; h: number } {
    return { w: this.design.width, h: this.design.height }
  }
  /** Between the margins, in the middle of the page. */
  override get room(): { w: number; h: number } {
    const { width, height, margins } = this.design
    if (!margins) return super.room
    const { bottom, left, right, top } = margins
    return { w: Math.max(40, width - 2 * Math.max(left, right)), h: Math.max(40, height - 2 * Math.max(top, bottom)) }
  }
  get pageId(): string {
    return shownOf(this.design).id
  }
  get elements(): readonly SlideElement[] {
    return shownOf(this.design).elements
  }
  get all(): readonly SlideElement[] {
    return allElements(this.design) as readonly SlideElement[]
  }
  get chosen(): readonly SlideElement[] {
    return chosenOf(this.state)
  }

  readonly reflow = (design: DesignBody): DesignBody => reflowStories(design, textMeasure(), this.kit)

  readonly #layOut = (): void => {
    if (this.isOver) return
    const { design } = this.state
    this.#paragraphs = new WeakMap()
    const next = this.reflow(design)
    if (next === design) return
    this.#take(next, {})
    if (this.#isUnsaved && !this.readOnly) this.#onChange(next)
  }
  /** For styles that name a font for the first time. */
  #loadFonts(): Promise<void> | null {
    const { stories = {} } = this.design
    const fonts = Object.keys(stories).flatMap((id) => this.paragraphsOf(id).map(({ style }) => style.font))
    const fresh = [...new Set(fonts)].filter((font) => !this.#fonts.has(font))
    if (!fresh.length || !document.fonts) return null
    for (const font of fresh) this.#fonts.add(font)
    const words = Object.values(stories).flatMap(({ blocks }) => blocks.map((block) => ('text' in block ? block.text : '')))
    return loadFonts(fresh, [...new Set(words.join(''))].join('')).catch((fault: unknown) =>
      console.error('[design] a font could not be loaded', fault),
    )
  }
  setKit(kit: BrandKit): void {
    if (sameBody(kit, this.kit)) return
    this.kit = kit
    void this.#layOutAnew()
  }

  storyOf(id: string): DesignText {
    return this.design.stories?.[id] ?? NO_STORY
  }
  /** As the flow sets them. */
  paragraphsOf(id: string): readonly FlowParagraph[] {
    const { design } = this
    const known = this.#paragraphs.get(design) ?? new Map<string, readonly FlowParagraph[]>()
    this.#paragraphs.set(design, known)
    const own = known.get(id)
    if (own) return own
    const story = this.storyOf(id)
    const width = storyFrames(design, id)[0]?.element.w ?? 0
    const made = resolveFootnoteMarkers(storyParagraphs(design, story, width, this.kit), storyNotes(story))
    known.set(id, made)
    return made
  }

  #take(design: DesignBody, part: Partial<DesignState>): void {
    this.store.setState((before) => {
      const { selected, story } = { ...before, ...part }
      const there = new Set(shownOf(design).elements.map(({ id }) => id))
      const kept = [...selected].filter((id) => there.has(id))
      return {
        ...part,
        design,
        selected: kept.length === selected.size ? selected : new Set(kept),
        story: story && storyFrames(design, story.storyId).length ? story : null,
        canUndo: this.history.canUndo,
        canRedo: this.history.canRedo,
      }
    })
  }

  changeDesign(change: (design: DesignBody) => DesignBody, { run, ...part }: Changes = {}): boolean {
    const before = this.design
    if (this.readOnly || this.isOver) return false
    const changed = change(before)
    if (changed === before) return false
    this.history.record(this.step, run)
    this.#isUnsaved = true
    this.#take(this.reflow(changed), part)
    if (changed.stories !== before.stories || changed.paragraphStyles !== before.paragraphStyles) void this.#loadFonts()?.then(this.#layOut)
    this.#onChange(this.design)
    return true
  }
  /** What others have changed meanwhile; no step of one's own. The same page stays open, wherever it stands now. */
  takeIn(next: DesignBody): void {
    const opened = openLike(this.design, next)
    const stories = keepSame(this.design.stories, opened.stories)
    const taken = { ...opened, ...(stories && { stories }) }
    if (this.#isWriting) {
      this.takeFromOthers(() => this.#take(taken, {}))
      return
    }
    // Two who type at once each send lines that lack the other's letters.
    const laid = this.reflow(taken)
    const { story } = this.state
    const old = story && this.design.stories?.[story.storyId]
    const now = story && stories?.[story.storyId]
    const moved = story && old && now && old !== now ? { story: { ...story, selection: followStory(old, now, story.selection) } } : {}
    this.takeFromOthers(() => this.#take(laid, moved))
    if (laid !== taken) this.#tellLines()
  }
  /** For the copies of a shared design, which show the lines as they were stored. It belongs to the last step that was made here. */
  #tellLines(): void {
    clearTimeout(this.#linesTimer)
    if (this.readOnly || !this.history.canUndo || this.#told === this.design.stories) return
    this.#linesTimer = setTimeout(() => {
      if (this.isOver) return
      this.#told = this.design.stories
      this.#onChange(this.design)
    }, LINES_AFTER_MS)
  }
  /** The same for a stored design. Undo takes back only what was done here. */
  takeStored(next: DesignBody): void {
    const carry = (shown: Step, step: Step, now: Step) => ({
      ...step,
      design: openLike(step.design, mergeStep(shown.design, step.design, now.design)),
    })
    this.history.takeIn(this.step, { ...this.step, design: next }, carry)
    this.takeIn(next)
    clearTimeout(this.#linesTimer)
  }
  changeElements(change: (elements: SlideElement[]) => SlideElement[], { pageId, run, selected }: ElementChanges = {}): boolean {
    return this.changeDesign(
      (design) => {
        const changed = changeShown(
          design,
          ({ elements }) => {
            const present = new Set(elements.map(({ id }) => id))
            const next = change(elements as SlideElement[]) as DesignElement[]
            return { elements: next.map((element) => (present.has(element.id) ? element : onOpenLayer(design, element))) }
          },
          pageId ?? this.pageId,
        )
        return withoutLooseStories(changed)
      },
      { run, ...(selected && { selected }) },
    )
  }
  changeElement(id: string, change: (element: SlideElement) => SlideElement, options?: ElementChanges): boolean {
    const page = options?.pageId ?? this.pageId
    const before = [...this.design.pages, ...(this.design.masters ?? [])]
      .find((one) => one.id === page)
      ?.elements.find((one) => one.id === id)
    const after = before && change(before as SlideElement)
    if (!after || after === before) return false
    return this.changeElements((elements) => elements.map((element) => (element.id === id ? after : element)), options)
  }
  changeAll(change: (element: SlideElement) => SlideElement): boolean {
    return this.changeDesign((design) => {
      const changed = changeEverywhere(design, (element) => change(element as SlideElement) as DesignElement)
      return allElements(design).every((element, at) => element === allElements(changed)[at]) ? design : changed
    })
  }
  amendElement(id: string, change: (element: SlideElement) => SlideElement): void {
    const changed = (element: DesignElement) => (element.id === id ? (change(element as SlideElement) as DesignElement) : element)
    this.amend((design) => changeShown(design, ({ elements }) => ({ elements: elements.map(changed) })))
  }
  amend(change: (design: DesignBody) => DesignBody): void {
    const next = change(this.design)
    if (this.readOnly || this.isOver || next === this.design) return
    this.#take(this.reflow(next), {})
    this.#onChange(this.design)
  }

  protected get step(): Step {
    const { design, selected, story } = this.state
    return { design, selected, story }
  }
  protected travel(step: Step): void {
    const isTyping = this.state.story !== null
    this.#take(this.reflow(openAtChange(this.design, step.design)), { selected: step.selected, story: isTyping ? step.story : null })
    this.#onChange(this.design)
  }

  /** Turning a page is no change: it is neither saved nor undone. */
  goTo(index: number): void {
    this.leaveField()
    const design = goToPage(this.design, index)
    if (design !== this.design) this.store.setState({ design, selected: NOBODY, story: null })
  }
  /** `from`: what is shown now, also while the page fits the room. */
  zoomBy(factor: number, from: number): void {
    this.store.setState({ zoom: Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, from * factor)) })
  }
  /** The caret has gone there. */
  followTo(index: number): void {
    const design = goToPage(this.design, index)
    if (design !== this.design) this.store.setState({ design })
  }
  editMaster(id: string | null): void {
    this.leaveField()
    const { design } = this
    if (design.editingMasterId === id) return
    this.store.setState({ design: { ...design, editingMasterId: id }, selected: NOBODY, story: null, linking: null })
  }

  /** `typed`: the letters that began it. */
  editStory(storyId: string, place: StoryPosition, typed?: string): void {
    if (this.readOnly) return
    this.store.setState({ story: { storyId, selection: caretAt(place) }, selected: NOBODY, linking: null })
    if (!typed) return
    const { doc, caret } = replaceStoryRange(this.storyOf(storyId), caretAt(place), typed)
    this.changeStory(storyId, doc, { caret, run: `typing ${storyId}` })
  }
  selectInStory(selection: StorySelection): void {
    this.store.setState(({ story }) => ({ story: story && { ...story, selection } }))
    this.history.endRun()
  }
  changeStory(storyId: string, doc: DesignText, { caret, run }: { caret?: StoryPosition; run?: string } = {}): boolean {
    const { story } = this.state
    const moved = caret && story?.storyId === storyId ? { story: { storyId, selection: caretAt(caret) } } : {}
    if (doc === this.storyOf(storyId)) {
      if (moved.story) this.store.setState(moved)
      return false
    }
    return this.changeDesign((design) => ({ ...design, stories: { ...design.stories, [storyId]: doc } }), { run, ...moved })
  }

  override select(ids: readonly string[], additive = false): void {
    const { linking } = this.state
    const [only] = ids
    const frame = linking && ids.length === 1 ? this.design.elements.find(({ id }) => id === only) : undefined
    if (linking && isTextFrame(frame)) {
      if (storyIdOf(frame) !== linking) this.changeDesign((design) => addToStory(design, linking, [frame], this.kit))
      this.store.setState({ linking: null, selected: new Set(ids), notice: null })
      return
    }
    super.select(ids, additive)
    this.store.setState({ story: null })
  }

  override hasTemplateWords(element: SlideElement): boolean {
    return isTemplateText(element)
  }
  endTool(): void {
    if (!this.state.keepsTool) this.store.setState({ tool: 'select' })
  }
  showPane(pane: string | null): void {
    this.store.setState({ pane })
    writeStored(PANE_KEY, pane)
  }
}

export const chosenOf = ({ design, selected }: Pick<DesignState, 'design' | 'selected'>): readonly SlideElement[] =>
  chosenAmong(shownOf(design).elements, selected)
export function singleOf(state: Pick<DesignState, 'design' | 'selected'>): SlideElement | undefined {
  return onlyOne(chosenOf(state))
}
/** The story that is typed into, or that of the first selected frame. */
export function storyAtHand(state: DesignState): string | undefined {
  return state.story?.storyId ?? chosenOf(state).flatMap((element) => storyIdOf(element as DesignElement) ?? [])[0]
}

const Session = createContext<DesignSession | null>(null)
export const DesignSessionProvider = Session.Provider
export function useDesignSession(): DesignSession {
  const session = useContext(Session)
  if (!session) throw new Error('This stands outside a design editor.')
  return session
}
export const useDesign = <T>(selector: (state: DesignState) => T): T => useStore(useDesignSession().store, selector)
