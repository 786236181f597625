// Live shapes with other figures: more sides, deeper points, rounder corners. Their size and place stay.
import type { DrawAnchor, DrawMatrix, DrawNode, DrawPathObject } from '../doc/types.ts'
import { isNumber, type Stored, unit01 } from '../doc/values.ts'
import { averagePoint } from '../geometry/anchors.ts'
import { pathBounds, transformPathNodes } from '../geometry/path.ts'
import { roundedRectanglePath, type ShapeParameters, shapeKindPath } from '../geometry/shapes.ts'

const LEAST_SIDES = 3
const MOST_SIDES = 60
const TINY = 1e-9

/** The ellipse that the corners stand on. A star's or a polygon's own box is smaller: built from that, it would shrink with every change. */
function roundOf({ path, shapeKind }: DrawPathObject): DrawMatrix | undefined {
  const corners = (path.subpaths[0]?.nodes ?? []).filter((_, at) => shapeKind === 'polygon' || at % 2 === 0)
  const [first] = corners
  if (!first) return undefined
  const centre = averagePoint(corners)
  const widest = corners
    .map((corner, at) => ({ corner, part: Math.sin((2 * Math.PI * at) / corners.length) }))
    .reduce((best, one) => (Math.abs(one.part) > Math.abs(best.part) ? one : best), { corner: first as DrawAnchor, part: 0 })
  const high = centre.y - first.y
  const wide = (widest.corner.x - centre.x) / (widest.part || 1)
  return high > TINY && wide > TINY ? [wide, 0, 0, high, centre.x, centre.y] : undefined
}

export function reshapeObject(object: DrawNode, given: Stored): DrawNode {
  if (object.type !== 'path') return object
  const { cornerRadius, innerRatio, sides } = { ...object, ...given } as Stored
  const parameters: ShapeParameters = {
    ...(isNumber(cornerRadius) && { cornerRadius: Math.max(0, cornerRadius) }),
    ...(isNumber(sides) && { sides: Math.max(LEAST_SIDES, Math.min(MOST_SIDES, Math.round(sides))) }),
    ...(isNumber(innerRatio) && { innerRatio: unit01(innerRatio, 0.5) }),
  }
  const { shapeKind } = object
  if (shapeKind === 'roundRect') {
    const box = pathBounds(object.path)
    return box ? { ...object, ...parameters, path: roundedRectanglePath(box, parameters.cornerRadius ?? 0) } : object
  }
  if (shapeKind !== 'polygon' && shapeKind !== 'star') return object
  const round = roundOf(object)
  const path = round && transformPathNodes(shapeKindPath(shapeKind, { x: -1, y: -1, w: 2, h: 2 }, parameters), round)
  return path ? { ...object, ...parameters, path } : object
}
