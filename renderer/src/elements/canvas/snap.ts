// Brings what is dragged onto the lines of what stands around it.
import type { Box } from '../../../../shared/slides/types.ts'

/** Pixels of the screen within which a line catches. */
export const SNAP_DISTANCE = 6

export interface SnapLines {
  x: readonly number[]
  y: readonly number[]
}

const edges = (from: number, length: number) => [from, from + length / 2, from + length]

export function snapLinesOf(others: readonly Box[], size: { w: number; h: number }, extra: Partial<SnapLines> = {}): SnapLines {
  return {
    x: [...edges(0, size.w), ...(extra.x ?? []), ...others.flatMap(({ x, w }) => edges(x, w))],
    y: [...edges(0, size.h), ...(extra.y ?? []), ...others.flatMap(({ y, h }) => edges(y, h))],
  }
}

/** The nearest line within reach, and the way to it. */
export function snapTo(own: readonly number[], lines: readonly number[], reach: number): { line: number; by: number } | null {
  let best: { line: number; by: number } | null = null
  for (const line of lines) {
    for (const edge of own) {
      const by = line - edge
      if (Math.abs(by) <= reach && (!best || Math.abs(by) < Math.abs(best.by))) best = { line, by }
    }
  }
  return best
}

export function snapBox({ x, y, w, h }: Box, lines: SnapLines, reach: number) {
  const across = snapTo(edges(x, w), lines.x, reach)
  const down = snapTo(edges(y, h), lines.y, reach)
  return { x: x + (across?.by ?? 0), y: y + (down?.by ?? 0), guideX: across?.line ?? null, guideY: down?.line ?? null }
}
