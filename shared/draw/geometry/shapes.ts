// The paths of the shapes that are drawn as a box, and smooth paths through points.
import type { DrawAnchor, DrawBox, DrawPath, ShapeKind } from '../doc/types.ts'
import { rectanglePath } from './path.ts'

/** How far a handle stands from its anchor on a circle of radius 1, for a quarter turn. */
export const CIRCLE_HANDLE = 0.5522847498

export interface ShapeParameters {
  cornerRadius?: number
  sides?: number
  innerRatio?: number
}

const closedPath = (nodes: readonly DrawAnchor[]): DrawPath => ({ subpaths: [{ closed: true, nodes }] })

/** Each quarter of the curve goes from one side to the next; without a length between them the corners meet. */
export function roundedRectanglePath({ x, y, w, h }: DrawBox, radius: number): DrawPath {
  const r = Math.max(0, Math.min(radius, w / 2, h / 2))
  if (r === 0) return rectanglePath({ x, y, w, h })
  const away = r * (1 - CIRCLE_HANDLE)
  const right = x + w
  const bottom = y + h
  return closedPath([
    { x: x + r, y, inX: x + away, inY: y },
    { x: right - r, y, outX: right - away, outY: y },
    { x: right, y: y + r, inX: right, inY: y + away },
    { x: right, y: bottom - r, outX: right, outY: bottom - away },
    { x: right - r, y: bottom, inX: right - away, inY: bottom },
    { x: x + r, y: bottom, outX: x + away, outY: bottom },
    { x, y: bottom - r, inX: x, inY: bottom - away },
    { x, y: y + r, outX: x, outY: y + away },
  ])
}

export function ellipsePath({ x, y, w, h }: DrawBox): DrawPath {
  const cx = x + w / 2
  const cy = y + h / 2
  const kx = (w / 2) * CIRCLE_HANDLE
  const ky = (h / 2) * CIRCLE_HANDLE
  return closedPath([
    { x: cx, y, inX: cx - kx, inY: y, outX: cx + kx, outY: y },
    { x: x + w, y: cy, inX: x + w, inY: cy - ky, outX: x + w, outY: cy + ky },
    { x: cx, y: y + h, inX: cx + kx, inY: y + h, outX: cx - kx, outY: y + h },
    { x, y: cy, inX: x, inY: cy + ky, outX: x, outY: cy - ky },
  ])
}

/** Around the centre of the box, the first corner at the top. Several radii take turns. */
function cornersAround({ x, y, w, h }: DrawBox, count: number, ...radii: number[]): DrawPath {
  const nodes = Array.from({ length: count * radii.length }, (_, at) => {
    const angle = (at / (count * radii.length)) * 2 * Math.PI - Math.PI / 2
    const radius = radii[at % radii.length] as number
    return { x: x + w / 2 + radius * Math.cos(angle), y: y + h / 2 + radius * Math.sin(angle) }
  })
  return closedPath(nodes)
}

export const DEFAULT_CORNER = 0.15
const sidesOf = (sides: number | undefined, otherwise: number): number => Math.max(3, Math.round(sides ?? otherwise))

/** A line keeps the direction in which it was drawn: its box may have a negative size. */
export function shapeKindPath(kind: ShapeKind, box: DrawBox, { cornerRadius, sides, innerRatio = 0.5 }: ShapeParameters = {}): DrawPath {
  const { x, y, w, h } = box
  const radius = Math.min(w, h) / 2
  switch (kind) {
    case 'roundRect':
      return roundedRectanglePath(box, cornerRadius ?? DEFAULT_CORNER * Math.min(w, h))
    case 'ellipse':
      return ellipsePath(box)
    case 'polygon':
      return cornersAround(box, sidesOf(sides, 6), radius)
    case 'star':
      return cornersAround(box, sidesOf(sides, 5), radius, radius * innerRatio)
    case 'line':
      return {
        subpaths: [
          {
            closed: false,
            nodes: [
              { x, y },
              { x: x + w, y: y + h },
            ],
          },
        ],
      }
    default:
      return rectanglePath(box)
  }
}
