// Stories run through linked text frames. Here frames are linked and set loose, and a story gets room to go on.
import { newId } from '../newId.ts'
import type { BrandKit } from '../records/document.ts'
import { boxOf } from '../slides/arrange.ts'
import { isSlideElement } from '../slides/deck.ts'
import type { Box, Paragraph, SlideElement, TextElement, TextRun } from '../slides/types.ts'
import { defaultMargins } from './body.ts'
import { changeEverywhere, withPages } from './changes.ts'
import { resolveFootnoteMarkers } from './flow/notes.ts'
import { storyFrames, storyParagraphs } from './flow/reflow.ts'
import type { StyleProps } from './flow/styles.ts'
import { columnBoxes } from './grid.ts'
import { masterForPage } from './pages.ts'
import { styleLike } from './paragraphStyles.ts'
import { renumberNotes } from './story/edits.ts'
import { type DesignText, type DesignTextBlock, storyNotes } from './text.ts'
import type { DesignBody, DesignElement, DesignPage, FlowLine, StoryFrame } from './types.ts'

export type FrameElement = TextElement & StoryFrame
export const isTextFrame = (element: DesignElement | undefined): element is FrameElement => element?.type === 'text'
export const storyIdOf = (element: DesignElement | undefined): string | undefined =>
  isTextFrame(element) && element.storyId ? element.storyId : undefined

/** What a new text frame says until somebody types into it. */
export const PLACEHOLDER = 'Your text'

export function newFrame(box: Box, storyId: string, storyOrder: number, z: number): DesignElement {
  const { x, y, w, h } = box
  const place = { x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) }
  return { id: newId(), type: 'text', ...place, z, paragraphs: [], storyId, storyOrder }
}

const pageId = () => `pg-${newId()}`
export const newPage = (design: DesignBody, elements: DesignElement[] = []): DesignPage => ({
  id: pageId(),
  background: design.pages[0]?.background ?? design.background,
  elements,
})

/** What somebody gave all words of a paragraph. */
function lookOf({ fontFamily }: TextElement, { runs, align }: Paragraph): StyleProps {
  const shared = <Name extends 'fontSize' | 'bold' | 'italic' | 'color'>(name: Name) => {
    const value = runs[0]?.[name]
    return value && runs.every((run) => run[name] === value) ? { [name]: value } : {}
  }
  const letters = { ...shared('fontSize'), ...shared('bold'), ...shared('italic'), ...shared('color') }
  return { ...letters, ...(fontFamily && { fontFamily }), ...(align && align !== 'left' && { align }) }
}

function blocksOf(element: TextElement, styleOf?: (basedOn: string, look: StyleProps) => string): DesignTextBlock[] {
  const blocks: DesignTextBlock[] = []
  for (const paragraph of element.paragraphs) {
    const { runs, listStyle } = paragraph
    const text = runs.map((run) => run.text).join('')
    const ordered = listStyle === 'number'
    const isItem = listStyle === 'bullet' || ordered
    const look = lookOf(element, paragraph)
    const styleId = text && Object.keys(look).length ? styleOf?.(isItem ? 'list' : 'body', look) : undefined
    const style = styleId ? { styleId } : {}
    const last = blocks.at(-1)
    if (!isItem) blocks.push({ kind: 'paragraph', text, ...style })
    else if (last?.kind === 'list' && last.ordered === ordered && last.styleId === styleId) last.items.push(text)
    else blocks.push({ kind: 'list', ordered, items: [text], ...style })
  }
  return blocks
}
const isBlank = (blocks: readonly DesignTextBlock[]) =>
  blocks.every((block) => block.kind === 'paragraph' && (!block.text.trim() || block.text === PLACEHOLDER))

const beside = (a: Box, b: Box) => a.x + a.w <= b.x + b.w / 4 || b.x + b.w <= a.x + a.w / 4
/** From the left column to the right one, and each from the top. */
export const inReadingOrder = <Frame extends Box>(frames: readonly Frame[]): Frame[] =>
  [...frames].sort((a, b) => (beside(a, b) ? a.x - b.x : a.y - b.y))

function setLoose(element: FrameElement): FrameElement {
  const { storyId: _, storyOrder: __, flowLines: ___, overset: ____, ...rest } = element
  return rest as FrameElement
}

/** At its end, in that order, with the words they hold and how those look. */
export function addToStory(design: DesignBody, storyId: string, frames: readonly FrameElement[], kit?: BrandKit): DesignBody {
  const added = frames.filter((frame) => frame.storyId !== storyId)
  if (!added.length) return design
  const ids = new Set(added.map(({ id }) => id))
  let order = Math.max(0, ...storyFrames(design, storyId).map(({ element }) => element.storyOrder ?? 0))
  const orders = new Map(added.map((frame) => [frame.id, ++order]))
  const linked = changeEverywhere(design, (element) => {
    const storyOrder = orders.get(element.id)
    if (storyOrder === undefined || !isTextFrame(element)) return element
    return { ...setLoose(element), paragraphs: [], storyId, storyOrder } as DesignElement
  })
  // The sizes of the styles go by the frames of the stories, this one among them.
  let styled: DesignBody = { ...linked, stories: { ...design.stories, [storyId]: design.stories?.[storyId] ?? { blocks: [] } } }
  const styleOf = (basedOn: string, look: StyleProps) => {
    const { design: next, id } = styleLike(styled, basedOn, look, kit)
    styled = next
    return id
  }
  const wordsOf = (frame: FrameElement): DesignTextBlock[] => {
    if (!frame.storyId) return isBlank(blocksOf(frame)) ? [] : blocksOf(frame, styleOf)
    // The rest of that story may stand in frames that nobody chose: its words stay with them.
    const isShared = storyFrames(design, frame.storyId).some(({ element }) => !ids.has(element.id))
    return isShared ? [] : (design.stories?.[frame.storyId]?.blocks ?? [])
  }
  // Two frames of one story bring its words once.
  const blocks = [...(design.stories?.[storyId]?.blocks ?? [])]
  for (const brought of new Set(added.map(wordsOf))) if (!isBlank(brought)) blocks.push(...renumberNotes({ blocks }, brought))
  const story: DesignText = { blocks: blocks.length ? blocks : [{ kind: 'paragraph', text: '' }] }
  return withoutLooseStories({ ...styled, stories: { ...design.stories, [storyId]: story } })
}

/** The chosen frames of the open page become one story. A story among them goes on in the others, before it goes on elsewhere. */
export function linkFrames(design: DesignBody, ids: ReadonlySet<string>, kit?: BrandKit): DesignBody {
  const frames = inReadingOrder(design.elements.filter((element): element is FrameElement => ids.has(element.id) && isTextFrame(element)))
  if (frames.length < 2) return design
  const storyId = frames.find((frame) => frame.storyId)?.storyId ?? newId()
  const linked = addToStory(design, storyId, frames, kit)
  const order = storyFrames(linked, storyId).map(({ element }) => element.id)
  for (const [at, frame] of frames.entries()) {
    const before = frames[at - 1]
    // One with words of its own has brought them to the end, and goes on showing them.
    if (!before || frame.storyId || !isBlank(blocksOf(frame))) continue
    order.splice(order.indexOf(frame.id), 1)
    order.splice(order.indexOf(before.id) + 1, 0, frame.id)
  }
  return changeEverywhere(linked, (element) =>
    storyIdOf(element) === storyId ? ({ ...element, storyOrder: order.indexOf(element.id) + 1 } as DesignElement) : element,
  )
}

const listOf = (bullet?: string): Pick<Paragraph, 'listStyle'> => (bullet ? { listStyle: /\d/.test(bullet) ? 'number' : 'bullet' } : {})

/** The words that a frame shows, with their looks. */
export function paragraphsOfLines(lines: readonly FlowLine[]): Paragraph[] {
  const paragraphs: Paragraph[] = []
  let last: FlowLine | null = null
  for (const line of lines) {
    if (line.footnote) continue
    const { text, para, start, size, color, bold, italic, align, bullet, dropCap } = line
    const before = last?.para === para ? paragraphs.at(-1)?.runs[0] : undefined
    if (before && last) {
      // A hyphen that was only set for the break is not part of the word.
      const isBroken = last.end === start
      const isHyphen = isBroken && last.text.endsWith('-') && last.text.length > last.end - last.start
      before.text = isBroken ? (isHyphen ? before.text.slice(0, -1) : before.text) + text : `${before.text} ${text}`
    } else {
      const look: Omit<TextRun, 'text'> = { fontSize: size, ...(color && { color }), ...(bold && { bold }), ...(italic && { italic }) }
      paragraphs.push({ runs: [{ text: (dropCap?.text ?? '') + text, ...look }], align, ...listOf(bullet) })
    }
    last = line
  }
  return paragraphs
}

/** With what no frame has had room for, and the notes at the end. */
function paragraphsOfStory(design: DesignBody, { storyId = '', w }: FrameElement, kit?: BrandKit): Paragraph[] {
  const story = design.stories?.[storyId] ?? { blocks: [] }
  const words = resolveFootnoteMarkers(storyParagraphs(design, story, w, kit), storyNotes(story))
  const notes = words.flatMap(({ footnoteRefs = [], style }) =>
    footnoteRefs.map(({ marker, text }) => ({ text: `${marker} ${text}`, style: { ...style, bullet: '' } })),
  )
  return [...words, ...notes].map(({ text, style: { fontSize, bold, italic, color, align, bullet } }) => {
    const look = { fontSize, ...(color && { color }), ...(bold && { bold }), ...(italic && { italic }) }
    return { runs: [{ text, ...look }], align, ...listOf(bullet) }
  })
}

/** It keeps the words it showed, and the story flows on without it. The last one keeps all of them. */
export function unlinkFrame(design: DesignBody, id: string, kit?: BrandKit): DesignBody {
  const unlinked = changeEverywhere(design, (element) => {
    if (element.id !== id || !isTextFrame(element) || !element.storyId) return element
    const { flowLines = [], storyId } = element
    const isLast = storyFrames(design, storyId).length < 2
    const paragraphs = isLast ? paragraphsOfStory(design, element, kit) : paragraphsOfLines(flowLines)
    const family = flowLines.find((line) => line.family)?.family
    const words = paragraphs.length ? paragraphs : [{ runs: [{ text: '' }] }]
    return { ...setLoose(element), ...(family && { fontFamily: family }), paragraphs: words } as DesignElement
  })
  return withoutLooseStories(unlinked)
}

/** A story that no frame shows could never be seen again. */
export function withoutLooseStories(design: DesignBody): DesignBody {
  const { stories, ...rest } = design
  if (!stories) return design
  const shown = new Set(design.pages.flatMap(({ elements }) => elements.map(storyIdOf)))
  const kept = Object.entries(stories).filter(([id]) => shown.has(id))
  if (kept.length === Object.keys(stories).length) return design
  return { ...rest, ...(kept.length && { stories: Object.fromEntries(kept) }) }
}

const topOf = (elements: readonly DesignElement[]) => Math.max(10, ...elements.map(({ z }) => z || 0))

/** What a master puts at the head and the foot of a page stays readable; what reaches further into the page is a ground. */
function clearOfMaster(design: DesignBody, page: DesignPage | undefined, boxes: readonly Box[]): Box[] {
  const third = design.height / 3
  const things = (masterForPage(design, page ?? {})?.elements ?? []).map((one) => boxOf(one as SlideElement))
  const top = Math.max(0, ...things.map(({ y, h }) => y + h).filter((end) => end <= third))
  const bottom = Math.min(design.height, ...things.map(({ y }) => y).filter((start) => start >= 2 * third))
  return boxes.map((box) => {
    const y = Math.max(box.y, top)
    return { ...box, y, h: Math.min(box.y + box.h, bottom) - y }
  })
}

/** On a new page at the end, in the columns of the design. */
export function addStoryPage(design: DesignBody, storyId: string): DesignBody {
  const last = storyFrames(design, storyId).at(-1)
  if (!last) return design
  const order = last.element.storyOrder ?? 0
  const frames = clearOfMaster(design, undefined, columnBoxes(design)).map((box, at) => {
    const { flowLines: _, overset: __, paragraphs: ___, ...look } = last.element
    const { id, x, y, w, h, storyOrder } = newFrame(box, storyId, order + 1 + at, look.z) as FrameElement
    return { ...look, id, x, y, w, h, storyOrder, paragraphs: [] } as DesignElement
  })
  return withPages({ ...design, editingMasterId: null }, [...design.pages, newPage(design, frames)], design.pages.length)
}

const MOST_POURED_PAGES = 200
/** Shares of the page: a ground below everything else, and what is left to be worth beginning in. */
const GROUND = 0.8
const LEAST_ROOM = 0.25

/** The columns below what stands on the page; none where hardly any room is left. */
function roomOn(design: DesignBody, page: DesignPage | undefined): Box[] {
  const { width: w, height: h, margins = defaultMargins({ w, h }), columns = { count: 1, gutter: 0 } } = design
  const boxes = clearOfMaster(design, page, columnBoxes({ width: w, height: h, margins, columns }))
  const things = (page?.elements ?? []).filter((element) => element.w * element.h < GROUND * w * h).map((one) => boxOf(one as SlideElement))
  if (!things.length) return boxes
  const top = Math.max(...things.map((box) => box.y + box.h)) + columns.gutter
  return boxes.flatMap((box) => {
    const y = Math.max(box.y, top)
    const left = box.y + box.h - y
    return left >= LEAST_ROOM * h ? [{ ...box, y, h: left }] : []
  })
}

/** Lays a text into the columns of the open page and of the empty ones after it, and adds pages until it has room. `reflow` fills frames. */
export function pourStory(
  design: DesignBody,
  story: DesignText,
  reflow: (design: DesignBody) => DesignBody,
): { design: DesignBody; storyId: string } {
  const storyId = newId()
  let next: DesignBody = { ...design, stories: { ...design.stories, [storyId]: story } }
  let open = design.activePage
  let order = 0
  for (let index = open; index < design.activePage + MOST_POURED_PAGES; index++) {
    const isFirst = index === design.activePage
    const isTaken = !isFirst && !!next.pages[index]?.elements.length
    const page = isTaken ? undefined : next.pages[index]
    const boxes = roomOn(next, page)
    if (!boxes.length && isFirst) continue
    if (!order) open = index
    const top = topOf(page?.elements ?? [])
    const frames = boxes.map((box) => newFrame(box, storyId, ++order, top + 1))
    const pages = page
      ? next.pages.with(index, { ...page, elements: [...page.elements, ...frames] })
      : next.pages.toSpliced(index, 0, newPage(next, frames))
    next = reflow(withPages(next, pages, open))
    const placed = storyFrames(next, storyId)
    // A note that is higher than any frame would ask for pages without end.
    const isUseful = placed.slice(-boxes.length).some(({ element }) => element.flowLines?.length)
    if (!isUseful || !placed.at(-1)?.element.overset) break
  }
  return { design: next, storyId }
}

/** For a copy that comes from outside: what cannot be drawn is passed over. */
export const drawableElements = (elements: readonly unknown[]): DesignElement[] =>
  elements.filter((element): element is DesignElement => isSlideElement(element))
