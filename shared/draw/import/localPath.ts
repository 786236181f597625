// The geometry of SVG's basic shapes, in the units that each is written in.
import type { DrawAnchor, DrawPath, ShapeKind } from '../doc/types.ts'
import { rectanglePath } from '../geometry/path.ts'
import { CIRCLE_HANDLE, ellipsePath } from '../geometry/shapes.ts'
import { isInRange, type LengthAxis, parseNumberList } from './lengths.ts'
import { parseSvgPathData } from './pathData.ts'
import type { SvgComputedStyle } from './styles.ts'
import type { SvgElement } from './tree.ts'
import type { SvgWalk, SvgWalkContext } from './walk.ts'

export interface LocalPath {
  /** In the element's own user space. */
  path: DrawPath
  kind: ShapeKind
  radius?: number
}

export function svgRoundRectPath(x: number, y: number, w: number, h: number, rx: number, ry: number): DrawPath {
  const kx = rx * CIRCLE_HANDLE
  const ky = ry * CIRCLE_HANDLE
  const right = x + w
  const bottom = y + h
  const nodes: DrawAnchor[] = [
    { x: x + rx, y, inX: x + rx - kx, inY: y },
    { x: right - rx, y, outX: right - rx + kx, outY: y },
    { x: right, y: y + ry, inX: right, inY: y + ry - ky },
    { x: right, y: bottom - ry, outX: right, outY: bottom - ry + ky },
    { x: right - rx, y: bottom, inX: right - rx + kx, inY: bottom },
    { x: x + rx, y: bottom, outX: x + rx - kx, outY: bottom },
    { x, y: bottom - ry, inX: x, inY: bottom - ry + ky },
    { x, y: y + ry, outX: x, outY: y + ry - ky },
  ]
  return { subpaths: [{ closed: true, nodes }] }
}

/** Dashes begin at the first anchor, which SVG has at the right. */
const fromTheRight = ({ subpaths }: DrawPath): DrawPath => ({
  subpaths: subpaths.map(({ closed, nodes }) => ({ closed, nodes: [...nodes.slice(1), ...nodes.slice(0, 1)] })),
})

export function localPath(
  importer: SvgWalk,
  element: SvgElement,
  style: SvgComputedStyle,
  viewport: Pick<SvgWalkContext, 'vw' | 'vh'>,
): LocalPath | undefined {
  const read = (name: string, axis: LengthAxis) => importer.length(element.get(name), axis, viewport, style.fontSize)
  const size = (name: string, axis: LengthAxis) => read(name, axis) ?? 0
  switch (element.name) {
    case 'path': {
      const data = element.get('d')
      if (!data) return undefined
      const { error, path } = parseSvgPathData(data)
      if (error !== undefined)
        importer.note(
          'baddata',
          '1 path has an error in its data; it was imported up to the error, as a browser draws it.',
          '{n} paths have errors in their data; they were imported up to the errors, as a browser draws them.',
        )
      return path.subpaths.length ? { path, kind: 'path' } : undefined
    }
    case 'rect': {
      const [x, y, w, h] = [size('x', 'x'), size('y', 'y'), size('width', 'x'), size('height', 'y')]
      if (!(w > 0) || !(h > 0) || !isInRange(x, y, w, h)) return undefined
      const [givenX, givenY] = [read('rx', 'x') ?? -1, read('ry', 'y') ?? -1]
      const rx = Math.min(w / 2, givenX >= 0 ? givenX : Math.max(0, givenY))
      const ry = Math.min(h / 2, givenY >= 0 ? givenY : Math.max(0, givenX))
      if (!(rx > 0) || !(ry > 0)) return { path: rectanglePath({ x, y, w, h }), kind: 'rect' }
      return { path: svgRoundRectPath(x, y, w, h, rx, ry), kind: Math.abs(rx - ry) < 1e-9 ? 'roundRect' : 'path', radius: rx }
    }
    case 'circle':
    case 'ellipse': {
      const isCircle = element.name === 'circle'
      const radius = (name: 'rx' | 'ry', axis: LengthAxis) => {
        const value = read(name, axis)
        return value !== undefined && value >= 0 ? value : undefined
      }
      const rx = isCircle ? read('r', 'other') : (radius('rx', 'x') ?? radius('ry', 'y'))
      const ry = isCircle ? rx : (radius('ry', 'y') ?? rx)
      const [cx, cy] = [size('cx', 'x'), size('cy', 'y')]
      if (rx === undefined || ry === undefined || !(rx > 0) || !(ry > 0) || !isInRange(cx, cy, rx, ry)) return undefined
      return { path: fromTheRight(ellipsePath({ x: cx - rx, y: cy - ry, w: 2 * rx, h: 2 * ry })), kind: 'ellipse' }
    }
    case 'line': {
      const [x1, y1, x2, y2] = [size('x1', 'x'), size('y1', 'y'), size('x2', 'x'), size('y2', 'y')]
      if (!isInRange(x1, y1, x2, y2)) return undefined
      const nodes = [
        { x: x1, y: y1 },
        { x: x2, y: y2 },
      ]
      return { path: { subpaths: [{ closed: false, nodes }] }, kind: 'line' }
    }
    case 'polyline':
    case 'polygon': {
      const numbers = parseNumberList(element.get('points') ?? '')
      const nodes = Array.from({ length: Math.floor(numbers.length / 2) }, (_, at) => ({
        x: numbers[2 * at] as number,
        y: numbers[2 * at + 1] as number,
      }))
      if (nodes.length < 2 || !nodes.every(({ x, y }) => isInRange(x, y))) return undefined
      return { path: { subpaths: [{ closed: element.name === 'polygon', nodes }] }, kind: 'path' }
    }
    default:
      return undefined
  }
}
