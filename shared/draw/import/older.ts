// Imported art for a drawing that has to stay in the older form: without groups, masks and slants, its gradients told by an angle.
import { booleanTolerance, combinePaths } from '../boolean/combinePaths.ts'
import type { DrawGroup, DrawImage, DrawMatrix, DrawNode, DrawPaint, DrawPath, DrawStop, DrawText } from '../doc/types.ts'
import { boxesTouch, boxHolds } from '../geometry/boxes.ts'
import { factsOf, pivotOf } from '../geometry/facts.ts'
import { mapPoint, rotationAbout } from '../geometry/matrix.ts'
import { pathBounds } from '../geometry/path.ts'
import { isRectanglePath, transformDrawObject } from '../ops/transform.ts'
import { foldNodeTransform } from './frames.ts'
import { colorAtOffset } from './gradients.ts'
import type { SvgImportReport } from './report.ts'
import { decomposeMatrix } from './transforms.ts'

const round = (value: number, digits: number): number => Math.round(value * 10 ** digits) / 10 ** digits || 0

export function remapGradientStops(stops: readonly DrawStop[], map: (offset: number) => number): DrawStop[] {
  const moved = stops.map((stop) => ({ ...stop, offset: map(stop.offset) }))
  if ((moved.at(-1)?.offset ?? 0) < (moved[0]?.offset ?? 0)) moved.reverse()
  const edge = (offset: number): DrawStop => {
    const { color, opacity } = colorAtOffset(moved, offset)
    return { offset, color, ...(opacity < 1 && { opacity: round(opacity, 4) }) }
  }
  const inner = moved.filter(({ offset }) => offset > 0 && offset < 1).map((stop) => ({ ...stop, offset: round(stop.offset, 6) }))
  return [edge(0), ...inner, edge(1)]
}

const MIDDLE = { x: 0.5, y: 0.5 }
export function gradientToV1(paint: DrawPaint, onApproximation: () => void): DrawPaint {
  if (paint.type === 'linear' && (paint.from || paint.to)) {
    const { from = { x: 0, y: 0.5 }, stops, to = { x: 1, y: 0.5 } } = paint
    const v = { x: to.x - from.x, y: to.y - from.y }
    const length = Math.hypot(v.x, v.y)
    if (length < 1e-12) return { type: 'linear', stops, angle: 0 }
    const centre = ((MIDDLE.x - from.x) * v.x + (MIDDLE.y - from.y) * v.y) / (length * length)
    const first = stops[0]?.offset ?? 0
    const last = stops.at(-1)?.offset ?? 1
    if (centre - 0.5 / length > first + 0.002 || centre + 0.5 / length < last - 0.002) onApproximation()
    const angle = round((Math.atan2(v.y, v.x) * 180) / Math.PI, 6)
    return { type: 'linear', angle, stops: remapGradientStops(stops, (offset) => (offset - centre) * length + 0.5) }
  }
  if (paint.type !== 'radial' || (!paint.center && paint.radius === undefined && !paint.focal)) return paint
  const { center = MIDDLE, focal = center, radius = 0.5, stops } = paint
  const isOff = (a: { x: number; y: number }, b: { x: number; y: number }) => Math.abs(a.x - b.x) >= 1e-6 || Math.abs(a.y - b.y) >= 1e-6
  if (isOff(center, MIDDLE) || isOff(focal, center)) onApproximation()
  return { type: 'radial', stops: radius > 1e-9 ? remapGradientStops(stops, (offset) => (offset * radius) / 0.5) : stops }
}

class Lowering {
  readonly #report: SvgImportReport
  groups = 0
  constructor(report: SvgImportReport) {
    this.#report = report
  }
  #paint = (paint: DrawPaint): DrawPaint =>
    gradientToV1(paint, () =>
      this.#report.note(
        'v1grad',
        '1 gradient was approximated to fit the older drawing format.',
        '{n} gradients were approximated to fit the older drawing format.',
      ),
    )

  /** The nearest turn and size take the place of a slant or a mirror. */
  #upright<Kind extends DrawText | DrawImage>(object: Kind): Kind {
    const { transform, ...plain } = object
    if (!transform) return object
    const { sx, sy, theta } = decomposeMatrix(transform)
    const even = Math.sqrt(Math.abs(sx) * Math.abs(sy))
    const [wide, high] = object.type === 'text' ? [even, even] : [Math.abs(sx), Math.abs(sy)]
    const [cos, sin] = rotationAbout(theta, { x: 0, y: 0 })
    const pivot = pivotOf(object)
    const wanted = mapPoint(transform, pivot)
    const linear: DrawMatrix = [cos * wide, sin * wide, -sin * high, cos * high, 0, 0]
    const { x, y } = mapPoint(linear, pivot)
    const [a, b, c, d] = linear
    const what = object.type === 'text' ? 'text object' : 'image'
    this.#report.note(
      'v1skew',
      `1 ${what} was skewed or mirrored, which the older drawing format cannot hold; the nearest rotation and scale were used.`,
      '{n} skewed or mirrored objects were approximated with the nearest rotation and scale for the older drawing format.',
    )
    return foldNodeTransform(plain as Kind, [a, b, c, d, wanted.x - x, wanted.y - y])
  }
  #one(object: DrawNode): DrawNode {
    if (object.type === 'image') return this.#upright(object)
    if (object.type !== 'path' && object.type !== 'text') return object
    const made = object.type === 'text' ? this.#upright(object) : object
    const stroke = made.stroke && { stroke: { ...made.stroke, paint: this.#paint(made.stroke.paint) } }
    return { ...made, fill: this.#paint(made.fill), ...stroke }
  }

  #clipped(object: DrawNode, mask: DrawPath): DrawNode[] {
    if (object.type === 'text' || object.type === 'image') {
      this.#report.note(
        'v1clipframe',
        `1 ${object.type === 'text' ? 'text object' : 'image'} inside a clipping mask was left unclipped (the older drawing format has no clipping masks).`,
        '{n} texts or images inside clipping masks were left unclipped (the older drawing format has no clipping masks).',
      )
      return [object]
    }
    if (object.type !== 'path') return [object]
    const own = factsOf(object).bounds
    const edge = pathBounds(mask)
    if (!own || !edge || !boxesTouch(own, edge)) return []
    const isFrame = isRectanglePath({ id: '', type: 'path', path: mask, fill: { type: 'none' } })
    if (isFrame && boxHolds(edge, own)) return [object]
    if (object.path.subpaths.some(({ closed }) => !closed)) {
      this.#report.note(
        'v1clipopen',
        '1 open path inside a clipping mask was left unclipped (the older drawing format has no clipping masks).',
        '{n} open paths inside clipping masks were left unclipped (the older drawing format has no clipping masks).',
      )
      return [object]
    }
    const path = combinePaths(object.path, mask, 'intersect', booleanTolerance([object.path, mask]))
    if (!path.subpaths.length) return []
    this.#report.note(
      'v1clip',
      '1 shape was cut to its clipping mask, because the older drawing format has no clipping masks.',
      '{n} shapes were cut to their clipping masks, because the older drawing format has no clipping masks.',
    )
    const { cornerRadius: _, shapeKind: __, ...plain } = object
    return [{ ...plain, path }]
  }

  #released(group: DrawGroup): DrawNode[] {
    this.groups++
    const { blend, children, clip, opacity = 1, transform } = group
    const placed = transform ? children.map((child) => transformDrawObject(child, transform)) : children
    const mask = clip ? placed.at(-1) : undefined
    const all = this.flatten(mask ? placed.slice(0, -1) : placed)
    const members = mask?.type === 'path' ? all.flatMap((member) => this.#clipped(member, mask.path)) : all
    const isMixed = blend !== undefined && blend !== 'normal'
    if (opacity < 1 && members.length > 1)
      this.#report.note(
        'v1groupop',
        '1 group had its opacity applied to each of its objects (the older drawing format has no groups), which differs where they overlap.',
        '{n} groups had their opacity applied to each of their objects (the older drawing format has no groups), which differs where they overlap.',
      )
    if (isMixed && members.length > 1)
      this.#report.note(
        'v1groupblend',
        "1 group's blend mode was applied to each of its objects (the older drawing format has no groups).",
        "{n} groups' blend modes were applied to each of their objects (the older drawing format has no groups).",
      )
    return members.map((member) => {
      if (member.type === 'opaque') return member
      const seen = opacity < 1 && { opacity: round((member.opacity ?? 1) * opacity, 4) }
      return { ...member, ...seen, ...(isMixed && !member.blend && { blend }) }
    })
  }
  flatten(objects: readonly DrawNode[]): DrawNode[] {
    return objects.flatMap((object) => (object.type === 'group' ? this.#released(object) : [this.#one(object)]))
  }
}

export function downgradeNodesToV1(objects: readonly DrawNode[], report: SvgImportReport): DrawNode[] {
  const lowering = new Lowering(report)
  const made = lowering.flatten(objects)
  const { groups } = lowering
  const why = 'because this drawing is still in the older format (it keeps working in older OmbrixDraw builds).'
  const one = groups === 1 ? `1 group was released into its objects, ${why}` : `${groups} groups were released into their objects, ${why}`
  if (groups) report.note('v1groups', one, '', false)
  return made
}
