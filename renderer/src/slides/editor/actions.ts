// What can be done with the selected elements.
import {
  type AlignKind,
  alignElements,
  boundsOf,
  distributeElements,
  groupElements,
  moveElements,
  type Order,
  reorderElements,
  ungroupElements,
} from '../../../../shared/slides/arrange.ts'
import { styleParagraphs, styleRuns } from '../../../../shared/slides/text.ts'
import { type Paragraph, SLIDE_H, SLIDE_W, type SlideElement, type TextElement, type TextRun } from '../../../../shared/slides/types.ts'
import type { SlidesSession, SlidesState } from './session.ts'
import { chosenOf } from './session.ts'

type RunStyle = Partial<Omit<TextRun, 'text'>>

/** `undefined` takes a field away. */
export function patchElement(session: SlidesSession, id: string, patch: Readonly<Record<string, unknown>>, run?: string): void {
  session.changeElement(
    id,
    (element) =>
      Object.fromEntries(Object.entries({ ...element, ...patch }).filter(([, value]) => value !== undefined)) as unknown as SlideElement,
    run === undefined ? {} : { run: `${run} ${id}` },
  )
}

const isText = (element: SlideElement): element is TextElement => element.type === 'text'
export const changeTexts = (session: SlidesSession, change: (element: TextElement) => TextElement, run?: string) => {
  const { selected } = session.state
  session.changeElements((elements) => elements.map((one) => (selected.has(one.id) && isText(one) ? change(one) : one)), run ? { run } : {})
}
export const styleText = (session: SlidesSession, style: RunStyle, run?: string) =>
  changeTexts(session, (element) => styleRuns(element, style), run)
export const styleLines = (session: SlidesSession, style: Partial<Omit<Paragraph, 'runs'>>) =>
  changeTexts(session, (element) => styleParagraphs(element, style))

/** Of the first selected text that has any words. */
export function textStyleOf(state: SlidesState): TextRun | undefined {
  const texts = chosenOf(state).filter(isText)
  const runs = texts.flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.runs))
  return runs.find(({ text }) => text.trim()) ?? runs[0]
}
type Mark = 'bold' | 'italic' | 'underline'
export const hasMark = (state: SlidesState, mark: Mark): boolean => textStyleOf(state)?.[mark] === true
export const toggleMark = (session: SlidesSession, mark: Mark) => styleText(session, { [mark]: !hasMark(session.state, mark) })

const change = (session: SlidesSession, way: (elements: SlideElement[], ids: ReadonlySet<string>) => SlideElement[]) =>
  session.changeElements((elements) => way(elements, session.state.selected))
export const align = (session: SlidesSession, kind: AlignKind) => change(session, (elements, ids) => alignElements(elements, ids, kind))
export const distribute = (session: SlidesSession, axis: 'h' | 'v') =>
  change(session, (elements, ids) => distributeElements(elements, ids, axis))
export const reorder = (session: SlidesSession, where: Order) => change(session, (elements, ids) => reorderElements(elements, ids, where))
export const group = (session: SlidesSession) => change(session, groupElements)
export const ungroup = (session: SlidesSession) => change(session, ungroupElements)

export function centre(session: SlidesSession, axis: 'h' | 'v'): void {
  const bounds = boundsOf(session.chosen)
  if (!bounds) return
  const { w, h } = session.state.deck.size ?? { w: SLIDE_W, h: SLIDE_H }
  const [dx, dy] = axis === 'h' ? [(w - bounds.w) / 2 - bounds.x, 0] : [0, (h - bounds.h) / 2 - bounds.y]
  change(session, (elements, ids) => moveElements(elements, ids, dx, dy))
}

export const nudge = (session: SlidesSession, dx: number, dy: number) =>
  session.changeElements((elements) => moveElements(elements, session.state.selected, dx, dy), { run: 'nudge' })

export const selectAll = (session: SlidesSession) => session.select((session.slide?.elements ?? []).map(({ id }) => id))
