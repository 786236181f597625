// Whoever holds elements that are edited: an open deck with its slide, an open design with its page or master.
import type { SlideElement, SlideTheme } from '../../../shared/slides/types.ts'
import type { OpenWords } from './words/openWords.ts'

export interface ElementChanges {
  /** Changes of one run, such as the letters of a name, are one step. */
  run?: string
  /** For an answer that comes later, when another page may be shown. */
  pageId?: string | undefined
  selected?: ReadonlySet<string>
}

export interface ElementHost {
  /** Tells when any of this has changed; a zustand store will do. */
  readonly store: { subscribe: (listener: () => void) => () => void }
  readonly readOnly: boolean
  readonly theme: SlideTheme
  readonly size: { readonly w: number; readonly h: number }
  /** What new things may fill of it. */
  readonly room: { readonly w: number; readonly h: number }
  /** The slide, page or master that is shown, and what stands on it. */
  readonly pageId: string | undefined
  readonly elements: readonly SlideElement[]
  readonly selected: ReadonlySet<string>
  /** The selected ones, and the one when there is but one. The same question has the same answer until something changes. */
  readonly chosen: readonly SlideElement[]
  readonly single: SlideElement | undefined
  /** Those that are being typed. */
  readonly words: { current: OpenWords | null }
  /** What changes right now is one's own step back or forth. */
  readonly isTravelling: boolean
  /** It still says what its template has brought, which gives way to what is typed. */
  hasTemplateWords(element: SlideElement): boolean
  changeElements(change: (elements: SlideElement[]) => SlideElement[], options?: ElementChanges): boolean
  changeElement(id: string, change: (element: SlideElement) => SlideElement, options?: ElementChanges): boolean
  /** Those of all pages. */
  readonly all: readonly SlideElement[]
  /** `change` gives back what it leaves as it is. */
  changeAll(change: (element: SlideElement) => SlideElement): boolean
  /** What comes next is a step of its own. */
  endRun(): void
  undo(): void
  redo(): void
  select(ids: readonly string[], additive?: boolean): void
  /** Also one of a group. */
  selectOnly(id: string): void
  /** After something was placed. */
  endTool(): void
  /** Menus show what can be pasted. */
  refresh(): void
  tell(notice: string | null): void
  focus(): void
}
