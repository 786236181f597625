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
} from '../../../shared/slides/arrange.ts'
import { emptyWords } from '../../../shared/slides/shapeWords.ts'
import { hasWords, styleParagraphs, styleRuns, type WordElement } from '../../../shared/slides/text.ts'
import type { SlideElement } from '../../../shared/slides/types.ts'
import type { ElementHost } from './host.ts'
import type { LineLook, RunLook } from './words/schema.ts'

/** `undefined` takes a field away. */
export function patchElement(host: ElementHost, id: string, patch: Readonly<Record<string, unknown>>, run?: string): void {
  host.changeElement(
    id,
    (element) =>
      Object.fromEntries(Object.entries({ ...element, ...patch }).filter(([, value]) => value !== undefined)) as unknown as SlideElement,
    run === undefined ? {} : { run: `${run} ${id}` },
  )
}

/** Also of a shape that somebody has just begun to write in. */
const withWords = ({ words, theme }: ElementHost, element: SlideElement): WordElement | null => {
  if (hasWords(element)) return element
  return element.type === 'shape' && words.current?.id === element.id ? { ...element, ...emptyWords(theme) } : null
}
export const canStyleText = ({ words, chosen }: Pick<ElementHost, 'words' | 'chosen'>): boolean =>
  words.current !== null || chosen.some(hasWords)

export const changeTexts = (host: ElementHost, change: <E extends WordElement>(element: E) => E, run?: string) => {
  const { selected } = host
  const changed = (element: SlideElement): SlideElement => {
    const own = selected.has(element.id) ? withWords(host, element) : null
    return own ? change(own) : element
  }
  host.changeElements((elements) => elements.map(changed), run ? { run } : {})
}

/** The words that are marked while somebody types; without any being typed, all of the selected elements. */
export function styleText(host: ElementHost, style: RunLook, run?: string): void {
  if (host.words.current) host.words.current.restyle(style, run)
  else changeTexts(host, (element) => styleRuns(element, style), run)
}
export function styleLines(host: ElementHost, style: LineLook): void {
  if (host.words.current) host.words.current.restyleLines(style)
  else changeTexts(host, (element) => styleParagraphs(element, style))
}

const runsOf = (chosen: ElementHost['chosen']) =>
  chosen.filter(hasWords).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.runs))
/** Of the words that are typed, else of the first selected text that has any. */
export function textStyleOf({ words, chosen }: Pick<ElementHost, 'words' | 'chosen'>): RunLook | undefined {
  if (words.current) return words.current.look
  const runs = runsOf(chosen)
  return runs.find(({ text }) => text.trim()) ?? runs[0]
}
/** Several sizes are no number. */
export function textSizeOf(host: Pick<ElementHost, 'words' | 'chosen'>): number | undefined {
  const size = textStyleOf(host)?.fontSize
  const others = host.words.current ? [] : runsOf(host.chosen).filter(({ text }) => text.trim())
  return others.every(({ fontSize }) => fontSize === size) ? size : Number.NaN
}
export const lineStyleOf = ({ words, chosen }: Pick<ElementHost, 'words' | 'chosen'>): LineLook | undefined =>
  words.current?.line ?? chosen.find(hasWords)?.paragraphs[0]

type Mark = 'bold' | 'italic' | 'underline'
export const hasMark = (host: ElementHost, mark: Mark): boolean => textStyleOf(host)?.[mark] === true
export const toggleMark = (host: ElementHost, mark: Mark): void => styleText(host, { [mark]: !hasMark(host, mark) })

const change = (host: ElementHost, way: (elements: SlideElement[], ids: ReadonlySet<string>) => SlideElement[]) =>
  host.changeElements((elements) => way(elements, host.selected))
export const align = (host: ElementHost, kind: AlignKind) => change(host, (elements, ids) => alignElements(elements, ids, kind))
export const distribute = (host: ElementHost, axis: 'h' | 'v') => change(host, (elements, ids) => distributeElements(elements, ids, axis))
export const reorder = (host: ElementHost, where: Order) => change(host, (elements, ids) => reorderElements(elements, ids, where))
export const group = (host: ElementHost) => change(host, groupElements)
export const ungroup = (host: ElementHost) => change(host, ungroupElements)

export function centre(host: ElementHost, axis: 'h' | 'v'): void {
  const bounds = boundsOf(host.chosen)
  if (!bounds) return
  const { w, h } = host.size
  const [dx, dy] = axis === 'h' ? [(w - bounds.w) / 2 - bounds.x, 0] : [0, (h - bounds.h) / 2 - bounds.y]
  change(host, (elements, ids) => moveElements(elements, ids, dx, dy))
}

export const nudge = (host: ElementHost, dx: number, dy: number) =>
  host.changeElements((elements) => moveElements(elements, host.selected, dx, dy), { run: 'nudge' })

export const selectAll = (host: ElementHost) => host.select(host.elements.map(({ id }) => id))
