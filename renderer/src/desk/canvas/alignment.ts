// Lines up several widgets, or puts the same space between them.
import type { Rect } from '../../../../shared/placement/types.ts'
import { boundsOf } from '../../lib/deskGeometry/view.ts'

/**
 * Works out new places for several widgets and returns them by id, without moving anything itself.
 * Each move carries just the axis that changes, so the other stays as it was. Both functions round
 * to whole units and return an empty map when there are too few widgets.
 */
type Named = Rect & { id: string }
export type Alignment = 'left' | 'right' | 'center-h' | 'top' | 'bottom' | 'center-v'
type Moves = Map<string, { x: number } | { y: number }>

export function alignWidgets(rects: readonly Named[], mode: Alignment): Moves {
  const box = boundsOf(rects)
  if (!box || rects.length < 2) return new Map()
  const place = ({ width, height }: Rect): { x: number } | { y: number } => {
    switch (mode) {
      case 'left':
        return { x: Math.round(box.x) }
      case 'right':
        return { x: Math.round(box.x + box.width - width) }
      case 'center-h':
        // Centres on the shared bounds: a box from 0 to 500 puts a widget 100 wide at 200.
        return { x: Math.round(box.x + box.width / 2 - width / 2) }
      case 'top':
        return { y: Math.round(box.y) }
      case 'bottom':
        return { y: Math.round(box.y + box.height - height) }
      case 'center-v':
        return { y: Math.round(box.y + box.height / 2 - height / 2) }
    }
  }
  return new Map(rects.map((rect) => [rect.id, place(rect)]))
}

/** The first and the last stay; the space between may be negative when they overlap. */
export function distributeWidgets(rects: readonly Named[], axis: 'horizontal' | 'vertical'): Moves {
  const [at, length] = axis === 'horizontal' ? (['x', 'width'] as const) : (['y', 'height'] as const)
  const sorted = [...rects].sort((a, b) => a[at] - b[at])
  const [first, last] = [sorted[0], sorted.at(-1)]
  if (!first || !last || sorted.length < 3) return new Map()
  const taken = sorted.reduce((sum, rect) => sum + rect[length], 0)
  // Widths 100, 50 and 100 between 0 and 500 take 250, which leaves gaps of 125 and puts the
  // middle one at 225.
  const gap = (last[at] + last[length] - first[at] - taken) / (sorted.length - 1)
  let cursor = first[at]
  return new Map(
    sorted.map((rect) => {
      // The cursor itself stays unrounded, so rounding errors do not add up along the row.
      const value = Math.round(rect === last ? last[at] : cursor)
      cursor += rect[length] + gap
      return [rect.id, at === 'x' ? { x: value } : { y: value }]
    }),
  )
}
