// Imported texts come with a guessed width. Where a line is longer, the first edit would break it: with the fonts at hand, the box is made
// as wide as its words.
import type { DrawNode, DrawText } from '../../../../shared/draw/doc/types.ts'
import { matrixOf } from '../../../../shared/draw/geometry/facts.ts'
import { mapPoint } from '../../../../shared/draw/geometry/matrix.ts'
import { textWidth } from '../../lib/textWidth.ts'
import { fontOf } from '../core/texts.ts'

const PARTS = { left: 0, center: 0.5, right: 1 } as const

export function fitText(object: DrawText, measure: (text: string, font: string) => number = textWidth): DrawText {
  const { align = 'left', letterSpacing = 0, lines = [], w, x, y } = object
  const font = fontOf(object)
  const needed = Math.ceil(Math.max(0, ...lines.map((line) => measure(line, font) + letterSpacing * [...line].length)) + 1)
  if (needed <= w) return object
  const anchor = { x: x + PARTS[align] * w, y }
  const wider = { ...object, w: needed, x: anchor.x - PARTS[align] * needed }
  if (!object.rotation) return wider
  // It turns about its middle, which has moved.
  const [before, after] = [mapPoint(matrixOf(object), anchor), mapPoint(matrixOf(wider), anchor)]
  return { ...wider, x: wider.x + before.x - after.x, y: y + before.y - after.y }
}
export function fitTexts(nodes: readonly DrawNode[]): readonly DrawNode[] {
  return nodes.map((node) => {
    if (node.type === 'text') return fitText(node)
    return node.type === 'group' ? { ...node, children: fitTexts(node.children) } : node
  })
}
