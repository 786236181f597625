// The few kinds of element that templates and layouts are made of.
import type { Box, Fill, ImageElement, ShapeElement, TextAlign, TextElement } from '../../slides/types.ts'
import { solid } from './palette.ts'

/** Large words stand closer than running text. */
export const TIGHT = 1.1
const LOOSE = 1.35

/** How wide letters are, as shares of their size: sizes are chosen before any font is at hand. */
const letterWidth = (letter: string): number => {
  if (/[MW%@]/.test(letter)) return 0.92
  if (/[A-Z]/.test(letter)) return 0.7
  if (/[\dmw]/.test(letter)) return 0.66
  return /[\s.,;:!'|ijlt]/.test(letter) ? 0.31 : 0.57
}
const widthOf = (text: string) => [...text].reduce((sum, letter) => sum + letterWidth(letter), 0)

function linesIn(text: string, room: number): number {
  return text.split('\n').reduce((lines, line) => {
    let [count, used] = [1, 0]
    for (const word of line.split(' ')) {
      const width = widthOf(word)
      if (used && used + 0.28 + width > room) {
        count++
        used = width
      } else used += (used ? 0.28 : 0) + width
    }
    return lines + count
  }, 0)
}

const SMALLEST = 6
/** The wanted size, or the largest below it at which no line and no word is cut off. */
export function fittingSize(text: string, wanted: number, { w, h }: Pick<Box, 'w' | 'h'>, lineHeight = LOOSE): number {
  const longest = Math.max(0.1, ...text.split(/\s+/).map(widthOf))
  let size = Math.round(wanted)
  while (size > SMALLEST && (longest * size > w || linesIn(text, w / size) * size * lineHeight > h + 1)) size--
  return size
}

interface Words {
  text: string
  size: number
  color: string
  font: string
  bold?: boolean
  align?: TextAlign
  vAlign?: 'top' | 'middle' | 'bottom'
  lineHeight?: number
}
type Placed = Box & { id: string; z: number }

export function textAt(
  place: Placed,
  { text, size, color, font, bold, align = 'left', vAlign = 'top', lineHeight = LOOSE }: Words,
): TextElement {
  return {
    ...place,
    type: 'text',
    fontFamily: font,
    vAlign,
    lineHeight,
    paragraphs: [{ align, runs: [{ text, ...(bold && { bold }), color, fontSize: Math.round(size) }] }],
  }
}

export const rectAt = (place: Placed, fill: string | Fill, more: Partial<ShapeElement> = {}): ShapeElement => ({
  ...place,
  type: 'shape',
  shape: 'rect',
  fill: typeof fill === 'string' ? solid(fill) : fill,
  ...more,
})

/** Around that point. */
export const blobAt = (id: string, z: number, { x, y, across }: { x: number; y: number; across: number }, color: string): ShapeElement => ({
  ...{ id, z, x: x - across / 2, y: y - across / 2, w: across, h: across },
  ...{ type: 'shape', shape: 'ellipse', fill: solid(color) },
})

/** A drawing has no pixels of its own, so it is sharp at every size. */
export const drawingAt = (place: Placed, svg: string, more: Partial<ImageElement> = {}): ImageElement => ({
  ...place,
  type: 'image',
  src: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`,
  fit: 'contain',
  lockAspect: true,
  ...more,
})
