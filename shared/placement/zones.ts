// Where a new widget goes when nobody said where: a free spot on a grid, searched in the order its kind's zone prefers.
// Core and window run this same search.
import { type PlacementZone, type WidgetSize, zoneFor } from '../widgetSizes.ts'
import type { Obstacle, Rect, Spot, View } from './types.ts'

export const PLACEMENT_GRID = 20
export const MARGIN = 20
const GAP = 20
const MAX_STEPS = 120
/** The view the core assumes, since it does not know the user's window. */
export const REFERENCE_VIEW: View = { left: 0, top: 0, width: 1328, height: 891 }
/** Large widgets first: what comes later fills the space they leave. */
export const PLACEMENT_ZONE_ORDER: readonly PlacementZone[] = ['main', 'top', 'left', 'right', 'second', 'around', 'corner']

const up = (value: number) => Math.ceil(value / PLACEMENT_GRID) * PLACEMENT_GRID
const down = (value: number) => Math.floor(value / PLACEMENT_GRID) * PLACEMENT_GRID

/** The positions tried between two limits; the upper limit itself is always the last. */
export function steps(from: number, to: number): number[] {
  const step = Math.max(PLACEMENT_GRID, up((to - from) / MAX_STEPS))
  const tried: number[] = []
  for (let at = from; at < to; at += step) tried.push(at)
  tried.push(to)
  return tried
}

/** Index of the first value for which it holds; it holds for all that follow. */
function firstWhere(rising: readonly number[], holds: (value: number) => boolean): number {
  let low = 0
  let high = rising.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds(rising[middle] as number)) high = middle
    else low = middle + 1
  }
  return low
}

/** The candidates that an obstacle takes up. Each obstacle is looked at once, so that a desk of thousands of widgets stays quick. */
function markTaken(xs: readonly number[], ys: readonly number[], size: WidgetSize, obstacles: readonly Rect[]): Uint8Array {
  const taken = new Uint8Array(xs.length * ys.length)
  for (const other of obstacles) {
    const top = firstWhere(ys, (y) => y + size.height + GAP > other.y)
    const bottom = firstWhere(ys, (y) => y >= other.y + other.height + GAP)
    if (top >= bottom) continue
    const right = firstWhere(xs, (x) => x >= other.x + other.width + GAP)
    for (let column = firstWhere(xs, (x) => x + size.width + GAP > other.x); column < right; column++) {
      taken.fill(1, column * ys.length + top, column * ys.length + bottom)
    }
  }
  return taken
}

/** The first column right of the main widgets in view; the middle of the view when there are none. */
export function secondColumnStart(view: View, obstacles: readonly Obstacle[]): number {
  const edges = obstacles
    .filter((other) => other.kind !== undefined && zoneFor(other.kind) === 'main')
    .filter(
      (other) =>
        other.x < view.left + view.width &&
        other.x + other.width > view.left &&
        other.y < view.top + view.height &&
        other.y + other.height > view.top,
    )
    .map((other) => other.x + other.width)
  return up(edges.length ? Math.max(...edges) + GAP : view.left + view.width / 2)
}

interface ZoneSearch extends WidgetSize {
  zone: PlacementZone
  view: View
  obstacles: readonly Obstacle[]
}

export function placeInZone({ zone, width, height, view, obstacles }: ZoneSearch): Spot | null {
  const minX = up(view.left + MARGIN)
  const minY = up(view.top + MARGIN)
  const maxX = down(view.left + view.width - MARGIN - width)
  const maxY = down(view.top + view.height - MARGIN - height)
  if (!(maxX >= minX && maxY >= minY)) return null
  const xs = steps(minX, maxX)
  const ys = steps(minY, maxY)
  const taken = markTaken(xs, ys, { width, height }, obstacles)
  const columns = Array.from(xs.keys())
  const spotAt = (column: number, row: number) => ({ x: xs[column] as number, y: ys[row] as number })
  const firstInColumns = (order: readonly number[]) => {
    for (const column of order) {
      const row = taken.subarray(column * ys.length, (column + 1) * ys.length).indexOf(0)
      if (row >= 0) return spotAt(column, row)
    }
    return null
  }
  switch (zone) {
    case 'main':
    case 'top':
      for (const row of ys.keys()) {
        const column = columns.findIndex((each) => !taken[each * ys.length + row])
        if (column >= 0) return spotAt(column, row)
      }
      return null
    case 'right':
    case 'corner':
      return firstInColumns(columns.toReversed())
    case 'left':
      return firstInColumns(columns)
    case 'second': {
      const start = secondColumnStart(view, obstacles)
      const first = firstWhere(xs, (x) => x >= start)
      return firstInColumns([...columns.slice(first), ...columns.slice(0, first).reverse()])
    }
    case 'around': {
      const centre = { x: view.left + view.width / 2 - width / 2, y: view.top + view.height / 2 - height / 2 }
      let nearest: Spot | null = null
      let least = Number.POSITIVE_INFINITY
      for (const column of columns) {
        for (const row of ys.keys()) {
          if (taken[column * ys.length + row]) continue
          const spot = spotAt(column, row)
          const far = (spot.x - centre.x) ** 2 + (spot.y - centre.y) ** 2
          if (far >= least) continue
          nearest = spot
          least = far
        }
      }
      return nearest
    }
  }
}

interface DeskSearch extends WidgetSize {
  kind: string
  view: View
  obstacles: readonly Obstacle[]
}

/** Always finds a spot: when the view is full it is grown downwards, and the grown view comes back for the next widget. */
export function placeOnDesk({ kind, width, height, view, obstacles }: DeskSearch): Spot & { view: View } {
  const zone = zoneFor(kind) ?? 'second'
  const inView = placeInZone({ zone, width, height, view, obstacles })
  if (inView) return { ...inView, view }
  const bottom = obstacles.reduce((lowest, other) => Math.max(lowest, other.y + other.height), view.top)
  const grown = { ...view, height: Math.max(view.height, up(bottom + GAP) + height + MARGIN - view.top) }
  const below = placeInZone({ zone, width, height, view: grown, obstacles })
  return { ...(below ?? { x: up(view.left + MARGIN), y: up(bottom + GAP) }), view: grown }
}

export function placeWidgetBatch(
  items: readonly ({ kind: string } & WidgetSize)[],
  view: View,
  obstacles: readonly Obstacle[] = [],
): Spot[] {
  const rank = (kind: string) => PLACEMENT_ZONE_ORDER.indexOf(zoneFor(kind) ?? 'second')
  const placed = [...obstacles]
  const spots: Spot[] = []
  let current = view
  const order = items.map((item, index) => ({ item, index })).sort((a, b) => rank(a.item.kind) - rank(b.item.kind))
  for (const { item, index } of order) {
    const { x, y, view: next } = placeOnDesk({ ...item, view: current, obstacles: placed })
    current = next
    placed.push({ kind: item.kind, x, y, width: item.width, height: item.height })
    spots[index] = { x, y }
  }
  return spots
}
