// The texts of a deck for the search: paragraphs, table cells and notes, each under a key that names its place.
import { findTextMatches } from '../../../../shared/findText.ts'
import { hasWords, paragraphText, replaceInRuns } from '../../../../shared/slides/text.ts'
import type { Slide, SlideElement } from '../../../../shared/slides/types.ts'
import type { FindMatch, FindRecord } from '../../editorKit/index.ts'
import type { Hit, Marks } from '../../elements/index.ts'
import type { SlidesState } from './session.ts'

export const findRecords = (slides: readonly Slide[]): FindRecord[] =>
  slides.flatMap(({ elements, notes }, index) => [
    ...elements.flatMap((element): FindRecord[] => {
      if (hasWords(element)) {
        return element.paragraphs.map((paragraph, at) => ({ key: `t|${index}|${element.id}|${at}`, text: paragraphText(paragraph) }))
      }
      if (element.type !== 'table') return []
      return element.cells.flatMap((row, r) => row.map((text, c) => ({ key: `c|${index}|${element.id}|${r}|${c}`, text })))
    }),
    ...(notes ? [{ key: `n|${index}`, text: notes }] : []),
  ])

export interface Place {
  index: number
  elementId: string | undefined
}
export function placeOf({ key }: Pick<FindMatch, 'key'>): Place {
  const [, index, elementId] = key.split('|')
  return { index: Number(index), elementId }
}

/** `matches`: what was replaced, so that the words around it keep their look. */
export function replaceFound(
  slides: readonly Slide[],
  changed: readonly FindRecord[],
  matches: readonly FindMatch[],
  replacement: string,
): Slide[] {
  return slides.map((slide, index) => {
    const own = changed.filter((record) => placeOf(record).index === index)
    if (!own.length) return slide
    const notes = own.find(({ key }) => key.startsWith('n|'))
    const elements = slide.elements.map((element): SlideElement => {
      const records = own.filter((record) => placeOf(record).elementId === element.id)
      if (!records.length) return element
      if (element.type === 'table') {
        let { cells } = element
        for (const { key, text } of records) {
          const [, , , r = 0, c = 0] = key.split('|').map(Number)
          cells = cells.map((row, at) => (at === r && c < row.length ? row.with(c, text) : row))
        }
        return { ...element, cells }
      }
      if (!hasWords(element)) return element
      const paragraphs = element.paragraphs.map((paragraph, at) => {
        const ranges = matches.filter(({ key }) => key === `t|${index}|${element.id}|${at}`)
        return ranges.length ? { ...paragraph, runs: replaceInRuns(paragraph.runs, ranges, replacement) } : paragraph
      })
      return { ...element, paragraphs }
    })
    return { ...slide, elements, ...(notes && { notes: notes.text }) }
  })
}

export function findMarks(search: SlidesState['search'], index: number, element: SlideElement): Marks | undefined {
  if (!search || !hasWords(element)) return undefined
  const marks = new Map<number, Hit[]>()
  for (const [at, paragraph] of element.paragraphs.entries()) {
    const key = `t|${index}|${element.id}|${at}`
    const hits = findTextMatches(paragraphText(paragraph), search.query, search.options).map(({ start, end }) => ({
      start,
      end,
      current: search.current === `${key}|${start}`,
    }))
    if (hits.length) marks.set(at, hits)
  }
  return marks.size ? marks : undefined
}
