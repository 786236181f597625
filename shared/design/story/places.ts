// Places in a story: in which of its texts, and after how many characters.
import type { DesignText, DesignTextBlock } from '../text.ts'

export interface StoryPosition {
  /** Index of the block. */
  block: number
  /** Of a list. */
  item?: number
  offset: number
}
export interface StorySelection {
  anchor: StoryPosition
  focus: StoryPosition
}
/** A text that can be typed into: that of a block, or one item of a list. */
export interface Segment {
  block: number
  item?: number
  text: string
}

export type TextBlock = Exclude<Extract<DesignTextBlock, { text: string }>, { kind: 'footnote' }>
/** Notes are no part of the running text. */
export const isTextBlock = (block: DesignTextBlock | undefined): block is TextBlock =>
  !!block && 'text' in block && block.kind !== 'footnote'

export const segmentsOf = ({ blocks }: DesignText): Segment[] =>
  blocks.flatMap((block, index): Segment[] => {
    if (block.kind === 'list') return block.items.map((text, item) => ({ block: index, item, text }))
    return isTextBlock(block) ? [{ block: index, text: block.text }] : []
  })

type Where = Pick<StoryPosition, 'block' | 'item'>
export const isSameText = (a: Where | undefined, b: Where | undefined): boolean =>
  !!a && !!b && a.block === b.block && (a.item ?? -1) === (b.item ?? -1)
export const isSamePlace = (a: StoryPosition, b: StoryPosition): boolean => isSameText(a, b) && a.offset === b.offset

/** Of the text it lies in, or of the next one before it. */
export function segmentIndex(segments: readonly Segment[], at: Where): number {
  const own = segments.findIndex((segment) => isSameText(segment, at))
  if (own >= 0) return own
  const before = segments.findLastIndex(({ block, item = 0 }) => block < at.block || (block === at.block && item <= (at.item ?? 0)))
  return Math.max(0, before)
}

export const placeIn = ({ block, item }: Segment, offset: number): StoryPosition => ({
  block,
  ...(item !== undefined && { item }),
  offset,
})

export function clampPlace(story: DesignText, place: StoryPosition): StoryPosition {
  const segments = segmentsOf(story)
  const segment = segments[segmentIndex(segments, place)]
  if (!segment) return { block: 0, offset: 0 }
  return placeIn(segment, Math.max(0, Math.min(isSameText(segment, place) ? place.offset : segment.text.length, segment.text.length)))
}

export interface Range {
  segments: readonly Segment[]
  first: number
  last: number
  from: number
  to: number
}
/** From the earlier end to the later one. */
export function rangeOf(story: DesignText, { anchor, focus }: StorySelection): Range | null {
  const segments = segmentsOf(story)
  if (!segments.length) return null
  const ends = [anchor, focus]
    .map((place) => clampPlace(story, place))
    .map((place) => ({ index: segmentIndex(segments, place), offset: place.offset }))
    .sort((a, b) => a.index - b.index || a.offset - b.offset)
  const [start = { index: 0, offset: 0 }, end = start] = ends
  return { segments, first: start.index, last: end.index, from: start.offset, to: end.offset }
}

export const caretAt = (place: StoryPosition): StorySelection => ({ anchor: place, focus: place })
export const isCollapsed = ({ anchor, focus }: StorySelection): boolean => isSamePlace(anchor, focus)

export function selectStory(story: DesignText): StorySelection {
  const segments = segmentsOf(story)
  const [first, last] = [segments[0], segments.at(-1)]
  return {
    anchor: first ? placeIn(first, 0) : { block: 0, offset: 0 },
    focus: last ? placeIn(last, last.text.length) : { block: 0, offset: 0 },
  }
}

/** The words of the selection, a line for each text. */
export function selectedText(story: DesignText, selection: StorySelection): string {
  const range = rangeOf(story, selection)
  if (!range) return ''
  const { segments, first, last, from, to } = range
  return segments
    .slice(first, last + 1)
    .map(({ text }, at) => text.slice(at ? 0 : from, first + at === last ? to : undefined))
    .join('\n')
}

/** What the selection holds, with what it is and with its notes; a part of one text is only words. */
export function selectedBlocks(story: DesignText, selection: StorySelection): DesignTextBlock[] {
  const range = rangeOf(story, selection)
  if (!range) return []
  const { segments, first, last, from, to } = range
  const cut = segments
    .slice(0, last + 1)
    .map((segment, at) => ({ ...segment, text: segment.text.slice(at === first ? from : 0, at === last ? to : undefined) }))
    .slice(first)
  const [start, end] = [cut[0] as Segment, cut.at(-1) as Segment]
  const notes = story.blocks.filter((block) => block.kind === 'footnote' && cut.some(({ text }) => text.includes(`[^${block.id}]`)))
  if (start === end) return [{ kind: 'paragraph', text: start.text }, ...notes]
  const running = story.blocks.slice(start.block, end.block + 1).flatMap((block, at): DesignTextBlock[] => {
    const texts = cut.filter((segment) => segment.block === start.block + at).map(({ text }) => text)
    if (block.kind === 'list') return [{ ...block, items: texts }]
    if (isTextBlock(block)) return [{ ...block, text: texts[0] ?? '' }]
    return block.kind === 'footnote' ? [] : [block]
  })
  return [...running, ...notes]
}

const characters = new Intl.Segmenter('en', { granularity: 'grapheme' })
const words = new Intl.Segmenter('en', { granularity: 'word' })
const MARK_BEFORE = /\[\^[^\]\s]{1,64}\]$/
const MARK_AFTER = /^\[\^[^\]\s]{1,64}\]/

/** One step is a whole character, and so is the mark of a note. */
function stepIn(text: string, offset: number, by: 1 | -1): number {
  if (by > 0) {
    const rest = text.slice(offset)
    const mark = MARK_AFTER.exec(rest)?.[0]
    const [next] = mark ? [{ segment: mark }] : characters.segment(rest)
    return offset + (next?.segment.length ?? 0)
  }
  const before = text.slice(0, offset)
  const mark = MARK_BEFORE.exec(before)?.[0]
  return mark ? offset - mark.length : ([...characters.segment(before)].at(-1)?.index ?? 0)
}

export function stepPlace(story: DesignText, place: StoryPosition, by: 1 | -1): StoryPosition {
  const segments = segmentsOf(story)
  const index = segmentIndex(segments, place)
  const segment = segments[index]
  if (!segment) return place
  const isAtEdge = by > 0 ? place.offset >= segment.text.length : place.offset <= 0
  if (!isAtEdge) return placeIn(segment, stepIn(segment.text, place.offset, by))
  const next = segments[index + by]
  return next ? placeIn(next, by > 0 ? 0 : next.text.length) : place
}

/** To the next end of a word, or out of the text at its edge. */
export function stepWord(story: DesignText, place: StoryPosition, by: 1 | -1): StoryPosition {
  const segment = segmentsOf(story).find((one) => isSameText(one, place))
  if (!segment) return place
  const own = [...words.segment(segment.text)].filter(({ isWordLike }) => isWordLike)
  const next =
    by > 0
      ? own.map(({ index, segment: word }) => index + word.length).find((end) => end > place.offset)
      : own.map(({ index }) => index).findLast((start) => start < place.offset)
  if (next !== undefined) return placeIn(segment, next)
  const edge = by > 0 ? segment.text.length : 0
  return place.offset === edge ? stepPlace(story, place, by) : placeIn(segment, edge)
}

/** The word around a place, for a double press. */
export function wordAround(story: DesignText, place: StoryPosition): StorySelection {
  const segment = segmentsOf(story).find((one) => isSameText(one, place))
  const near = [...words.segment(segment?.text ?? '')].filter(
    ({ index, segment: { length } }) => index <= place.offset && place.offset <= index + length,
  )
  const word = near.find(({ isWordLike }) => isWordLike) ?? near[0]
  return segment && word
    ? { anchor: placeIn(segment, word.index), focus: placeIn(segment, word.index + word.segment.length) }
    : caretAt(place)
}

/** The heading, the paragraph or the line of a list that a place lies in, for a third press. */
export function textAround(story: DesignText, place: StoryPosition): StorySelection {
  const segment = segmentsOf(story).find((one) => isSameText(one, place))
  return segment ? { anchor: placeIn(segment, 0), focus: placeIn(segment, segment.text.length) } : caretAt(place)
}
