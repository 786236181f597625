// What every shape table is written with. A shape is a row of data: id, name,
// size, how it is drawn, where its label goes, search words, and what else it
// has. Drawings are pure functions of the node's current size.
import { path } from '../numbers.ts'
import type { MapCells, MapNodeStyle } from '../types.ts'

/** `none` is never painted, but catches the pointer over the whole box. */
export type Paint = 'fill' | 'stroke' | 'shade' | 'solid' | 'none'

export interface ShapePart {
  d: string
  paint: Paint
}

export interface ShapeTextBox {
  x: number
  y: number
  w: number
  h: number
}

export interface ShapeGeometry {
  parts: ShapePart[]
  text: ShapeTextBox
}

/** Fractions of the box, from its top left corner. */
export type Port = readonly [fx: number, fy: number]

export type ShapeSpecial = 'text' | 'lane' | 'icon' | 'image' | 'widget' | 'sticky' | 'table' | 'umlClass' | 'erdEntity'

export interface ShapeDefinition {
  id: string
  label: string
  category: string
  keywords?: readonly string[]
  w: number
  h: number
  minW?: number
  minH?: number
  defaultLabel?: string
  aspectLocked?: boolean
  container?: boolean
  special?: ShapeSpecial
  icon?: string
  /** Counts only when it is stored in a new node, since every stored node has a colour. */
  color?: string
  defaultStyle?: MapNodeStyle
  ports?: readonly Port[]
  draw(w: number, h: number, node?: { cells?: MapCells; style?: Pick<MapNodeStyle, 'radius'> }): ShapeGeometry
  /** One closed silhouette, where the parts do not form one. */
  outline?(w: number, h: number): string
}

/** The box a shape is drawn for; `m` is its smaller side. */
export interface Box {
  w: number
  h: number
  m: number
  cells?: MapCells
  /** Of the corners, where the shape has its own. */
  radius?: number
}

export type Draw = (box: Box) => ShapePart | ShapePart[]
export type TextArea = (box: Box) => ShapeTextBox
export type Extra = Partial<Omit<ShapeDefinition, 'draw' | 'keywords'>>
export type Row = [id: string, label: string, w: number, h: number, draw: Draw, text: TextArea, keywords: string, extra?: Extra]

const words = (text: string) => (text ? text.split(', ') : [])

/** The rows of one category as definitions; `family` words stand before each row's own. */
export function shapes(category: string, rows: Row[], family = ''): ShapeDefinition[] {
  return rows.map(([id, label, w, h, draw, text, keywords, extra]) => ({
    id,
    label,
    category,
    keywords: [...words(family), ...words(keywords)],
    w,
    h,
    ...extra,
    draw(width, height, node) {
      const box: Box = { w: width, h: height, m: Math.min(width, height), cells: node?.cells, radius: node?.style?.radius }
      const parts = draw(box)
      return { parts: Array.isArray(parts) ? parts : [parts], text: text(box) }
    },
  }))
}

export const DEFAULT_PORTS: readonly Port[] = [
  [0.5, 0],
  [1, 0.5],
  [0.5, 1],
  [0, 0.5],
]
export const PORTS_8: readonly Port[] = [...DEFAULT_PORTS, [0, 0], [1, 0], [1, 1], [0, 1]]
export const PORTS_THIRDS: readonly Port[] = [...DEFAULT_PORTS, ...ports('.25 0 .75 0 1 .25 1 .75 .75 1 .25 1 0 .75 0 .25')]
const ICON_TILE = 0.7
export const ICON_PORTS: readonly Port[] = ports(`.5 0 1 ${ICON_TILE / 2} .5 1 0 ${ICON_TILE / 2}`)

/** Pairs of numbers from one text: `'0 0 1 .5'`. */
export function ports(text: string): Port[] {
  const numbers = text.split(' ').map(Number)
  return Array.from({ length: numbers.length / 2 }, (_, i): Port => [numbers[i * 2] ?? 0, numbers[i * 2 + 1] ?? 0])
}

// Parts. Each takes ready path data, or is itself a template of it.

const paints =
  (paint: Paint) =>
  (d: string | TemplateStringsArray, ...values: (number | string)[]): ShapePart => ({
    d: typeof d === 'string' ? d : path(d, ...values),
    paint,
  })
export const fill = paints('fill')
export const stroke = paints('stroke')
export const shade = paints('shade')
export const solid = paints('solid')
export const none = paints('none')

// Path data.

export type Point = readonly [x: number, y: number]

export const open = (points: readonly Point[]): string => points.map(([x, y], i) => path`${i ? 'L' : 'M'}${x},${y}`).join(' ')
export const poly = (points: readonly Point[]): string => `${open(points)} Z`
export const place = (points: readonly Point[], x: number, y: number, w: number, h = w): Point[] =>
  points.map(([u, v]) => [x + u * w, y + v * h])
export const fpoly = (w: number, h: number, points: readonly Point[]): string => poly(place(points, 0, 0, w, h))

export function rect(x: number, y: number, w: number, h: number, radius = 0): string {
  if (radius <= 0) return path`M${x},${y} H${x + w} V${y + h} H${x} Z`
  const k = Math.max(0, Math.min(radius, w / 2, h / 2))
  const arc = path`A${k},${k} 0 0 1`
  return path`M${x + k},${y} H${x + w - k} ${arc} ${x + w},${y + k} V${y + h - k} ${arc} ${x + w - k},${y + h} H${x + k} ${arc} ${x},${y + h - k} V${y + k} ${arc} ${x + k},${y} Z`
}

const ellipseWith = (sweep: 0 | 1) => (cx: number, cy: number, rx: number, ry: number) =>
  path`M${cx - rx},${cy} A${rx},${ry} 0 1 ${sweep} ${cx + rx},${cy} A${rx},${ry} 0 1 ${sweep} ${cx - rx},${cy} Z`
export const ellipse = ellipseWith(0)
/** Wound the other way: cuts a hole into an `ellipse` of the same path. */
export const ellipseRev = ellipseWith(1)
export const circle = (cx: number, cy: number, r: number): string => ellipse(cx, cy, r, r)
export const line = (x1: number, y1: number, x2: number, y2: number): string => path`M${x1},${y1} L${x2},${y2}`
export const bounds = (w: number, h: number): string => rect(0, 0, w, h)

export function onEllipse(cx: number, cy: number, rx: number, ry: number, degrees: number): Point {
  const a = (degrees * Math.PI) / 180
  return [cx + rx * Math.cos(a), cy + ry * Math.sin(a)]
}
export function arcTo(cx: number, cy: number, rx: number, ry: number, a0: number, a1: number): string {
  const [x, y] = onEllipse(cx, cy, rx, ry, a1)
  return path`A${rx},${ry} 0 ${Math.abs(a1 - a0) > 180 ? 1 : 0} ${a1 > a0 ? 1 : 0} ${x},${y}`
}
export const arc = (cx: number, cy: number, rx: number, ry: number, a0: number, a1: number): string =>
  `${open([onEllipse(cx, cy, rx, ry, a0)])} ${arcTo(cx, cy, rx, ry, a0, a1)}`
export const wedge = (cx: number, cy: number, rx: number, ry: number, a0: number, a1: number): string =>
  `${open([[cx, cy], onEllipse(cx, cy, rx, ry, a0)])} ${arcTo(cx, cy, rx, ry, a0, a1)} Z`
export function band(cx: number, cy: number, rx: number, ry: number, ix: number, iy: number, a0: number, a1: number): string {
  const [x, y] = onEllipse(cx, cy, ix, iy, a1)
  return `${arc(cx, cy, rx, ry, a0, a1)} ${path`L${x},${y}`} ${arcTo(cx, cy, ix, iy, a1, a0)} Z`
}

/** A page with a dog-ear. */
export function folded(w: number, h: number, k: number): { body: string; fold: string } {
  const c = Math.min(k, w / 2, h / 2)
  return { body: path`M0,0 L${w - c},0 L${w},${c} L${w},${h} L0,${h} Z`, fold: path`M${w - c},0 L${w - c},${c} L${w},${c} Z` }
}

export function cloudPath(w: number, h: number, bumps = 9): string {
  const anchors = Array.from({ length: bumps }, (_, i) => onEllipse(0.5, 0.5, 0.37, 0.33, -78 + (360 / bumps) * i))
  const [first = [0, 0] as const] = anchors
  let at = first
  let d = path`M${first[0] * w},${first[1] * h}`
  for (const next of [...anchors.slice(1), first]) {
    const r = 0.6 * Math.hypot(next[0] - at[0], next[1] - at[1])
    d += path` A${r * w},${r * h} 0 0 1 ${next[0] * w},${next[1] * h}`
    at = next
  }
  return `${d} Z`
}

// Points.

export const regular = (w: number, h: number, sides: number, rotation = -90): Point[] =>
  Array.from({ length: sides }, (_, i) => onEllipse(w / 2, h / 2, w / 2, h / 2, rotation + (360 / sides) * i))
export const star = (w: number, h: number, points: number, inner: number): Point[] =>
  Array.from({ length: points * 2 }, (_, i) => {
    const reach = i % 2 ? inner : 1
    return onEllipse(w / 2, h / 2, (reach * w) / 2, (reach * h) / 2, -90 + (180 / points) * i)
  })
/** Stretched until the outermost points touch all four sides. */
export function fitInto(w: number, h: number, points: readonly Point[]): Point[] {
  const along = (axis: 0 | 1, size: number) => {
    const values = points.map((point) => point[axis])
    const low = Math.min(...values)
    const span = Math.max(...values) - low || 1
    return (value: number) => ((value - low) / span) * size
  }
  const [x, y] = [along(0, w), along(1, h)]
  return points.map((point) => [x(point[0]), y(point[1])])
}

// Whole drawings for rows of one outline.

type Measure = number | ((box: Box) => number)
const measure = (value: Measure, box: Box) => (typeof value === 'number' ? value : value(box))

/** A polygon of fractions of the box: `unit('0 0 1 .5 0 1')`. */
export function unit(text: string): Draw {
  const points = ports(text)
  return ({ w, h }) => fill(fpoly(w, h, points))
}
export const fitted = (points: readonly Point[]): Draw => {
  const unitPoints = fitInto(1, 1, points)
  return ({ w, h }) => fill(fpoly(w, h, unitPoints))
}
export const boxed =
  (radius: Measure = 0): Draw =>
  (box) =>
    fill(rect(0, 0, box.w, box.h, box.radius ?? measure(radius, box)))
/** The drawing over an invisible box that catches the pointer: for lines without a body. */
export const lines =
  (draw: Draw): Draw =>
  (box) =>
    [none(bounds(box.w, box.h)), draw(box)].flat()
/** A page whose corner is folded in by that fraction of the smaller side. */
export const page =
  (corner: number): Draw =>
  ({ w, h, m }) => {
    const { body, fold } = folded(w, h, corner * m)
    return [fill(body), shade(fold)]
  }
export const round: Draw = ({ w, h }) => fill(ellipse(w / 2, h / 2, w / 2, h / 2))

// Where the label goes. All stay inside the shape, whatever its size.

export function box(w: number, h: number, x: number, y: number, bw: number, bh: number): ShapeTextBox {
  const clamp = (value: number, most: number) => Math.max(0, Math.min(value, most))
  const [left, top] = [clamp(x, w), clamp(y, h)]
  return { x: left, y: top, w: clamp(bw, w - left), h: clamp(bh, h - top) }
}
type Insets = [left: number, top: number, right?: number, bottom?: number]
export const pad = (w: number, h: number, l: number, t = l, r = l, b = t): ShapeTextBox => box(w, h, l, t, w - l - r, h - t - b)
/** Insets in pixels. */
export const inset =
  (l: number, t = l, r = l, b = t): TextArea =>
  ({ w, h }) =>
    pad(w, h, l, t, r, b)
/** Insets that follow the size. */
export const insetBy =
  (insets: (box: Box) => Insets): TextArea =>
  (box) =>
    pad(box.w, box.h, ...insets(box))
/** Insets as fractions of the size. */
export const frac =
  (l: number, t = l, r = l, b = t): TextArea =>
  ({ w, h }) =>
    pad(w, h, l * w, t * h, r * w, b * h)
export const at =
  (place: (box: Box) => [x: number, y: number, w: number, h: number]): TextArea =>
  (size) =>
    box(size.w, size.h, ...place(size))
export const noText: TextArea = () => ({ x: 0, y: 0, w: 0, h: 0 })

/** A pictogram tile with its name below. The renderers draw the glyph over it. */
export const iconRow = (id: string, label: string, icon: string, keywords: string): Row => [
  id,
  label,
  80,
  96,
  ({ w, h }) => fill(rect(0, 0, w, ICON_TILE * h, 0.18 * Math.min(w, ICON_TILE * h))),
  at(({ w, h }) => [0, 0.72 * h, w, 0.28 * h]),
  keywords,
  { minW: 24, minH: 28, aspectLocked: true, special: 'icon', icon, defaultLabel: label, ports: ICON_PORTS, outline: bounds },
]
