// Freeing a spot of overlaps and pushing neighbours out of the way of a widget that was moved or resized.
import type { Rect, Spot } from './types.ts'

/** The clearance kept between widgets that are pushed apart or laid out. */
export const LAYOUT_GAP = 20
const SPIRAL_RINGS = 12
const MAX_SLIDES = 400
// Widgets that touch at a computed edge must not count as colliding because of a rounding error.
const TOLERANCE = 1e-6

const SPIRAL: readonly (readonly [dx: number, dy: number])[] = [
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
  [-1, -1],
]

export function collides(a: Rect, b: Rect, gap: number): boolean {
  return (
    a.x + a.width + gap > b.x + TOLERANCE &&
    a.x < b.x + b.width + gap - TOLERANCE &&
    a.y + a.height + gap > b.y + TOLERANCE &&
    a.y < b.y + b.height + gap - TOLERANCE
  )
}

const spotOf = ({ x, y }: Spot): Spot => ({ x, y })

/** The nearest position at which the rectangle stands clear of every obstacle; its own when it already does. */
export function findFreeSpot(rect: Rect, obstacles: readonly Rect[], gap = LAYOUT_GAP): Spot {
  const isClear = (spot: Spot) => !obstacles.some((other) => collides({ ...rect, x: spot.x, y: spot.y }, other, gap))
  const hit = obstacles.filter((other) => collides(rect, other, gap))
  if (!hit.length) return spotOf(rect)
  const beside = hit
    .flatMap((other) => [
      { x: other.x + other.width + gap, y: rect.y },
      { x: other.x - rect.width - gap, y: rect.y },
      { x: rect.x, y: other.y + other.height + gap },
      { x: rect.x, y: other.y - rect.height - gap },
    ])
    .map((spot) => ({ spot, far: Math.hypot(spot.x - rect.x, spot.y - rect.y) }))
    .sort((a, b) => a.far - b.far)
    .find(({ spot }) => isClear(spot))
  if (beside) return beside.spot
  const stepX = Math.max(48, Math.round(rect.width / 2))
  const stepY = Math.max(48, Math.round(rect.height / 2))
  for (let ring = 1; ring <= SPIRAL_RINGS; ring++) {
    for (const [dx, dy] of SPIRAL) {
      const spot = { x: rect.x + dx * stepX * ring, y: rect.y + dy * stepY * ring }
      if (isClear(spot)) return spot
    }
  }
  return { x: rect.x, y: obstacles.reduce((lowest, other) => Math.max(lowest, other.y + other.height), 0) + gap }
}

/** Whole pixels where they keep the clearance; else the exact position, since an overlap would be worse. */
function rounded(rect: Rect, placed: readonly Rect[], gap: number): Spot {
  const { x, y } = rect
  const whole = [
    { x: Math.round(x), y: Math.round(y) },
    { x: Math.ceil(x), y: Math.ceil(y) },
    { x: Math.floor(x), y: Math.ceil(y) },
    { x: Math.ceil(x), y: Math.floor(y) },
    { x: Math.floor(x), y: Math.floor(y) },
  ]
  return whole.find((spot) => !placed.some((other) => collides({ ...rect, ...spot }, other, gap))) ?? { x, y }
}

function slide(rect: Rect, toRight: boolean, placed: readonly Rect[], gap: number): Rect | null {
  const slid = { ...rect }
  for (let step = 0; step < MAX_SLIDES; step++) {
    const hit = placed.find((other) => collides(slid, other, gap))
    if (!hit) return slid
    slid.x = toRight ? hit.x + hit.width + gap : hit.x - slid.width - gap
  }
  return null
}

const centre = (rect: Rect) => ({ x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 })

/** New positions for the neighbours that a moved widget pushes away; neighbours that may stay have no entry. */
export function resolveOverlaps(
  moved: Rect,
  neighbours: readonly (Rect & { id: string })[],
  fixed: readonly Rect[] = [],
  gap = LAYOUT_GAP,
  direction = 'horizontal',
): Map<string, Spot> {
  const placed: Rect[] = [moved, ...fixed]
  const pushed = new Map<string, Spot>()
  const middle = centre(moved)
  const nearestFirst = neighbours
    .map((neighbour) => {
      const own = centre(neighbour)
      return { neighbour, toRight: own.x >= middle.x, far: Math.hypot(own.x - middle.x, own.y - middle.y) }
    })
    .sort((a, b) => a.far - b.far)
  for (const { neighbour, toRight } of nearestFirst) {
    if (!placed.some((other) => collides(neighbour, other, gap))) {
      placed.push(neighbour)
      continue
    }
    const slid = direction === 'horizontal' ? slide(neighbour, toRight, placed, gap) : null
    const free = slid ?? { ...neighbour, ...findFreeSpot(neighbour, placed, gap) }
    const spot = rounded(free, placed, gap)
    pushed.set(neighbour.id, spot)
    placed.push({ ...neighbour, ...spot })
  }
  return pushed
}
