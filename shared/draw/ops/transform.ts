// How an object takes in a matrix: a box stays a box, a text keeps its size in points, and only what cannot be told otherwise is kept
// as a matrix.
import type { DrawAppearance, DrawMatrix, DrawNode, DrawPaint, DrawPathObject, DrawStroke, FramedObject } from '../doc/types.ts'
import { factsOf, pivotOf } from '../geometry/facts.ts'
import {
  IDENTITY,
  isAxisAligned,
  isIdentityMatrix,
  isSimilarity,
  isTranslation,
  mapPoint,
  multiplyMatrix,
  strokeScale,
  translation,
} from '../geometry/matrix.ts'
import { transformPathNodes } from '../geometry/path.ts'
import { DEFAULT_CORNER, roundedRectanglePath } from '../geometry/shapes.ts'

const LEAST_TEXT_WIDTH = 8
const tidy = (degrees: number): number => Math.round(degrees * 1e9) / 1e9

export function moveDrawObject(object: DrawNode, dx: number, dy: number): DrawNode {
  if (object.type === 'opaque' || (dx === 0 && dy === 0)) return object
  if (object.type === 'path') return { ...object, path: transformPathNodes(object.path, translation(dx, dy)) }
  if (object.transform) return { ...object, transform: multiplyMatrix(translation(dx, dy), object.transform) }
  if (object.type === 'group') return { ...object, children: object.children.map((child) => moveDrawObject(child, dx, dy)) }
  return { ...object, x: object.x + dx, y: object.y + dy }
}

const withMatrix = <Kind extends { transform?: DrawMatrix }>(object: Kind, matrix: DrawMatrix): Kind => ({
  ...object,
  transform: multiplyMatrix(matrix, object.transform ?? IDENTITY),
})

/** Both factors are above 0. */
export function scaleNodeAxes(object: DrawNode, sx: number, sy: number, tx: number, ty: number): DrawNode {
  const matrix: DrawMatrix = [sx, 0, 0, sy, tx, ty]
  if (object.type === 'opaque') return object
  if (object.type === 'path') return { ...object, path: transformPathNodes(object.path, matrix) }
  if (object.transform) return withMatrix(object, matrix)
  if (object.type === 'group') return { ...object, children: object.children.map((child) => scaleNodeAxes(child, sx, sy, tx, ty)) }
  // Uneven scaling slants whatever is turned, which no frame can tell.
  if (object.rotation && Math.abs(sx - sy) > 1e-9) return withMatrix(object, matrix)
  if (object.rotation) return transformFrameSimilar(object, matrix, 0, sx)
  const place = { x: object.x * sx + tx, y: object.y * sy + ty }
  if (object.type === 'text')
    return { ...object, ...place, w: Math.max(LEAST_TEXT_WIDTH, object.w * sx), fontSize: Math.max(1, object.fontSize * sy) }
  return { ...object, ...place, w: Math.max(1, object.w * sx), h: Math.max(1, object.h * sy) }
}

export function transformDrawObject(object: DrawNode, matrix: DrawMatrix): DrawNode {
  if (object.type === 'opaque' || isIdentityMatrix(matrix)) return object
  const [a, b, , d, e, f] = matrix
  if (isTranslation(matrix)) return moveDrawObject(object, e, f)
  if (isAxisAligned(matrix) && a > 0 && d > 0) return scaleNodeAxes(object, a, d, e, f)
  if (object.type === 'path') return { ...object, path: transformPathNodes(object.path, matrix) }
  if (object.type === 'group' || object.transform) return withMatrix(object, matrix)
  const isTurn = isSimilarity(matrix) && Math.abs(strokeScale(matrix) - 1) < 1e-9
  if (!isTurn) return withMatrix(object, matrix)
  const pivot = pivotOf(object)
  const moved = mapPoint(matrix, pivot)
  const rotation = (object.rotation ?? 0) + (Math.atan2(b, a) * 180) / Math.PI
  return { ...object, x: object.x + moved.x - pivot.x, y: object.y + moved.y - pivot.y, rotation }
}

export function transformGradientAngle(paint: DrawPaint, [a, b, c, d, ...rest]: DrawMatrix): DrawPaint {
  if (paint.type !== 'linear' || paint.from || paint.to) return paint
  const before = paint.angle ?? 0
  const cos = Math.cos((before * Math.PI) / 180)
  const sin = Math.sin((before * Math.PI) / 180)
  const isAligned = isAxisAligned([a, b, c, d, ...rest])
  // Along the axes only a mirror turns it: the gradient is measured against the object's own box.
  const x = isAligned ? Math.sign(a) * cos : a * cos + c * sin
  const y = isAligned ? Math.sign(d) * sin : b * cos + d * sin
  const angle = tidy((Math.atan2(y, x) * 180) / Math.PI) || 0
  return Math.abs(angle - before) < 1e-9 ? paint : { ...paint, angle }
}

export const scaleStroke = (stroke: DrawStroke, by: number): DrawStroke =>
  by === 1 ? stroke : { ...stroke, width: stroke.width * by, ...(stroke.dash && { dash: stroke.dash.map((length) => length * by) }) }
const changedStroke = (stroke: DrawStroke | undefined, matrix: DrawMatrix, by: number) =>
  stroke && { stroke: scaleStroke({ ...stroke, paint: transformGradientAngle(stroke.paint, matrix) }, by) }

export interface TransformOptions {
  scaleStrokes?: boolean
  scaleCorners?: boolean
  /** Whether a frame may take a matrix of its own: the older form of a drawing has none. */
  frameMatrix?: boolean
}

/** Shapes that are the same from behind. */
const MIRRORS = new Set(['rect', 'roundRect', 'ellipse', 'line'])
const FREE_FORMS = new Set(['pencil', 'pen', 'path', undefined])

export function transformPathObject(object: DrawPathObject, matrix: DrawMatrix, options: TransformOptions = {}): DrawPathObject {
  const [a, , , d] = matrix
  const path = transformPathNodes(object.path, matrix)
  const fill = transformGradientAngle(object.fill, matrix)
  const stroke = changedStroke(object.stroke, matrix, options.scaleStrokes ? strokeScale(matrix) : 1)
  const made: DrawPathObject = { ...object, path, fill, ...stroke }
  const { shapeKind } = object
  if (FREE_FORMS.has(shapeKind) || shapeKind === undefined) return made
  const isMirrored = a < 0 || d < 0
  if (!isAxisAligned(matrix) || (isMirrored && !MIRRORS.has(shapeKind))) {
    const { cornerRadius: _, sides: __, innerRatio: ___, ...plain } = made
    return { ...plain, shapeKind: 'path' }
  }
  const before = factsOf(object).bounds
  const box = factsOf(made).bounds
  if (shapeKind !== 'roundRect' || !before || !box) return made
  const radius = object.cornerRadius ?? DEFAULT_CORNER * Math.min(before.w, before.h)
  const cornerRadius = options.scaleCorners ? radius * Math.sqrt(Math.abs(a * d)) : radius
  return { ...made, path: roundedRectanglePath(box, cornerRadius), cornerRadius }
}

/** Turned by so many degrees and scaled evenly; the matrix says where its pivot goes. */
export function transformFrameSimilar(
  object: FramedObject,
  matrix: DrawMatrix,
  degrees: number,
  scale: number,
  options: TransformOptions = {},
): FramedObject {
  const pivot = mapPoint(matrix, pivotOf(object))
  const turned = tidy((object.rotation ?? 0) + degrees)
  const { rotation: _, ...plain } = object
  const rotation = Math.abs(turned) < 1e-9 ? undefined : { rotation: turned }
  if (plain.type === 'text') {
    const w = plain.w * scale
    const stroke = changedStroke(plain.stroke, matrix, options.scaleStrokes ? scale : 1)
    const spacing = plain.letterSpacing ? { letterSpacing: plain.letterSpacing * scale } : undefined
    const fill = transformGradientAngle(plain.fill, matrix)
    return { ...plain, x: pivot.x - w / 2, y: pivot.y, w, fontSize: plain.fontSize * scale, fill, ...spacing, ...stroke, ...rotation }
  }
  const w = plain.w * scale
  const h = plain.h * scale
  return { ...plain, x: pivot.x - w / 2, y: pivot.y - h / 2, w, h, ...rotation }
}

export function transformFrameObject(object: FramedObject, matrix: DrawMatrix, options: TransformOptions = {}): FramedObject {
  const [a, b, , d, e, f] = matrix
  if (isTranslation(matrix)) return moveDrawObject(object, e, f) as FramedObject
  const withStroke = (made: FramedObject, by: number): FramedObject =>
    options.scaleStrokes && made.type === 'text' && made.stroke ? { ...made, stroke: scaleStroke(made.stroke, by) } : made
  const isScale = isAxisAligned(matrix) && a > 0 && d > 0
  const isUneven = isScale && !isSimilarity(matrix)
  const needsMatrix = !!object.transform || !(isScale || isSimilarity(matrix)) || (isUneven && !!object.rotation)
  if (needsMatrix) {
    if (!object.transform && !options.frameMatrix) return object
    return withStroke(withMatrix(object, matrix), strokeScale(matrix))
  }
  if (isSimilarity(matrix)) return transformFrameSimilar(object, matrix, (Math.atan2(b, a) * 180) / Math.PI, strokeScale(matrix), options)
  return withStroke(scaleNodeAxes(object, a, d, e, f) as FramedObject, Math.sqrt(a * d))
}

/** Any object, by the rules of its kind. A group hands the matrix on to what it holds, so that all of it stays editable. */
export function transformObjectBy(object: DrawNode, matrix: DrawMatrix, options: TransformOptions = {}): DrawNode {
  if (object.type === 'opaque' || isIdentityMatrix(matrix)) return object
  if (object.type === 'group') {
    if (object.transform) return withMatrix(object, matrix)
    return { ...object, children: object.children.map((child) => transformObjectBy(child, matrix, options)) }
  }
  const made = object.type === 'path' ? transformPathObject(object, matrix, options) : transformFrameObject(object, matrix, options)
  const { appearance } = made
  return appearance && options.scaleStrokes ? { ...made, appearance: scaleAppearance(appearance, matrix) } : made
}
/** Whether some of it would have to carry a matrix of its own, which the older form cannot hold. */
export function needsOwnMatrix(object: DrawNode, matrix: DrawMatrix): boolean {
  if (object.type === 'group') return true
  if (object.type === 'path' || object.type === 'opaque' || isTranslation(matrix)) return false
  return transformFrameObject(object, matrix, { frameMatrix: false }) === object
}

const SIZED_EFFECTS: Readonly<Record<string, 'blur' | 'radius' | 'offset' | 'size'>> = {
  innerGlow: 'blur',
  outerGlow: 'blur',
  blur: 'radius',
  feather: 'radius',
  roundCorners: 'radius',
  offsetPath: 'offset',
  roughen: 'size',
  zigzag: 'size',
}
export function scaleAppearance(appearance: DrawAppearance, matrix: DrawMatrix): DrawAppearance {
  const by = strokeScale(matrix)
  if (Math.abs(by - 1) < 1e-12) return appearance
  const [a, b, c, d] = matrix
  const effects = appearance.effects.map((effect) => {
    if (effect.kind === 'dropShadow') {
      const { dx = 0, dy = 0, blur = 0, spread } = effect
      return { ...effect, dx: a * dx + c * dy, dy: b * dx + d * dy, blur: blur * by, ...(spread !== undefined && { spread: spread * by }) }
    }
    const field = SIZED_EFFECTS[effect.kind]
    return field ? { ...effect, [field]: (effect[field] ?? 0) * by } : effect
  })
  const strokes = appearance.strokes.map((entry) => ({ ...entry, stroke: scaleStroke(entry.stroke, by) }))
  return { ...appearance, strokes, effects }
}

/** Everything grows alike, strokes too: for what is placed in another size. */
export function scaleDrawNode(object: DrawNode, by: number, dx: number, dy: number): DrawNode {
  const matrix: DrawMatrix = [by, 0, 0, by, dx, dy]
  if (object.type === 'opaque') return object
  if (object.type === 'path') {
    const stroke = object.stroke && { stroke: scaleStroke(object.stroke, by) }
    const corner = object.cornerRadius !== undefined && { cornerRadius: object.cornerRadius * by }
    return { ...object, path: transformPathNodes(object.path, matrix), ...stroke, ...corner }
  }
  if (object.transform) {
    const [a, b, c, d, e, f] = object.transform
    return { ...object, transform: [a * by, b * by, c * by, d * by, e * by + dx, f * by + dy] }
  }
  if (object.type === 'group') return { ...object, children: object.children.map((child) => scaleDrawNode(child, by, dx, dy)) }
  const place = { x: object.x * by + dx, y: object.y * by + dy, w: object.w * by }
  if (object.type !== 'text') return { ...object, ...place, h: object.h * by }
  const stroke = object.stroke && { stroke: scaleStroke(object.stroke, by) }
  const spacing = object.letterSpacing !== undefined && { letterSpacing: object.letterSpacing * by }
  return { ...object, ...place, fontSize: object.fontSize * by, ...spacing, ...stroke }
}

/** Four straight sides along the axes, however the path came about. */
export function isRectanglePath({ path, shapeKind }: DrawPathObject): boolean {
  const [subpath, another] = path.subpaths
  if (shapeKind === 'roundRect' || shapeKind === 'ellipse' || !subpath?.closed || another) return false
  const near = (a: number, b: number) => Math.abs(a - b) <= 1e-6
  let nodes = subpath.nodes
  const [first, last] = [nodes[0], nodes.at(-1)]
  if (nodes.length === 5 && first && last && near(first.x, last.x) && near(first.y, last.y)) nodes = nodes.slice(0, 4)
  if (nodes.length !== 4) return false
  if (!nodes.every(({ x, y, inX, inY, outX, outY }) => near(inX ?? x, x) && near(inY ?? y, y) && near(outX ?? x, x) && near(outY ?? y, y)))
    return false
  const sides = nodes.map((from, at) => {
    const to = nodes[(at + 1) % 4] as typeof from
    if (near(from.y, to.y) && !near(from.x, to.x)) return 'level'
    return near(from.x, to.x) && !near(from.y, to.y) ? 'upright' : undefined
  })
  return sides.every((side, at) => side !== undefined && side !== sides[(at + 1) % 4])
}
