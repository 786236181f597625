// Where the outline of a shape lies on its frame: only there can a line end anywhere along a side.
import type { Side } from '../boxes.ts'
import { getShape, nodeSize } from '../registry.ts'
import type { MapNode } from '../types.ts'

type Span = readonly [from: number, to: number]

const COMMAND = /([MLHVAQCZ])([^MLHVAQCZ]*)/g

/** The longest straight piece on each side, in fractions of it. A diamond and a circle have none. */
export function flatSides(node: MapNode): Partial<Record<Side, Span>> {
  const { w, h } = nodeSize(node)
  const shape = getShape(node.shape)
  const outline = shape.outline?.(w, h) ?? shape.draw(w, h, node).parts[0]?.d ?? ''
  const found: Partial<Record<Side, Span>> = {}
  const take = (side: Side, a: number, b: number, length: number) => {
    const span = [Math.min(a, b) / length, Math.max(a, b) / length] as const
    const known = found[side]
    if (!known || span[1] - span[0] > known[1] - known[0]) found[side] = span
  }
  let [x, y] = [0, 0]
  let [startX, startY] = [0, 0]
  for (const [, command = '', rest = ''] of outline.matchAll(COMMAND)) {
    const numbers = rest.match(/-?\d*\.?\d+(?:e-?\d+)?/gi)?.map(Number) ?? []
    const [before, next] = [
      { x, y },
      { x: numbers.at(-2) ?? x, y: numbers.at(-1) ?? y },
    ]
    if (command === 'H') x = numbers.at(-1) ?? x
    else if (command === 'V') y = numbers.at(-1) ?? y
    else if (command === 'Z') [x, y] = [startX, startY]
    else [x, y] = [next.x, next.y]
    if (command === 'M') [startX, startY] = [x, y]
    const isStraight = command === 'H' || command === 'V' || command === 'L' || command === 'Z'
    if (!isStraight) continue
    const isOn = (a: number, b: number, edge: number) => Math.abs(a - edge) < 0.5 && Math.abs(b - edge) < 0.5
    if (isOn(before.x, x, 0)) take('left', before.y, y, h)
    if (isOn(before.x, x, w)) take('right', before.y, y, h)
    if (isOn(before.y, y, 0)) take('top', before.x, x, w)
    if (isOn(before.y, y, h)) take('bottom', before.x, x, w)
  }
  return found
}
