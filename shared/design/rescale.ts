// A whole design on another size of page.

import { boundsOf } from '../slides/arrange.ts'
import { isSlideElement } from '../slides/deck.ts'
import type { Paragraph, SlideElement } from '../slides/types.ts'
import { changeEverywhere } from './changes.ts'
import type { DesignSizePreset } from './sizes.ts'
import { isTextFrame } from './threads.ts'
import type { DesignBody, DesignElement, StyleRecord, StyleSheet } from './types.ts'

interface Factors {
  x: number
  y: number
  /** Of what has no direction, such as type. */
  both: number
}
const LEAST_TYPE = 6
const scaled = (length: number, by: number) => Math.round(length * by)
const scaledType = (size: number, by: number) => Math.max(LEAST_TYPE, scaled(size, by))
const hundredths = (length: number) => Math.round(length * 100) / 100

const rescaleWords = (paragraphs: readonly Paragraph[], by: number): Paragraph[] =>
  paragraphs.map((paragraph) => ({
    ...paragraph,
    runs: paragraph.runs.map((run) => (run.fontSize ? { ...run, fontSize: scaledType(run.fontSize, by) } : run)),
  }))

function rescaleElement(element: DesignElement, by: Factors): DesignElement {
  if (!isSlideElement(element)) return element
  const { x, y, w, h, wrap } = element
  const place = { x: scaled(x, by.x), y: scaled(y, by.y), w: scaled(w, by.x), h: scaled(h, by.y) }
  const around = wrap?.offset === undefined ? {} : { wrap: { ...wrap, offset: scaled(wrap.offset, by.both) } }
  if (isTextFrame(element)) {
    const { flowLines: _, overset: __, ...words } = element
    return { ...words, ...place, ...around, paragraphs: rescaleWords(words.paragraphs ?? [], by.both) } as DesignElement
  }
  if (element.type === 'line') {
    const ends = { x2: scaled(element.x2 ?? x + w, by.x), y2: scaled(element.y2 ?? y + h, by.y) }
    return { ...element, ...place, ...around, ...ends }
  }
  if (element.type === 'table') return { ...element, ...place, ...around, fontSize: scaledType(element.fontSize ?? 16, by.both) }
  if (element.type === 'shape' && element.paragraphs)
    return { ...element, ...place, ...around, paragraphs: rescaleWords(element.paragraphs, by.both) }
  return { ...element, ...place, ...around }
}

/** What comes from a larger page, made smaller so that all of it can be seen. */
export function fitElements<E extends SlideElement>(elements: readonly E[], room: { w: number; h: number }): E[] {
  const bounds = boundsOf(elements)
  const by = bounds ? Math.min(room.w / Math.max(1, bounds.w), room.h / Math.max(1, bounds.h)) : 1
  return by >= 1 ? [...elements] : elements.map((element) => rescaleElement(element, { x: by, y: by, both: by }) as E)
}

/** What a style measures in pixels; a line height is a share of the type. */
const LENGTHS = ['fontSize', 'spaceBefore', 'spaceAfter', 'indent', 'leftInset', 'rightInset', 'letterSpacing']

function rescaleStyles({ paragraph, ...rest }: StyleSheet, by: number): StyleSheet {
  const rescaleStyle = (style: StyleRecord): StyleRecord => {
    const props = (style.props ?? {}) as Record<string, unknown>
    const next = Object.entries(props).map(([name, value]) => [
      name,
      LENGTHS.includes(name) && typeof value === 'number' ? hundredths(value * by) : value,
    ])
    return { ...style, props: Object.fromEntries(next) }
  }
  return { ...rest, paragraph: paragraph.map(rescaleStyle) }
}

export function rescaleDesign(design: DesignBody, { w, h, category }: Pick<DesignSizePreset, 'w' | 'h' | 'category'>): DesignBody {
  const x = design.width ? w / design.width : 1
  const y = design.height ? h / design.height : 1
  const by: Factors = { x, y, both: (x + y) / 2 }
  const { margins, columns, guides, bleed, paragraphStyles, baselineGrid } = design
  const moved = changeEverywhere(design, (element) => rescaleElement(element, by))
  return {
    ...moved,
    width: w,
    height: h,
    category,
    ...(margins && {
      margins: {
        top: scaled(margins.top, y),
        right: scaled(margins.right, x),
        bottom: scaled(margins.bottom, y),
        left: scaled(margins.left, x),
      },
    }),
    ...(columns && { columns: { ...columns, gutter: columns.gutter * x } }),
    ...(guides && { guides: { v: guides.v.map((at) => at * x), h: guides.h.map((at) => at * y) } }),
    ...(bleed !== undefined && { bleed: Math.max(0, scaled(bleed, by.both)) }),
    ...(paragraphStyles && { paragraphStyles: rescaleStyles(paragraphStyles, by.both) }),
    ...(baselineGrid && {
      baselineGrid: {
        spacing: hundredths(baselineGrid.spacing * by.both),
        ...(baselineGrid.offset !== undefined && { offset: hundredths(baselineGrid.offset * y) }),
      },
    }),
  }
}
