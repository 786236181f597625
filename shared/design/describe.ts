// A design in one line, and its words as a text that can be laid out anew.
import { isSlideElement } from '../slides/deck.ts'
import { hasWords } from '../slides/text.ts'
import type { Words } from '../slides/types.ts'
import type { DesignText, DesignTextBlock } from './text.ts'
import { inReadingOrder, isTextFrame, storyIdOf } from './threads.ts'
import type { DesignBody, DesignElement } from './types.ts'

/** What an AI is told about the open design. */
export function describeDesignForAi({ width, height, pages, bleed, columns }: DesignBody): string {
  const counts = new Map<string, number>()
  for (const { type } of pages.flatMap(({ elements }) => elements)) counts.set(type, (counts.get(type) ?? 0) + 1)
  const elements = [...counts].map(([type, count]) => `${count} ${type}`).join(', ')
  const parts = [
    `Canvas ${Math.round(width)}x${Math.round(height)}px`,
    `${pages.length} page${pages.length === 1 ? '' : 's'}`,
    elements || 'no elements',
    ...(bleed ? [`${bleed}px bleed`] : []),
    ...(columns ? [`${columns.count}-column grid`] : []),
  ]
  return `${parts.join('. ')}.`
}

const textOf = ({ paragraphs }: Words) =>
  paragraphs
    .map(({ runs }) => runs.map(({ text }) => text).join(''))
    .join('\n')
    .trim()
const sizeOf = ({ paragraphs }: Words) =>
  Math.max(0, ...paragraphs.flatMap(({ runs }) => runs.map(({ fontSize = 16, bold }) => fontSize * (bold ? 1.15 : 1))))

/** Far larger than the rest of the text: it heads what follows. */
const HEADING = 1.5

/** What a laid-out publication made itself; everything else was added by hand. */
const PLANNED = /^(?:title|subtitle|head|folio|pq|img)-/

/** The words as they are now: whoever wrote on after the last layout does not get the old text back. */
function contentOfPublication({ pages, stories = {} }: DesignBody, source: DesignText): DesignText {
  const frames = pages.flatMap(({ elements }) => elements.filter(isTextFrame))
  const headOf = (kind: 'title' | 'subtitle'): DesignTextBlock[] => {
    const text = frames.filter(({ id }) => id.startsWith(`${kind}-`)).map(textOf)[0]
    return text ? [{ kind, text: text.replace(/\s+/g, ' ') }] : []
  }
  const added = pages.flatMap(({ elements }) =>
    partsOf(elements).flatMap((element) => (storyIdOf(element) || PLANNED.test(element.id) ? [] : blocksOf(element, Infinity))),
  )
  const blocks = [...headOf('title'), ...headOf('subtitle'), ...Object.values(stories).flatMap((story) => story.blocks), ...added]
  for (const [index, block] of source.blocks.entries()) if (block.kind === 'image') blocks.splice(index, 0, block)
  return { blocks }
}

/** Its title is the largest text of the first page; pictures come along, drawings that only decorate do not. */
export function contentOfDesign(design: DesignBody): DesignText {
  const { pages, sourceContent, stories = {}, layoutStyleId } = design
  if (sourceContent?.blocks.length && layoutStyleId) return contentOfPublication(design, sourceContent)
  if (sourceContent?.blocks.length) return sourceContent
  const used = new Set<string>()
  const loose = pages.flatMap(({ elements }) => elements.filter(isTextFrame))
  const plain = loose.filter((frame) => !frame.storyId && textOf(frame))
  const sizes = plain.map(sizeOf).sort((a, b) => a - b)
  const usual = sizes[Math.floor(sizes.length / 2)] ?? 0
  const first = pages[0]?.elements.filter(isTextFrame).filter((frame) => plain.includes(frame)) ?? []
  const title = [...first].sort((a, b) => sizeOf(b) - sizeOf(a)).find((frame) => sizeOf(frame) > usual || first.length === 1)
  const blocks: DesignTextBlock[] = title ? [{ kind: 'title', text: textOf(title).replace(/\s+/g, ' ') }] : []
  for (const { elements } of pages) {
    for (const element of partsOf(elements)) {
      if (element === title) continue
      const storyId = storyIdOf(element)
      if (storyId) {
        if (!used.has(storyId)) blocks.push(...(stories[storyId]?.blocks ?? []))
        used.add(storyId)
      } else blocks.push(...blocksOf(element, usual))
    }
  }
  return { blocks: withSubtitle(blocks) }
}

const partsOf = (elements: readonly DesignElement[]) => inReadingOrder(elements.filter(isSlideElement) as DesignElement[])

/** A story holds no tables: each row becomes a line, as where one is pasted. */
function blocksOf(element: DesignElement, usual: number): DesignTextBlock[] {
  if (element.type === 'image') {
    const { src, alt } = element
    return src.startsWith('data:image/svg') ? [] : [{ kind: 'image', src, ...(alt && { alt }) }]
  }
  if (element.type === 'table') {
    const lines = element.cells.map((row) => row.filter((cell) => cell.trim()).join(' · '))
    return lines.flatMap((text) => (text ? [{ kind: 'paragraph', text: text.replace(/\s+/g, ' ') }] : []))
  }
  return hasWords(element) ? blocksOfWords(element, usual) : []
}

const [SHORTEST_LIST, LONGEST_ITEM] = [3, 48]

function blocksOfWords(frame: Words, usual: number): DesignTextBlock[] {
  const text = textOf(frame)
  // A large numeral beside a step decorates it.
  if (/^\d{1,2}$/.test(text)) return []
  // Large words are broken into lines for their looks.
  if (text && sizeOf(frame) >= usual * HEADING) return [{ kind: 'heading', level: 1, text: text.replace(/\s+/g, ' ') }]
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const isList = lines.length >= SHORTEST_LIST && lines.every(({ length }) => length <= LONGEST_ITEM)
  if (isList) return [{ kind: 'list', ordered: false, items: lines }]
  return lines.map((line) => ({ kind: 'paragraph', text: line }))
}

const LONGEST_SUBTITLE = 90

/** The short line below a title belongs to it. */
function withSubtitle(blocks: readonly DesignTextBlock[]): DesignTextBlock[] {
  const [title, next, ...others] = blocks
  const isSubtitle = title?.kind === 'title' && next?.kind === 'paragraph' && others.length > 0 && next.text.length <= LONGEST_SUBTITLE
  return isSubtitle ? [title, { kind: 'subtitle', text: next.text }, ...others] : [...blocks]
}
