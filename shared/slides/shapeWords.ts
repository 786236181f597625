// Words inside a shape: where they stand, and in what colour when they have none of their own.
import { mixColours, readableTextOn, readColour } from '../colours.ts'
import type { ShapeElement, Sides, SlideTheme, Words } from './types.ts'

/** Usual in presentations: a tenth and a twentieth of an inch. */
export const USUAL_INSETS: Sides = { top: 4.8, right: 9.6, bottom: 4.8, left: 9.6 }

/** From the middle of an arc to the corner of its box. */
const ROUND = 1 - Math.SQRT1_2

/** The corners of round and pointed shapes have no room. */
function cornersOf({ shape, cornerRadius, w, h }: ShapeElement): Sides {
  if (shape === 'triangle') return { top: h / 2, right: w / 4, bottom: 0, left: w / 4 }
  const usual = shape === 'roundRect' ? 16 : 0
  const radius = shape === 'ellipse' ? { x: w / 2, y: h / 2 } : radiusOf(Math.min(cornerRadius ?? usual, w / 2, h / 2))
  return { top: radius.y * ROUND, right: radius.x * ROUND, bottom: radius.y * ROUND, left: radius.x * ROUND }
}
const radiusOf = (length: number) => ({ x: length, y: length })

/** From the sides of its box to its words. */
export function wordInsets(element: ShapeElement): Sides {
  const { insets = USUAL_INSETS } = element
  const corners = cornersOf(element)
  const side = (name: keyof Sides) => Math.round((corners[name] + insets[name]) * 10) / 10
  return { top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') }
}

/** None on no ground or an unknown one: there they look like all others on the slide. */
export function shapeInk({ fill }: Pick<ShapeElement, 'fill'>): string | undefined {
  if (!fill || fill.type === 'none') return undefined
  const { color = '#000000' } = fill
  const ground = fill.type === 'gradient' ? mixColours(color, fill.color2 ?? color, 0.5) : color
  return readColour(ground) ? readableTextOn(ground) : undefined
}

/** What somebody who begins to write in a shape goes on with. */
export const emptyWords = ({ bodyStyle }: SlideTheme): Words => ({
  paragraphs: [{ runs: [{ text: '', fontSize: bodyStyle.fontSize }], align: 'center' }],
})
