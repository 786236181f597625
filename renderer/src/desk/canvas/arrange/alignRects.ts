// Putting a few widgets in line, and leaving the same room between them.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'

export const ALIGNMENTS = [
  { id: 'left', label: 'Left edges', icon: 'align_horizontal_left' },
  { id: 'centre', label: 'Centres', icon: 'align_horizontal_center' },
  { id: 'right', label: 'Right edges', icon: 'align_horizontal_right' },
  { id: 'top', label: 'Top edges', icon: 'align_vertical_top' },
  { id: 'middle', label: 'Middles', icon: 'align_vertical_center' },
  { id: 'bottom', label: 'Bottom edges', icon: 'align_vertical_bottom' },
] as const
export type Alignment = (typeof ALIGNMENTS)[number]['id']

type Named = Rect & { id: string }
type Placed = Spot & { id: string }

export function alignRects(rects: readonly Named[], how: Alignment): Placed[] {
  const left = Math.min(...rects.map(({ x }) => x))
  const top = Math.min(...rects.map(({ y }) => y))
  const right = Math.max(...rects.map(({ x, width }) => x + width))
  const bottom = Math.max(...rects.map(({ y, height }) => y + height))
  return rects.map(({ id, x, y, width, height }) => {
    const at = {
      left: { x: left, y },
      centre: { x: Math.round((left + right - width) / 2), y },
      right: { x: right - width, y },
      top: { x, y: top },
      middle: { x, y: Math.round((top + bottom - height) / 2) },
      bottom: { x, y: bottom - height },
    }[how]
    return { id, ...at }
  })
}

/** The first and the last stay, and the space between the others may be negative when they overlap. In the order on the desk. */
export function distributeRects(rects: readonly Named[], direction: 'horizontal' | 'vertical'): Placed[] {
  const [axis, size] = direction === 'horizontal' ? (['x', 'width'] as const) : (['y', 'height'] as const)
  const sorted = rects.toSorted((a, b) => a[axis] - b[axis])
  const [first, last] = [sorted[0], sorted.at(-1)]
  if (!first || !last || sorted.length < 3) return sorted.map(({ id, x, y }) => ({ id, x, y }))
  const taken = sorted.reduce((total, rect) => total + rect[size], 0)
  const gap = (last[axis] + last[size] - first[axis] - taken) / (sorted.length - 1)
  let next = first[axis]
  return sorted.map((rect) => {
    const { id, x, y } = rect
    const at = rect === last ? last[axis] : Math.round(next)
    next += rect[size] + gap
    return { id, x, y, [axis]: at }
  })
}
