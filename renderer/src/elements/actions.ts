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
import { styleParagraphs, styleRange, styleRuns, type TextRange } from '../../../shared/slides/text.ts'
import type { Paragraph, SlideElement, TextElement, TextRun } from '../../../shared/slides/types.ts'
import type { ElementHost } from './host.ts'

type RunStyle = Partial<Omit<TextRun, 'text'>>

/** `undefined` takes a field away. */
export function patchElement(host: ElementHost, id: string, patch: Readonly<Record<string, unknown>>, run?: string): void {
  host.changeElement(
    id,
    (element) =>
      Object.fromEntries(Object.entries({ ...element, ...patch }).filter(([, value]) => value !== undefined)) as unknown as SlideElement,
    run === undefined ? {} : { run: `${run} ${id}` },
  )
}

const isText = (element: SlideElement): element is TextElement => element.type === 'text'
export const changeTexts = (host: ElementHost, change: (element: TextElement) => TextElement, run?: string) => {
  const { selected } = host
  host.changeElements((elements) => elements.map((one) => (selected.has(one.id) && isText(one) ? change(one) : one)), run ? { run } : {})
}

/** The words that are selected in the text being typed. Its field shows one look only, so it is left: then the page shows them. */
function takeWords(host: ElementHost): TextRange | null {
  const field = document.activeElement
  if (!(field instanceof HTMLTextAreaElement) || field.dataset.words === undefined) return null
  const { selectionStart: start, selectionEnd: end, value } = field
  if (start === end || end - start === value.length) return null
  host.focus()
  return { start, end }
}
const styleWords = (host: ElementHost, words: TextRange | null, style: RunStyle, run?: string) =>
  changeTexts(host, (element) => (words ? styleRange(element, words, style) : styleRuns(element, style)), run)
export const styleText = (host: ElementHost, style: RunStyle, run?: string) => styleWords(host, takeWords(host), style, run)
export const styleLines = (host: ElementHost, style: Partial<Omit<Paragraph, 'runs'>>) =>
  changeTexts(host, (element) => styleParagraphs(element, style))

/** Of the first selected text that has any words. */
export function textStyleOf(chosen: readonly SlideElement[]): TextRun | undefined {
  const texts = chosen.filter(isText)
  const runs = texts.flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.runs))
  return runs.find(({ text }) => text.trim()) ?? runs[0]
}
type Mark = 'bold' | 'italic' | 'underline'
export const hasMark = (chosen: readonly SlideElement[], mark: Mark): boolean => textStyleOf(chosen)?.[mark] === true
export function toggleMark(host: ElementHost, mark: Mark): void {
  const words = takeWords(host)
  const [text] = host.chosen.filter(isText)
  // Marked already when marking them changes nothing.
  const isOn = words && text ? lookOf(styleRange(text, words, { [mark]: true }), mark) === lookOf(text, mark) : hasMark(host.chosen, mark)
  styleWords(host, words, { [mark]: !isOn })
}
const lookOf = ({ paragraphs }: TextElement, mark: Mark) =>
  paragraphs.flatMap(({ runs }) => runs.flatMap(({ text, ...look }) => Array.from(text, () => look[mark] === true))).join()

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
