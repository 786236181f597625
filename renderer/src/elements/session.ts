// What every open document with elements on pages has in common, be it a deck or a design: what is selected, its steps back and forth,
// its notices, dialogs and panels, and who takes the keys.
import { flushSync } from 'react-dom'
import type { StoreApi } from 'zustand'
import type { SearchOptions } from '../../../shared/findText.ts'
import { withGroups } from '../../../shared/slides/arrange.ts'
import type { SlideElement, SlideTheme } from '../../../shared/slides/types.ts'
import type { EditHistory } from '../editorKit/index.ts'
import type { ElementChanges, ElementHost } from './host.ts'
import type { OpenWords } from './words/openWords.ts'

export interface ElementState {
  selected: ReadonlySet<string>
  notice: string | null
  find: { replace: boolean } | null
  search: { query: string; options: SearchOptions; current: string } | null
  dialog: { id: string; elementId?: string } | null
  panels: readonly string[]
  /** Beside the page. */
  pane: string | null
  canUndo: boolean
  canRedo: boolean
}
const NOBODY: ReadonlySet<string> = new Set()
export const emptyElementState = ({ canUndo, canRedo }: Pick<EditHistory<never>, 'canUndo' | 'canRedo'>): ElementState => ({
  selected: NOBODY,
  notice: null,
  find: null,
  search: null,
  dialog: null,
  panels: [],
  pane: null,
  canUndo,
  canRedo,
})

export abstract class ElementSession<State extends ElementState, Step> implements ElementHost {
  abstract readonly store: StoreApi<State>
  abstract readonly theme: SlideTheme
  abstract readonly size: { readonly w: number; readonly h: number }
  abstract readonly pageId: string | undefined
  abstract readonly elements: readonly SlideElement[]
  abstract readonly all: readonly SlideElement[]
  abstract readonly chosen: readonly SlideElement[]
  readonly readOnly: boolean
  /** What takes the keys while nothing is typed. */
  readonly stage: { current: HTMLElement | null } = { current: null }
  readonly words: { current: OpenWords | null } = { current: null }
  /** Gives the text that is being typed the room it needs. */
  readonly fitText: { current: (() => void) | null } = { current: null }
  protected readonly history: EditHistory<Step>
  /** An answer that comes after the editor was left would write over what another one has saved since. */
  protected isOver = false
  #noticeTimer: ReturnType<typeof setTimeout> | undefined
  /** A shared document tells of one's own steps back and forth as it tells of the others' changes. */
  #isTravelling = false
  get isTravelling(): boolean {
    return this.#isTravelling
  }

  constructor(readOnly: boolean, history: EditHistory<Step>) {
    this.readOnly = readOnly
    this.history = history
  }

  get state(): State {
    return this.store.getState()
  }
  get selected(): ReadonlySet<string> {
    return this.state.selected
  }
  get room(): { readonly w: number; readonly h: number } {
    return { w: 0.9 * this.size.w, h: 0.9 * this.size.h }
  }
  /** When exactly one is selected. */
  get single(): SlideElement | undefined {
    return onlyOne(this.chosen)
  }
  #set(part: Partial<ElementState>): void {
    this.store.setState(part as Partial<State>)
  }

  abstract changeElements(change: (elements: SlideElement[]) => SlideElement[], options?: ElementChanges): boolean
  abstract changeElement(id: string, change: (element: SlideElement) => SlideElement, options?: ElementChanges): boolean
  abstract changeAll(change: (element: SlideElement) => SlideElement): boolean
  /** Belongs to the last change, and is taken back with it. */
  abstract amendElement(id: string, change: (element: SlideElement) => SlideElement): void
  abstract endTool(): void
  hasTemplateWords(_element: SlideElement): boolean {
    return false
  }

  protected abstract readonly step: Step
  protected abstract travel(step: Step): void
  readonly undo = (): void => {
    this.settle()
    this.#go(() => this.history.undo(this.step))
  }
  readonly redo = (): void => {
    this.settle()
    this.#go(() => this.history.redo(this.step))
  }
  #go(find: () => Step | undefined): void {
    this.#isTravelling = true
    try {
      const step = this.readOnly ? undefined : find()
      if (step !== undefined) this.travel(step)
    } finally {
      this.#isTravelling = false
    }
  }

  /** Somebody else may delete the element in which words are being written: it comes back with them. */
  protected takeFromOthers(take: () => void): void {
    const { words, pageId } = this
    const { current } = words
    const written = current?.hasWritten && !this.#isTravelling ? this.elements.find(({ id }) => id === current.id) : undefined
    // Before anything is drawn, so that the words stay open.
    if (written) queueMicrotask(() => this.#putBack(written, pageId))
    take()
  }
  #putBack(element: SlideElement, pageId: string | undefined): void {
    if (this.isOver || this.elements.some(({ id }) => id === element.id)) return
    const add = (elements: SlideElement[]) => [...elements, element]
    // Where its page is gone too, it stands on the one that is shown, and takes what is typed next.
    if (!this.changeElements(add, { pageId }) && !this.changeElements(add, { selected: new Set([element.id]) })) return
    this.tell('Somebody deleted this while you were writing in it. It is still here, with your words.', 12_000)
  }
  endRun(): void {
    this.history.endRun()
  }

  /** With a group all of it; `additive` adds, or takes away what was selected. */
  select(ids: readonly string[], additive = false): void {
    const wanted = withGroups(this.elements, new Set(ids))
    if (!additive) {
      this.#set({ selected: wanted })
      return
    }
    const next = new Set(this.selected)
    const isOff = [...wanted].every((id) => next.has(id))
    for (const id of wanted) {
      if (isOff) next.delete(id)
      else next.add(id)
    }
    this.#set({ selected: next })
  }
  /** Also one of a group. */
  selectOnly(id: string): void {
    this.#set({ selected: new Set([id]) })
  }

  /** What is being typed is in the document. Its words stay open; the cell of a table is left. */
  settle(): void {
    if (this.words.current) {
      this.words.current.write()
      this.fitText.current?.()
    } else this.leaveField()
  }
  /** At once: a frame grows with its words only while its page is shown. */
  leaveField(): void {
    const { activeElement } = document
    const isCell = activeElement instanceof HTMLTextAreaElement && activeElement.dataset.story === undefined
    if (this.words.current || (isCell && this.stage.current?.contains(activeElement))) flushSync(() => this.focus())
  }
  refresh(): void {
    this.#set({})
  }
  focus(): void {
    this.stage.current?.focus({ preventScroll: true })
  }
  tell(notice: string | null, milliseconds = 8000): void {
    clearTimeout(this.#noticeTimer)
    this.#set({ notice })
    if (notice) this.#noticeTimer = setTimeout(() => this.#set({ notice: null }), milliseconds)
  }
  openDialog(id: string, elementId?: string): void {
    this.#set({ dialog: { id, ...(elementId && { elementId }) } })
  }
  closeDialog(): void {
    this.#set({ dialog: null })
  }
  togglePanel(id: string): void {
    const { panels } = this.state
    this.#set({ panels: panels.includes(id) ? panels.filter((one) => one !== id) : [...panels, id] })
  }
  /** What the open page marks; the place that is looked at stays marked as such. */
  search(asked: { query: string; options: SearchOptions } | null): void {
    this.#set({ search: asked && { ...asked, current: this.state.search?.current ?? '' } })
  }
  markFound(current: string): void {
    const { search } = this.state
    this.#set({ search: search && { ...search, current } })
  }
  openFind(replace: boolean): void {
    this.#set({ find: { replace } })
  }
  endFind(): void {
    this.#set({ find: null, search: null })
    this.focus()
  }
  end(): void {
    this.isOver = true
    clearTimeout(this.#noticeTimer)
  }
}

export const onlyOne = <T>(chosen: readonly T[]): T | undefined => (chosen.length === 1 ? chosen[0] : undefined)
