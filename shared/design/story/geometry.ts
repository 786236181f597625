// Where a place of a story lies on its pages, and which place lies at a point. All lengths are those of the page.
import { storyFrames } from '../flow/reflow.ts'
import { fontOf } from '../flow/styles.ts'
import type { FlowParagraph, Measure } from '../flow/types.ts'
import { measureLetters } from '../flow/words.ts'
import type { DesignText } from '../text.ts'
import type { DesignBody, FlowLine } from '../types.ts'
import { isCollapsed, isSameText, rangeOf, type Segment, type StoryPosition, type StorySelection } from './places.ts'

interface PlacedLine {
  line: FlowLine
  paragraph: FlowParagraph
  pageIndex: number
  frameId: string
  /** Of the frame, on its page. */
  left: number
  top: number
  /** The first place behind it that another line shows. */
  until: number
}

/** The lines that show the running text, in its order. */
function placedLines(design: DesignBody, storyId: string, paragraphs: readonly FlowParagraph[]): PlacedLine[] {
  const placed = storyFrames(design, storyId).flatMap(({ element, page }) => {
    const pageIndex = design.pages.indexOf(page)
    return (element.flowLines ?? []).flatMap((line) => {
      const paragraph = line.footnote ? undefined : paragraphs[line.para]
      return paragraph ? [{ line, paragraph, pageIndex, frameId: element.id, left: element.x, top: element.y, until: 0 }] : []
    })
  })
  placed.forEach((own, at) => {
    const next = placed[at + 1]
    own.until = next?.line.para === own.line.para ? next.line.start : own.paragraph.text.length
  })
  return placed
}

const tokenOf = (id: string) => `[^${id}]`

/** Marks of notes are shorter than what stands for them in the story. */
function toFlow({ footnoteRefs = [] }: FlowParagraph, offset: number): number {
  let longer = 0
  for (const { id, marker, offset: at } of footnoteRefs) {
    const start = at + longer
    if (offset <= start) break
    const token = tokenOf(id).length
    if (offset < start + token) return at + marker.length
    longer += token - marker.length
  }
  return offset - longer
}
function toStory({ footnoteRefs = [] }: FlowParagraph, offset: number): number {
  let longer = 0
  for (const { id, marker, offset: at } of footnoteRefs) {
    if (offset <= at) break
    longer += tokenOf(id).length - marker.length
    if (offset < at + marker.length) return at + marker.length + longer
  }
  return offset + longer
}

const SPACES = /[^\S\u00a0\u2007\u202f\ufeff]+/g

/** The letters of a line as they are drawn, up to that place of the paragraph. */
function shownUntil({ line, paragraph }: PlacedLine, offset: number): string {
  const cap = line.dropCap?.text.length ?? 0
  const from = line.start + cap
  // A line joins its words with single blanks, whatever was typed between them.
  return paragraph.text.slice(from, Math.max(from, offset)).replace(SPACES, ' ')
}

function xAt(placed: PlacedLine, offset: number, measure: Measure): number {
  const { line, left } = placed
  const { align, size, family = '', lastOfPara, letterSpacing = 0 } = line
  const font = fontOf({ fontSize: size, fontFamily: family, bold: line.bold ?? false, italic: line.italic ?? false })
  const widthOf = (text: string) => measureLetters(text, { font, letterSpacing }, measure)
  const prefix = shownUntil(placed, offset)
  const spare = align === 'left' || (align === 'justify' && lastOfPara) ? 0 : line.w - widthOf(line.text)
  const blanks = (text: string) => text.split(' ').length - 1
  const share = align === 'justify' ? blanks(prefix) / Math.max(1, blanks(line.text)) : align === 'right' ? 1 : 0.5
  return left + line.x + widthOf(prefix) + spare * Math.min(1, share)
}

export interface CaretBox {
  pageIndex: number
  frameId: string
  x: number
  y: number
  h: number
}

const lineAt = (lines: readonly PlacedLine[], place: StoryPosition): PlacedLine | undefined => {
  const own = lines.filter(({ paragraph }) => isSameText(paragraph.source, place))
  const [first] = own
  if (!first) return undefined
  const offset = toFlow(first.paragraph, place.offset)
  return own.findLast(({ line }) => line.start <= offset) ?? first
}

/** Nothing for a place that no frame has room for. */
export function caretRectFor(
  design: DesignBody,
  storyId: string,
  paragraphs: readonly FlowParagraph[],
  place: StoryPosition,
  measure: Measure,
): CaretBox | undefined {
  const placed = lineAt(placedLines(design, storyId, paragraphs), place)
  if (!placed) return paragraphs.some(({ source }) => isSameText(source, place)) ? undefined : emptyCaret(design, storyId)
  const { line, paragraph, pageIndex, frameId, top } = placed
  return { pageIndex, frameId, x: xAt(placed, toFlow(paragraph, place.offset), measure), y: top + line.y, h: line.lh }
}

const EMPTY_LINE = 20
function emptyCaret(design: DesignBody, storyId: string): CaretBox | undefined {
  const [first] = storyFrames(design, storyId)
  if (!first) return undefined
  const { id: frameId, x, y, h } = first.element
  return { pageIndex: design.pages.indexOf(first.page), frameId, x, y, h: Math.min(h, EMPTY_LINE) }
}

export interface PagePoint {
  pageIndex: number
  x: number
  y: number
}
const UP_BEFORE_ASIDE = 1000

export function positionAtPoint(
  design: DesignBody,
  storyId: string,
  paragraphs: readonly FlowParagraph[],
  { pageIndex, x, y }: PagePoint,
  measure: Measure,
): StoryPosition | undefined {
  const beyond = (value: number, from: number, length: number) => Math.max(from - value, 0, value - from - length)
  let nearest: { placed: PlacedLine; distance: number } | undefined
  for (const placed of placedLines(design, storyId, paragraphs)) {
    const { line, left, top } = placed
    if (placed.pageIndex !== pageIndex || !placed.paragraph.source) continue
    const distance = beyond(y, top + line.y, line.lh) * UP_BEFORE_ASIDE + beyond(x, left + line.x, line.w)
    if (!nearest || distance < nearest.distance) nearest = { placed, distance }
  }
  const source = nearest?.placed.paragraph.source
  if (!nearest || !source) return undefined
  const { placed } = nearest
  const { line, paragraph } = placed
  const ends = [...new Intl.Segmenter('en', { granularity: 'grapheme' }).segment(paragraph.text.slice(line.start, line.end))]
  let offset = line.end
  let before = xAt(placed, line.start, measure)
  for (const { index, segment } of ends) {
    const after = xAt(placed, line.start + index + segment.length, measure)
    if (x < (before + after) / 2) {
      offset = line.start + index
      break
    }
    before = after
  }
  return { ...source, offset: toStory(paragraph, offset) }
}

/** On the line above or below, across frames and pages; `x` is kept by whoever goes on. */
export function placeOnNextLine(
  design: DesignBody,
  storyId: string,
  paragraphs: readonly FlowParagraph[],
  { place, by, measure }: { place: StoryPosition; by: 1 | -1; measure: Measure },
): StoryPosition | undefined {
  const lines = placedLines(design, storyId, paragraphs).filter(({ paragraph }) => paragraph.source)
  const own = lineAt(lines, place)
  if (!own) return undefined
  // Parts of one line stand left and right of a picture.
  const isElsewhere = (other: PlacedLine) => other.frameId !== own.frameId || other.line.y !== own.line.y
  const at = lines.indexOf(own)
  const next = by > 0 ? lines.slice(at + 1).find(isElsewhere) : lines.slice(0, at).findLast(isElsewhere)
  if (!next) return undefined
  const x = xAt(own, toFlow(own.paragraph, place.offset), measure) - own.left + next.left
  return positionAtPoint(
    design,
    storyId,
    paragraphs,
    { pageIndex: next.pageIndex, x, y: next.top + next.line.y + next.line.lh / 2 },
    measure,
  )
}

export interface SelectionRect extends PagePoint {
  w: number
  h: number
}
const EMPTY_WIDTH = 0.4

export function selectionRects(
  design: DesignBody,
  storyId: string,
  paragraphs: readonly FlowParagraph[],
  { story, selection, measure }: { story: DesignText; selection: StorySelection; measure: Measure },
): SelectionRect[] {
  const range = isCollapsed(selection) ? null : rangeOf(story, selection)
  if (!range) return []
  const { segments, first, last, from, to } = range
  const chosen = segments.slice(first, last + 1)
  return placedLines(design, storyId, paragraphs).flatMap((placed): SelectionRect[] => {
    const { line, paragraph, pageIndex, left, top } = placed
    const at = chosen.findIndex((segment: Segment) => isSameText(segment, paragraph.source))
    if (at < 0) return []
    const start = Math.max(line.start, at ? 0 : toFlow(paragraph, from))
    const end = Math.min(line.end, first + at === last ? toFlow(paragraph, to) : line.end)
    const box = { pageIndex, y: top + line.y, h: line.lh }
    const isEmpty = !line.text && at > 0 && first + at < last
    if (isEmpty) return [{ ...box, x: left + line.x, w: EMPTY_WIDTH * line.size }]
    if (end <= start) return []
    const x = xAt(placed, start, measure)
    return [{ ...box, x, w: xAt(placed, end, measure) - x }]
  })
}
