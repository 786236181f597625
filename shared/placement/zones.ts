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

function isClear(spot: Spot, size: WidgetSize, obstacles: readonly Rect[]): boolean {
  return obstacles.every(
    (other) =>
      spot.x + size.width + GAP <= other.x ||
      spot.x >= other.x + other.width + GAP ||
      spot.y + size.height + GAP <= other.y ||
      spot.y >= other.y + other.height + GAP,
  )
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
  const size = { width, height }
  // Only what can reach the searched area is compared, so that a desk of thousands of widgets stays quick.
  const near = obstacles.filter(
    (other) =>
      other.x < maxX + width + GAP &&
      other.x + other.width > minX - GAP &&
      other.y < maxY + height + GAP &&
      other.y + other.height > minY - GAP,
  )
  const xs = steps(minX, maxX)
  const ys = steps(minY, maxY)
  const firstInColumns = (columns: readonly number[]) => {
    for (const x of columns) for (const y of ys) if (isClear({ x, y }, size, near)) return { x, y }
    return null
  }
  switch (zone) {
    case 'main':
    case 'top':
      for (const y of ys) for (const x of xs) if (isClear({ x, y }, size, near)) return { x, y }
      return null
    case 'right':
    case 'corner':
      return firstInColumns(xs.toReversed())
    case 'left':
      return firstInColumns(xs)
    case 'second': {
      const start = secondColumnStart(view, obstacles)
      return firstInColumns([...xs.filter((x) => x >= start), ...xs.filter((x) => x < start).reverse()])
    }
    case 'around': {
      const centre = { x: view.left + view.width / 2 - width / 2, y: view.top + view.height / 2 - height / 2 }
      const spots = xs.flatMap((x) => ys.map((y) => ({ x, y, far: (x - centre.x) ** 2 + (y - centre.y) ** 2 })))
      const found = spots.sort((a, b) => a.far - b.far).find((spot) => isClear(spot, size, near))
      return found ? { x: found.x, y: found.y } : null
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
