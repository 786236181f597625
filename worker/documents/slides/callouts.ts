// Speech bubbles of PowerPoint: a plain form with a tip that leads to what it speaks of.

interface Size {
  w: number
  h: number
}
type Point = readonly [x: number, y: number]

/** From the middle, as shares of width and height. */
const USUAL_TIP = [-0.20833, 0.625] as const
const ROUND = 0.16667
const HALF_WEDGE = (11 * Math.PI) / 180

const digits = (value: number) => Number(value.toFixed(1))
const at = ([x, y]: Point) => `${digits(x)} ${digits(y)}`

function ellipse({ w, h }: Size, [x, y]: Point): string {
  const towards = Math.atan2((y - h / 2) * w, (x - w / 2) * h)
  const edge = (angle: number): Point => [(w / 2) * (1 + Math.cos(angle)), (h / 2) * (1 + Math.sin(angle))]
  return `M${at(edge(towards + HALF_WEDGE))}A${digits(w / 2)} ${digits(h / 2)} 0 1 1 ${at(edge(towards - HALF_WEDGE))}L${at([x, y])}Z`
}

/** The tip leaves the side that it lies on, in the half that it points to. */
function box({ w, h }: Size, [x, y]: Point, radius: number): string {
  const [dx, dy] = [x - w / 2, y - h / 2]
  const isUpright = Math.abs(dy) * w > Math.abs(dx) * h
  const side = isUpright ? (dy < 0 ? 'top' : 'bottom') : dx < 0 ? 'left' : 'right'
  const foot = (length: number, by: number): readonly [number, number] =>
    by > 0 ? [(7 * length) / 12, (10 * length) / 12] : [length / 6, (5 * length) / 12]
  const [left, right] = foot(w, dx)
  const [upper, lower] = foot(h, dy)
  const corner = (to: Point) => (radius ? `A${digits(radius)} ${digits(radius)} 0 0 1 ${at(to)}` : '')
  const wedge = (name: string, from: Point, to: Point) => (side === name ? `L${at(from)}L${at([x, y])}L${at(to)}` : '')
  return [
    `M${at([radius, 0])}`,
    wedge('top', [left, 0], [right, 0]),
    `L${at([w - radius, 0])}${corner([w, radius])}`,
    wedge('right', [w, upper], [w, lower]),
    `L${at([w, h - radius])}${corner([w - radius, h])}`,
    wedge('bottom', [right, h], [left, h]),
    `L${at([radius, h])}${corner([0, h - radius])}`,
    wedge('left', [0, lower], [0, upper]),
    `L${at([0, radius])}${corner([radius, 0])}Z`,
  ].join('')
}

/** `given`: the handles that the file sets. */
export function calloutOf(name: string, size: Size, given: readonly number[]): string | undefined {
  const handle = (index: number, usual: number) => (Number.isFinite(given[index]) ? (given[index] as number) : usual)
  const tip: Point = [size.w * (0.5 + handle(0, USUAL_TIP[0])), size.h * (0.5 + handle(1, USUAL_TIP[1]))]
  if (name === 'wedgeEllipseCallout') return ellipse(size, tip)
  if (name === 'wedgeRectCallout') return box(size, tip, 0)
  return name === 'wedgeRoundRectCallout' ? box(size, tip, Math.min(size.w, size.h) * Math.min(0.5, handle(2, ROUND))) : undefined
}
