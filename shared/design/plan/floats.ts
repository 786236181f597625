// Pictures and lifted sentences: they stand in the pages, and the text runs around them.

import { newId } from '../../newId.ts'
import type { ImageElement, TextElement } from '../../slides/types.ts'
import type { TypeScale } from '../flow/styles.ts'
import type { DesignText } from '../text.ts'
import type { DesignElement } from '../types.ts'
import { type LayoutPlan, LONG_PARAGRAPH, pickPullQuote } from './advice.ts'
import type { LayoutStyle } from './looks.ts'

export interface FloatingElement {
  /** Where in the text it belongs, from 0 to 1. */
  at: number
  element: DesignElement
}
export interface Grid {
  columns: number
  colW: number
  gutter: number
  margin: number
  boxW: number
}

const PICTURE_SHAPE = 0.62
const MOST_PULL_QUOTES = 3
const IN_FRONT = 4

function pictureWidth(scale: string | undefined, { boxW, colW, columns, gutter }: Grid): number {
  const own = scale ?? (columns > 1 ? 'half' : 'full')
  if (own === 'full') return boxW
  return own === 'half' ? Math.min(boxW, colW * Math.min(columns, 2) + gutter) : colW
}

/** The paragraphs that the plan names, else the longest ones. */
function quotedBlocks({ blocks }: DesignText, { pullQuoteBlocks = [] }: LayoutPlan): readonly number[] {
  if (pullQuoteBlocks.length) return pullQuoteBlocks
  const long = blocks.flatMap((block, index) =>
    block.kind === 'paragraph' && block.text.length > LONG_PARAGRAPH ? { index, length: block.text.length } : [],
  )
  return long
    .sort((a, b) => b.length - a.length)
    .slice(0, MOST_PULL_QUOTES)
    .map(({ index }) => index)
}

interface FloatsInput {
  content: DesignText
  style: LayoutStyle
  plan: LayoutPlan
  scale: TypeScale
  grid: Grid
}

export function planFloatingElements({ content, style, plan, scale, grid }: FloatsInput): FloatingElement[] {
  const { blocks } = content
  const count = Math.max(1, blocks.length)
  const pictures = blocks.flatMap((block, index): FloatingElement[] => {
    if (block.kind !== 'image') return []
    const w = Math.round(pictureWidth(plan.imageScale?.[index], grid))
    const element: ImageElement & { wrap: DesignElement['wrap'] } = {
      ...{ id: `img-${newId()}`, type: 'image', x: grid.margin, y: 0, w, h: Math.round(w * PICTURE_SHAPE), z: IN_FRONT },
      ...{ src: block.src, fit: 'cover', ...(block.alt && { alt: block.alt }) },
      wrap: { mode: 'square', offset: Math.round(scale.body * 0.9) },
    }
    return [{ at: index / count, element: element as DesignElement }]
  })
  if (!style.pullQuotes) return pictures
  const width = Math.round(grid.columns > 1 ? grid.colW : grid.boxW * PICTURE_SHAPE)
  const quotes = quotedBlocks(content, plan).flatMap((index): FloatingElement[] => {
    const block = blocks[index]
    const sentence = block?.kind === 'paragraph' ? pickPullQuote(block.text) : undefined
    if (!sentence) return []
    const lines = Math.max(2, Math.ceil(sentence.length / Math.max(12, width / (scale.quote * 0.5))))
    const run = { text: sentence, fontSize: Math.round(scale.quote), color: scale.accent, bold: true }
    const element: TextElement & { wrap: DesignElement['wrap'] } = {
      ...{ id: `pq-${newId()}`, type: 'text', x: grid.margin, y: 0, w: width, h: Math.round(scale.quote * 1.35 * lines), z: IN_FRONT },
      ...{ fontFamily: scale.headFamily, lineHeight: 1.25, paragraphs: [{ runs: [run] }] },
      wrap: { mode: 'square', offset: Math.round(scale.body * 1.1) },
    }
    return [{ at: index / count, element: element as DesignElement }]
  })
  return [...pictures, ...quotes]
}
