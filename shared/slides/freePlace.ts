// Where something new stands free on a page, so that it covers none of the words there.
import { boxOf } from './arrange.ts'
import { paragraphText } from './text.ts'
import type { Box, SlideElement } from './types.ts'

const STEP = 20
const GAP = 16
const MARGIN = 40
/** A chart or table may be that much smaller to stand free. */
const SCALES = [1, 0.8, 0.65]
/** What covers so much of the page is its ground. */
const GROUND = 0.85
/** Of a letter's size: how wide one is, and how far the lines are apart. */
const LETTER = { width: 0.52, line: 1.4 }

/** A box for a text is mostly higher than its words. */
function taken(element: SlideElement): Box {
  const box = boxOf(element)
  if (element.type !== 'text' || (element.vAlign ?? 'top') !== 'top') return box
  const height = element.paragraphs.reduce((sum, paragraph) => {
    const size = Math.max(0, ...paragraph.runs.map(({ fontSize = 0 }) => fontSize)) || 26
    const lines = Math.max(1, Math.ceil((paragraphText(paragraph).length * size * LETTER.width) / Math.max(1, box.w)))
    return sum + lines * size * LETTER.line
  }, 0)
  return { ...box, h: Math.min(box.h, height) }
}

const meet = (a: Box, b: Box) => a.x < b.x + b.w + GAP && b.x < a.x + a.w + GAP && a.y < b.y + b.h + GAP && b.y < a.y + a.h + GAP

/** As near to the middle as there is room. Null when there is none. */
export function freePlace(page: { w: number; h: number }, elements: readonly SlideElement[], wanted: { w: number; h: number }): Box | null {
  const others = elements.filter(({ w, h }) => w * h < GROUND * page.w * page.h).map(taken)
  for (const scale of SCALES) {
    const [w, h] = [Math.round(wanted.w * scale), Math.round(wanted.h * scale)]
    const middle = { x: Math.round((page.w - w) / 2), y: Math.round((page.h - h) / 2) }
    let found: Box | null = null
    let nearest = Number.POSITIVE_INFINITY
    for (let down = MARGIN - middle.y; down <= page.h - MARGIN - h - middle.y; down += STEP) {
      for (let across = MARGIN - middle.x; across <= page.w - MARGIN - w - middle.x; across += STEP) {
        const away = Math.hypot(across, down)
        const box = { x: middle.x + across, y: middle.y + down, w, h }
        if (away >= nearest || others.some((other) => meet(box, other))) continue
        found = box
        nearest = away
      }
    }
    const centred = { ...middle, w, h }
    if (found) return others.some((other) => meet(centred, other)) ? found : centred
  }
  return null
}
