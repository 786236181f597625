// The basic shapes of SVG as objects, with their paints and the markers on them.
import type { DrawAnchor, DrawBox, DrawNode, DrawPath, DrawPathObject, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { grownBox } from '../geometry/boxes.ts'
import { IDENTITY, isAxisAligned, isIdentityMatrix, multiplyMatrix, rotationAbout, translation } from '../geometry/matrix.ts'
import { pathBounds, rectanglePath, transformPathNodes } from '../geometry/path.ts'
import { clipToBox } from './clips.ts'
import { type MappedGradient, type OwnSpaceGradient, ownSpaceSquare } from './gradients.ts'
import { isAnchorInRange, type LengthAxis } from './lengths.ts'
import { type LocalPath, localPath } from './localPath.ts'
import { noteRoundGradient, readFill, readStroke } from './paints.ts'
import { arcJoints } from './pathData.ts'
import type { SvgComputedStyle } from './styles.ts'
import { parseAngle, parseViewBox, viewBoxTransform } from './transforms.ts'
import type { SvgElement } from './tree.ts'
import type { CommonLook, MarkerPaints, PaintPlace, SvgWalk, SvgWalkContext } from './walk.ts'

const ORIGIN = { x: 0, y: 0 }

const EMPTY: DrawBox = { x: 0, y: 0, w: 0, h: 0 }
const isDrawable = ({ subpaths }: DrawPath): boolean => subpaths.every(({ nodes }) => nodes.every(isAnchorInRange))

/** The shape as a window onto a gradient that is painted in its own space. */
function throughWindow(importer: SvgWalk, object: DrawPathObject, gradient: OwnSpaceGradient, target: DrawBox): DrawNode[] {
  const square = ownSpaceSquare(gradient, grownBox(target, 1))
  if (!square) return [object]
  const { center, focal, matrix, radius, stops } = gradient
  const part = ({ x, y }: DrawPoint) => ({ x: (x - square.x) / square.w, y: (y - square.y) / square.h })
  const ground: DrawPathObject = {
    id: importer.newId('obj'),
    type: 'path',
    name: 'Gradient',
    path: rectanglePath(square),
    fill: { type: 'radial', stops, center: part(center), radius: radius / square.w, focal: part(focal) },
  }
  const { blend, hidden, name, opacity, ...shape } = object
  const painted = importer.wrap([ground], { transform: matrix })
  const mask: DrawPathObject = { ...shape, fill: { type: 'none' } }
  const look = { ...(name && { name }), ...(opacity !== undefined && { opacity }), ...(blend && { blend }), ...(hidden && { hidden }) }
  return importer.wrap([...painted, mask], { clip: true, ...look }, 'clipGroups')
}

export function shape(importer: SvgWalk, element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
  const local = localPath(importer, element, style, context)
  if (!local) return []
  const { ctm } = context
  const moved = isIdentityMatrix(ctm) ? local.path : transformPathNodes(local.path, ctm)
  if (!isDrawable(moved)) {
    importer.note(
      'range',
      '1 shape has coordinates far outside any drawing and was not imported.',
      '{n} shapes have coordinates far outside any drawing and were not imported.',
    )
    return []
  }
  const path: DrawPath = style.get('fill-rule') === 'evenodd' ? { ...moved, fillRule: 'evenodd' } : moved
  const place: PaintPlace = { objectBox: () => pathBounds(local.path) ?? EMPTY, ctm, target: () => pathBounds(path) ?? EMPTY }
  const stroke = style.has('stroke') ? readStroke(importer, style, place) : undefined
  if (context.measure) return [{ id: 'm', type: 'path', path, fill: { type: 'none' }, ...(stroke && { stroke }) }]
  if (!importer.produce()) return []
  const { exact, paint: fill }: MappedGradient = local.kind === 'line' ? { paint: { type: 'none' } } : readFill(importer, style, place)
  const isAligned = isAxisAligned(ctm) && ctm[0] > 0 && ctm[3] > 0
  const isEven = isAligned && Math.abs(ctm[0] - ctm[3]) < 1e-9
  const kind = local.kind === 'line' || isAligned ? local.kind : 'path'
  const corner = kind === 'roundRect' && isEven ? Math.round((local.radius ?? 0) * ctm[0] * 10_000) / 10_000 : undefined
  const hasKind = kind !== 'path' && (kind !== 'roundRect' || corner !== undefined)
  const marks = markers(importer, element, local, context, style, place)
  const { name, ...effects } = importer.common(element, style)
  // They hold for the markers too.
  const look = marks.length ? { ...(name && { name }) } : { ...(name && { name }), ...effects }
  const object: DrawPathObject = {
    id: importer.newId('obj'),
    type: 'path',
    path,
    fill,
    ...(stroke && { stroke }),
    ...look,
    ...(hasKind && { shapeKind: kind }),
    ...(corner !== undefined && { cornerRadius: corner }),
  }
  importer.report.counts.paths++
  if (exact && importer.isOlder) noteRoundGradient(importer)
  const whole = exact && !importer.isOlder ? throughWindow(importer, object, exact, place.target()) : [object]
  const order = paintOrder(style)
  const isUsual = order.indexOf('fill') < order.indexOf('stroke')
  if ((isUsual || !stroke || fill.type === 'none') && (!marks.length || order[2] === 'markers'))
    return withMarkers(importer, [...whole, ...marks], object, marks, effects)
  if (isUsual && order[0] === 'markers') return withMarkers(importer, [...marks, ...whole], object, marks, effects)
  return inOrder(importer, order, { ...object, ...effects }, marks)
}

function withMarkers(
  importer: SvgWalk,
  made: DrawNode[],
  { name }: DrawPathObject,
  marks: readonly DrawNode[],
  effects: Omit<CommonLook, 'name'>,
): DrawNode[] {
  return marks.length ? importer.wrap(made, { name: name ? `${name} with markers` : 'Path with markers', ...effects }) : made
}

type Part = 'fill' | 'stroke' | 'markers'
const USUAL_ORDER: readonly Part[] = ['fill', 'stroke', 'markers']
/** What is not named comes after what is. A value with anything else in it says nothing. */
export function paintOrder(style: SvgComputedStyle): readonly Part[] {
  const words = style.get('paint-order')?.trim().split(/\s+/) ?? []
  const named = USUAL_ORDER.filter((part) => words.includes(part))
  if (named.length !== words.length) return USUAL_ORDER
  return [...(words as Part[]), ...USUAL_ORDER.filter((part) => !words.includes(part))]
}
/** An object paints its fill, then its stroke: in another order they are objects of their own. */
function inOrder(importer: SvgWalk, order: readonly Part[], object: DrawPathObject, marks: readonly DrawNode[]): DrawNode[] {
  const { blend, hidden, name, opacity, stroke, ...filled } = object
  const parts: Readonly<Record<Part, readonly DrawNode[]>> = {
    fill: filled.fill.type === 'none' ? [] : [{ ...filled, id: importer.newId('obj') }],
    stroke: stroke ? [{ ...filled, fill: { type: 'none' }, stroke }] : [],
    markers: marks,
  }
  const look = { ...(name && { name }), ...(opacity !== undefined && { opacity }), ...(blend && { blend }), ...(hidden && { hidden }) }
  return importer.wrap(
    order.flatMap((part) => parts[part]),
    look,
  )
}

// ── markers ──────────────────────────────────────────────────────────────────
/** A part that itself takes the paints of what uses it hands those on. */
export function handedOn(name: 'fill' | 'stroke', style: SvgComputedStyle, before: MarkerPaints | undefined): string | undefined {
  const value = style.get(name)
  if (!value?.startsWith('context-')) return value
  return before ? (value === 'context-fill' ? before.fill : before.stroke) : 'none'
}
const CARRIERS: ReadonlySet<string> = new Set(['path', 'line', 'polyline', 'polygon'])
type MarkerPlace = 'start' | 'mid' | 'end'

/** The direction from one place to the first of the others that lies elsewhere. */
function directionTo(from: DrawPoint, ...others: readonly (DrawPoint | undefined)[]): number {
  for (const other of others)
    if (other && Math.hypot(other.x - from.x, other.y - from.y) > 1e-9) return Math.atan2(other.y - from.y, other.x - from.x)
  return 0
}
const handle = (x: number | undefined, y: number | undefined): DrawPoint | undefined =>
  x === undefined || y === undefined ? undefined : { x, y }

function directions({ nodes }: DrawSubpath, at: number): { incoming: number; outgoing: number } {
  const count = nodes.length
  const own = nodes[at] as DrawAnchor
  const next = nodes[(at + 1) % count] as DrawAnchor
  const before = nodes[(at - 1 + count) % count] as DrawAnchor
  const backwards = directionTo(own, handle(own.inX, own.inY), handle(before.outX, before.outY), before)
  return {
    outgoing: directionTo(own, handle(own.outX, own.outY), handle(next.inX, next.inY), next),
    incoming: backwards + Math.PI,
  }
}
const bisector = ({ incoming, outgoing }: { incoming: number; outgoing: number }): number =>
  Math.atan2(Math.sin(incoming) + Math.sin(outgoing), Math.cos(incoming) + Math.cos(outgoing))

function markers(
  importer: SvgWalk,
  element: SvgElement,
  { path }: LocalPath,
  context: SvgWalkContext,
  style: SvgComputedStyle,
  place: PaintPlace,
): DrawNode[] {
  if (!CARRIERS.has(element.name)) return []
  const of = (where: MarkerPlace) => importer.resource(style.get(`marker-${where}`), 'marker', 'marker')
  const found = { start: of('start'), mid: of('mid'), end: of('end') }
  if (!found.start && !found.mid && !found.end) return []
  const before = importer.markerPaints
  importer.markerPaints = {
    fill: handedOn('fill', style, before),
    stroke: handedOn('stroke', style, before),
    style,
    place: { objectBox: place.objectBox, ctm: place.ctm },
  }
  try {
    const width = importer.length(style.get('stroke-width'), 'other', context, style.fontSize) ?? 1
    const made: DrawNode[] = []
    const put = (where: MarkerPlace, { x, y }: DrawPoint, angle: number) => {
      const marker = found[where]
      if (marker) made.push(...markerAt(importer, marker, { x, y }, angle, where === 'start', width, context))
    }
    for (const [index, subpath] of path.subpaths.entries()) {
      const { closed, nodes } = subpath
      const last = nodes.length - 1
      const isFirst = index === 0
      const isLast = index === path.subpaths.length - 1
      // Only a path as a whole has a start and an end: where others begin, there is a corner.
      for (const [at, node] of nodes.entries()) {
        if (arcJoints.has(node)) continue
        const way = directions(subpath, at)
        if (at === 0) put(isFirst ? 'start' : 'mid', node, closed ? bisector(way) : way.outgoing)
        else if (at < last || closed) put('mid', node, bisector(way))
        else put(isLast ? 'end' : 'mid', node, way.incoming)
      }
      if (closed) put(isLast ? 'end' : 'mid', nodes[0] as DrawAnchor, bisector(directions(subpath, 0)))
    }
    return made
  } finally {
    importer.markerPaints = before
  }
}

function markerAt(
  importer: SvgWalk,
  marker: SvgElement,
  { x, y }: DrawPoint,
  angle: number,
  isStart: boolean,
  strokeWidth: number,
  context: SvgWalkContext,
): DrawNode[] {
  if (context.useStack.includes(marker)) return []
  const style = importer.styleOf(marker)
  const size = (name: string, axis: LengthAxis, otherwise: number) =>
    importer.length(marker.get(name), axis, context, style.fontSize) ?? otherwise
  const box = { x: 0, y: 0, w: size('markerWidth', 'x', 3), h: size('markerHeight', 'y', 3) }
  if (!(box.w > 0) || !(box.h > 0)) return []
  const orient = marker.get('orient')?.trim() ?? ''
  const degrees = (angle * 180) / Math.PI
  const turn = orient.startsWith('auto') ? degrees + (orient === 'auto-start-reverse' && isStart ? 180 : 0) : (parseAngle(orient) ?? 0)
  const scale = marker.get('markerUnits') === 'userSpaceOnUse' ? 1 : strokeWidth
  const viewBox = parseViewBox(marker.get('viewBox'))
  if (marker.get('viewBox') !== undefined && !viewBox) return []
  const inner = viewBox ? viewBoxTransform(viewBox, box, marker.get('preserveAspectRatio')) : IDENTITY
  const [a, b, c, d, e, f] = inner
  const [refX, refY] = [size('refX', 'x', 0), size('refY', 'y', 0)]
  const reference = { x: a * refX + c * refY + e, y: b * refX + d * refY + f }
  const placed = [
    translation(x, y),
    rotationAbout(turn, ORIGIN),
    [scale, 0, 0, scale, 0, 0] as const,
    translation(-reference.x, -reference.y),
  ].reduce(multiplyMatrix, context.ctm)
  const { h, w } = viewBox ?? box
  const shown: SvgWalkContext = {
    ...context,
    ctm: multiplyMatrix(placed, inner),
    vw: w,
    vh: h,
    useStack: [...context.useStack, marker],
  }
  const made = importer.children(marker, shown, style)
  if (!made.length || context.measure) return made
  const overflow = style.get('overflow')
  const cut =
    overflow === 'visible' || overflow === 'auto' ? made : clipToBox(importer, made, transformPathNodes(rectanglePath(box), placed))
  return importer.wrap(cut, { name: 'Marker' })
}
