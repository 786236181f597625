// Small pieces that several mock-up shapes draw with.
import { type Box, line, open } from './kit.ts'

/** Primary buttons and links. */
export const ACCENT = '#2563EB'

/** A corner radius: some pixels, less in a small shape. */
export const small = ({ m }: Box, most: number, share: number): number => Math.min(most, share * m)

export const chevronDown = (cx: number, cy: number, s: number): string =>
  open([
    [cx - s, cy - s / 2],
    [cx, cy + s / 2],
    [cx + s, cy - s / 2],
  ])
export const chevronRight = (cx: number, cy: number, s: number): string =>
  open([
    [cx - s / 2, cy - s],
    [cx + s / 2, cy],
    [cx - s / 2, cy + s],
  ])

/** Lines that stand for text; the last one is shorter. */
export function textLines(x: number, y: number, w: number, h: number, count: number, last = 0.6): string {
  if (count <= 0 || w <= 0 || h <= 0) return line(x, y, x, y)
  const gap = h / count
  return Array.from({ length: count }, (_, i) => {
    const at = y + gap * (i + 0.5)
    return line(x, at, x + w * (i === count - 1 ? last : 1), at)
  }).join(' ')
}
