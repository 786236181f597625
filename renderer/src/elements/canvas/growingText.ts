// Text boxes and shapes grow with their words: what is cut off, or runs out of a shape in the colour of the page, is missed in the talk
// and on paper. Whoever makes one lower means it. A table is never lower than its rows.
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { wordInsets } from '../../../../shared/slides/shapeWords.ts'
import { hasWords, type WordElement } from '../../../../shared/slides/text.ts'
import type { Slide, SlideElement, TableElement, TextElement } from '../../../../shared/slides/types.ts'
import type { ElementSession, ElementState } from '../session.ts'

export interface GrowingText {
  slide: (Pick<Slide, 'elements'> & Partial<Pick<Slide, 'id' | 'layout'>>) | undefined
  editing: string | null
  /** Others have their words from elsewhere. */
  isOwn?: (element: TextElement) => boolean
  /** Said when the page ends first. */
  full: string
}

/** How high its words are, also where they stand in the middle and run over on both sides. */
function heightOfWords(frame: Element | null | undefined): number {
  const lines = [...(frame?.querySelectorAll<HTMLElement>('p') ?? [])]
  const [first] = lines
  const last = lines.at(-1)
  return first && last ? Math.ceil(last.offsetTop + last.offsetHeight - first.offsetTop) : 0
}

const isSetAnew = (own: TableElement, last: TableElement): boolean =>
  own.fontSize !== last.fontSize || own.cells !== last.cells || own.w !== last.w || own.columnWidths !== last.columnWidths

/** Of its rows alone, whatever height the table was given. */
function heightOfRows(table: HTMLElement): number {
  const { height } = table.style
  table.style.height = 'auto'
  const rows = table.offsetHeight
  table.style.height = height
  return rows
}

export function useGrowingText<State extends ElementState, Step>(
  session: ElementSession<State, Step>,
  stage: RefObject<HTMLElement | null>,
  { slide, editing, isOwn, full }: GrowingText,
): void {
  const before = useRef(slide)
  const typed = useRef<string | null>(null)
  const frameOf = (id: string) => stage.current?.querySelector(`[data-element-id="${CSS.escape(id)}"]`)
  const fitTable = (own: TableElement, last: SlideElement | undefined) => {
    const { id, y, h } = own
    const table = frameOf(id)?.querySelector('table')
    // After a step back the frame is as it was.
    if (!table || session.state.canRedo) return
    // Smaller words are to bring the last rows back onto the page: then no row keeps more room than it needs.
    const isTight = y + h > session.size.h + 1 && last?.type === 'table' && isSetAnew(own, last)
    const rows = isTight ? heightOfRows(table) : table.offsetHeight
    const spare = session.size.h - rows
    const top = spare < 0 ? y : Math.min(y, spare)
    if (isTight ? Math.abs(rows - h) <= 1 && top === y : rows <= h + 1) return
    if (spare < 0) session.tell('The last rows of this table do not fit. Make its text smaller, or put them into another table.')
    session.amendElement(id, (element) => ({ ...element, y: top, h: rows }))
  }
  const fitWords = (own: WordElement) => {
    const needed = heightFor(own, heightOfWords(frameOf(own.id)))
    if (needed <= own.h + 1) {
      if (session.state.notice === full) session.tell(null)
      return
    }
    const grown = grow(own, needed, session.size.h)
    if (needed > grown.h + 1) session.tell(full)
    if (grown.h > own.h) session.amendElement(own.id, (element) => ({ ...element, ...grown }) as SlideElement)
  }
  const giveRoom = (id: string | undefined, now: GrowingText['slide']) => {
    const [last, own] = [before.current, now].map((one) => one?.elements.find((element) => element.id === id))
    before.current = now
    if (own?.type === 'table' && own !== last) return fitTable(own, last)
    if (!hasWords(own) || !last || (own.type === 'text' && isOwn?.(own) === false)) return
    const known = hasWords(last) ? last : undefined
    const isSame = known?.paragraphs === own.paragraphs && known.fontFamily === own.fontFamily && known.w === own.w
    // After a step back the box is as it was.
    if (isSame || last.h !== own.h || session.state.canRedo) return
    fitWords(own)
    before.current = { ...now, elements: [...session.elements] }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only with another page, or as the typing ends
  useLayoutEffect(() => {
    if (editing) {
      // At every pause, as the words are saved: after an end by force nobody measures them.
      if (typed.current === editing) return giveRoom(editing, slide)
      before.current = slide
      typed.current = editing
      return
    }
    // A press on something else ends the typing too.
    const id = typed.current ?? session.single?.id
    typed.current = null
    const last = before.current
    giveRoom(id, slide)
    // Another layout brings boxes that are made for a few words.
    if (slide?.layout !== last?.layout && slide?.id === last?.id && !session.state.canRedo)
      slide?.elements.filter(hasWords).forEach(fitWords)
  }, [slide, editing])

  const latest = useRef(giveRoom)
  latest.current = giveRoom
  useLayoutEffect(() => {
    const fitTyped = () => {
      const { current: words } = session.words
      if (words) latest.current(words.id, { ...before.current, elements: [...session.elements] })
    }
    session.fitText.current = fitTyped
    return () => {
      // Whoever leaves in mid-sentence ends the typing too, while its words are still there to be measured.
      session.words.current?.write()
      fitTyped()
      session.fitText.current = null
    }
  }, [session])
}

/** A figure in a small circle may reach its edge: it is meant to stay a circle. */
const SHAPE_SLACK = 12
/** The corners of a round shape grow with it, and take their part each time. */
const MOST_ROUNDS = 30
function heightFor(element: WordElement, words: number): number {
  if (element.type === 'text') return words + 2 * (element.border?.width ?? 0)
  let { h } = element
  if (words <= h + SHAPE_SLACK) return h
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const { top, bottom } = wordInsets({ ...element, h })
    const lack = words + top + bottom - h
    if (lack < 1) break
    h += lack
  }
  return h
}

/** To where its words run over, as far as the page goes. */
function grow({ type, y, h, vAlign = type === 'text' ? 'top' : 'middle' }: WordElement, needed: number, pageHeight: number) {
  const more = needed - h
  const above = Math.min(Math.max(0, y), vAlign === 'bottom' ? more : vAlign === 'middle' ? more / 2 : 0)
  const top = Math.round(y - above)
  return { y: top, h: Math.max(h, Math.min(Math.ceil(needed), Math.round(pageHeight) - top)) }
}
