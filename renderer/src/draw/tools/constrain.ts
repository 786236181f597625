// The directions of a drag, and what Shift does to it: it keeps to the nearest of eight.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'

const STEP = Math.PI / 4

/** Of a point as seen from another, in degrees. */
export const angleFrom = (from: DrawPoint, { x, y }: DrawPoint): number => (Math.atan2(y - from.y, x - from.x) * 180) / Math.PI

/** The point on the nearest of the eight lines through `from`. */
export function constrainDrag({ x, y }: DrawPoint, to: DrawPoint): DrawPoint {
  const dx = to.x - x
  const dy = to.y - y
  const angle = Math.round(Math.atan2(dy, dx) / STEP) * STEP
  const along = dx * Math.cos(angle) + dy * Math.sin(angle)
  return { x: x + along * Math.cos(angle), y: y + along * Math.sin(angle) }
}
export const heldStraight = (from: DrawPoint, to: DrawPoint, isHeld: boolean): DrawPoint => (isHeld ? constrainDrag(from, to) : to)
