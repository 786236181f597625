// The texts of a design for the search: those of its stories, then those of loose frames, each under a key that names its place.

import { hasWords, paragraphText, replaceInRuns, type TextRange } from '../slides/text.ts'
import { changeEverywhere } from './changes.ts'
import { storyFrames } from './flow/reflow.ts'
import type { FlowParagraph } from './flow/types.ts'
import { isSameText, segmentsOf } from './story/places.ts'
import type { DesignTextBlock } from './text.ts'
import { storyIdOf } from './threads.ts'
import type { DesignBody, DesignElement } from './types.ts'

interface TextRecord {
  key: string
  text: string
}

/** `place`: the index of a page, or the id of a master. */
export const frameKey = (place: number | string, elementId: string, paragraph: number): string =>
  [typeof place === 'number' ? 'f' : 'm', place, elementId, paragraph].join('|')

export function designFindRecords({ stories = {}, pages, masters = [] }: Pick<DesignBody, 'stories' | 'pages' | 'masters'>): TextRecord[] {
  const inStories = Object.entries(stories).flatMap(([id, story]) => [
    ...segmentsOf(story).map(({ block, item, text }) => ({ key: ['s', id, block, ...(item === undefined ? [] : [item])].join('|'), text })),
    ...story.blocks.flatMap((block, at) => (block.kind === 'footnote' ? { key: `s|${id}|${at}`, text: block.text } : [])),
  ])
  const inFrames = (elements: readonly DesignElement[], place: number | string) =>
    elements.flatMap((element) => {
      if (!hasWords(element) || storyIdOf(element)) return []
      return element.paragraphs.map((paragraph, at) => ({ key: frameKey(place, element.id, at), text: paragraphText(paragraph) }))
    })
  return [
    ...inStories,
    ...pages.flatMap(({ elements }, page) => inFrames(elements, page)),
    ...masters.flatMap(({ elements, id }) => inFrames(elements, id)),
  ]
}

export interface FoundPlace {
  pageIndex: number
  /** It stands on this master, not on a page. */
  masterId?: string
  elementId: string
}
interface Found extends TextRange {
  key: string
}

/** `paragraphsOf`: the paragraphs of a story as they were laid out. */
export function locateFound(
  design: DesignBody,
  { key, start }: Found,
  paragraphsOf: (storyId: string) => readonly FlowParagraph[],
): FoundPlace | null {
  const [kind, where = '', second = '', item] = key.split('|')
  if (kind === 'f') {
    const pageIndex = Number(where)
    return design.pages[pageIndex]?.elements.some(({ id }) => id === second) ? { pageIndex, elementId: second } : null
  }
  if (kind === 'm') {
    const master = design.masters?.find(({ id }) => id === where)
    const isThere = master?.elements.some(({ id }) => id === second)
    return isThere ? { pageIndex: design.activePage, masterId: where, elementId: second } : null
  }
  const frames = storyFrames(design, where)
  const [first] = frames
  if (!first) return null
  const source = { block: Number(second), ...(item !== undefined && { item: Number(item) }) }
  const paragraph = paragraphsOf(where).findIndex((one) => isSameText(one.source, source))
  const shows = ({ element }: (typeof frames)[number]) =>
    !!element.flowLines?.some(({ para, end, footnote }) => !footnote && para === paragraph && end > start)
  const holder = paragraph < 0 ? first : (frames.find(shows) ?? frames.at(-1) ?? first)
  return { pageIndex: design.pages.indexOf(holder.page), elementId: holder.element.id }
}

const replaceIn = (text: string, ranges: readonly TextRange[], replacement: string) =>
  [...ranges].sort((a, b) => b.start - a.start).reduce((now, { start, end }) => now.slice(0, start) + replacement + now.slice(end), text)

export function replaceDesignHits(design: DesignBody, hits: readonly Found[], replacement: string): DesignBody {
  if (!hits.length) return design
  const byKey = new Map<string, Found[]>()
  for (const hit of hits) byKey.set(hit.key, [...(byKey.get(hit.key) ?? []), hit])
  const stories = Object.entries(design.stories ?? {}).map(([id, story]) => {
    const blocks = story.blocks.map((block, at): DesignTextBlock => {
      if (block.kind === 'list') {
        const items = block.items.map((text, item) => replaceIn(text, byKey.get(`s|${id}|${at}|${item}`) ?? [], replacement))
        return items.some((text, item) => text !== block.items[item]) ? { ...block, items } : block
      }
      const own = byKey.get(`s|${id}|${at}`)
      return own && 'text' in block ? { ...block, text: replaceIn(block.text, own, replacement) } : block
    })
    return [id, blocks.some((block, at) => block !== story.blocks[at]) ? { blocks } : story] as const
  })
  const changed = design.stories ? { ...design, stories: Object.fromEntries(stories) } : design
  const places = [
    ...design.pages.map(({ elements }, page) => ({ elements, place: page })),
    ...(design.masters ?? []).map(({ elements, id }) => ({ elements, place: id })),
  ]
  const placeOf = new Map(places.flatMap(({ elements, place }) => elements.map((element) => [element, place] as const)))
  return changeEverywhere(changed, (element): DesignElement => {
    if (!hasWords(element) || storyIdOf(element)) return element
    const keys = element.paragraphs.map((_, at) => frameKey(placeOf.get(element) ?? '', element.id, at))
    if (!keys.some((key) => byKey.has(key))) return element
    const paragraphs = element.paragraphs.map((paragraph, at) => {
      const own = byKey.get(keys[at] ?? '')
      return own ? { ...paragraph, runs: replaceInRuns(paragraph.runs, own, replacement) } : paragraph
    })
    return { ...element, paragraphs } as DesignElement
  })
}
