// What the layouts share: the trees in a tangle of lines, its separate parts, and
// how finished drawings are put beside each other.
import type { MapPoint } from '../types.ts'
import type { Pair } from './links.ts'

export interface Size {
  w: number
  h: number
}
export type Sizes = ReadonlyMap<string, Size>
/** The top left corner of every shape. */
export type Positions = Map<string, MapPoint>

export interface Forest {
  roots: string[]
  children: ReadonlyMap<string, readonly string[]>
}

export const sizeOf = (sizes: Sizes, id: string): Size => sizes.get(id) ?? { w: 0, h: 0 }

/** Every shape once, below the first root that reaches it. Circles start at their first shape. */
export function spanningForest(ids: readonly string[], pairs: readonly Pair[]): Forest {
  const successors = new Map<string, string[]>(ids.map((id) => [id, []]))
  const hasIncoming = new Set<string>()
  for (const [from, to] of pairs) {
    successors.get(from)?.push(to)
    hasIncoming.add(to)
  }
  const children = new Map<string, string[]>(ids.map((id) => [id, []]))
  const claimed = new Set<string>()
  const roots: string[] = []
  const walk = (root: string) => {
    if (claimed.has(root)) return
    claimed.add(root)
    roots.push(root)
    const queue = [root]
    for (const id of queue) {
      for (const next of successors.get(id) ?? []) {
        if (claimed.has(next) || !children.has(next)) continue
        claimed.add(next)
        children.get(id)?.push(next)
        queue.push(next)
      }
    }
  }
  for (const id of ids) if (!hasIncoming.has(id)) walk(id)
  for (const id of ids) walk(id)
  return { roots, children }
}

/** A tree's shapes by their distance from the root. */
export function treeLevels(root: string, children: Forest['children']): string[][] {
  const levels: string[][] = []
  for (let level = [root]; level.length; level = level.flatMap((id) => children.get(id) ?? [])) levels.push(level)
  return levels
}

/** The separate parts of a graph, whichever way its lines run. */
export function connectedComponents(ids: readonly string[], pairs: readonly Pair[]): string[][] {
  const both = [...pairs, ...pairs.map(([from, to]): Pair => [to, from])]
  const place = new Map(ids.map((id, i) => [id, i]))
  const neighbours = new Map<string, string[]>(ids.map((id) => [id, []]))
  for (const [from, to] of both) if (place.has(to)) neighbours.get(from)?.push(to)
  const reached = new Set<string>()
  const parts: string[][] = []
  for (const id of ids) {
    if (reached.has(id)) continue
    reached.add(id)
    const part = [id]
    for (const each of part) {
      for (const next of neighbours.get(each) ?? []) {
        if (reached.has(next)) continue
        reached.add(next)
        part.push(next)
      }
    }
    parts.push(part.sort((a, b) => (place.get(a) ?? 0) - (place.get(b) ?? 0)))
  }
  return parts
}

/** The bounding box of the shapes at these positions. */
export function positionsBounds(positions: ReadonlyMap<string, MapPoint>, sizes: Sizes): { x: number; y: number; w: number; h: number } {
  if (!positions.size) return { x: 0, y: 0, w: 0, h: 0 }
  let x1 = Number.POSITIVE_INFINITY
  let y1 = Number.POSITIVE_INFINITY
  let x2 = Number.NEGATIVE_INFINITY
  let y2 = Number.NEGATIVE_INFINITY
  for (const [id, { x, y }] of positions) {
    const { w, h } = sizeOf(sizes, id)
    x1 = Math.min(x1, x)
    y1 = Math.min(y1, y)
    x2 = Math.max(x2, x + w)
    y2 = Math.max(y2, y + h)
  }
  return { x: x1, y: y1, w: x2 - x1, h: y2 - y1 }
}

function moveInto(target: Positions, block: Positions, dx: number, dy: number): void {
  for (const [id, { x, y }] of block) target.set(id, { x: x + dx, y: y + dy })
}

/** Drawings side by side, in rows that make a slightly wide page together. */
export function packBlocksInRows(blocks: readonly Positions[], sizes: Sizes, gap: number): Positions {
  const full = blocks.filter((block) => block.size > 0)
  if (full.length === 1) return full[0] as Positions
  const placed: Positions = new Map()
  const bounds = full.map((block) => positionsBounds(block, sizes))
  const area = bounds.reduce((sum, { w, h }) => sum + (w + gap) * (h + gap), 0)
  const rowWidth = bounds.reduce((most, { w }) => Math.max(most, w), 1.3 * Math.sqrt(area))
  let x = 0
  let y = 0
  let rowHeight = 0
  full.forEach((block, i) => {
    const box = bounds[i] as { x: number; y: number; w: number; h: number }
    if (x > 0 && x + box.w > rowWidth) {
      x = 0
      y += rowHeight + gap
      rowHeight = 0
    }
    moveInto(placed, block, x - box.x, y - box.y)
    x += box.w + gap
    rowHeight = Math.max(rowHeight, box.h)
  })
  return placed
}

/** Drawings one after the other along an axis, centred across it. */
export function stackBlocks(blocks: readonly Positions[], sizes: Sizes, gap: number, axis: 'x' | 'y'): Positions {
  const placed: Positions = new Map()
  let at = 0
  for (const block of blocks) {
    const { x, y, w, h } = positionsBounds(block, sizes)
    if (axis === 'x') moveInto(placed, block, at - x, -(y + h / 2))
    else moveInto(placed, block, -(x + w / 2), at - y)
    at += (axis === 'x' ? w : h) + gap
  }
  return placed
}
