// Shapes in a square grid, in the reading order of where they stood.
import type { MapNode } from '../types.ts'
import { type Positions, type Sizes, sizeOf } from './blocks.ts'

/** For two things on a page: which one is read first. */
export const byReadingOrder = (a: { id: string; x: number; y: number }, b: { id: string; x: number; y: number }): number =>
  a.y - b.y || a.x - b.x || (a.id < b.id ? -1 : Number(a.id > b.id))

export function gridLayout(nodes: readonly Pick<MapNode, 'id' | 'x' | 'y'>[], sizes: Sizes, gap: number): Positions {
  const ordered = nodes.toSorted(byReadingOrder)
  const columns = Math.ceil(Math.sqrt(nodes.length))
  const widths: number[] = []
  const heights: number[] = []
  ordered.forEach(({ id }, i) => {
    const { w, h } = sizeOf(sizes, id)
    const [column, row] = [i % columns, Math.floor(i / columns)]
    widths[column] = Math.max(widths[column] ?? 0, w)
    heights[row] = Math.max(heights[row] ?? 0, h)
  })
  const starts = (lengths: readonly number[]) => lengths.map((_, i) => lengths.slice(0, i).reduce((sum, length) => sum + length + gap, 0))
  const lefts = starts(widths)
  const tops = starts(heights)
  return new Map(
    ordered.map(({ id }, i) => {
      const { w, h } = sizeOf(sizes, id)
      const [column, row] = [i % columns, Math.floor(i / columns)]
      return [id, { x: (lefts[column] ?? 0) + ((widths[column] ?? 0) - w) / 2, y: (tops[row] ?? 0) + ((heights[row] ?? 0) - h) / 2 }]
    }),
  )
}
