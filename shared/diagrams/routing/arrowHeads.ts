// The outlines of the heads that a line can carry at its ends.
import { fmt } from '../numbers.ts'
import { ARROWS, type MapPoint } from '../types.ts'

/**
 * Builds the path data for the heads of lines. Each head is laid out in the line's own frame, as
 * distances back from the tip and aside from the line, in multiples of the size; one helper turns
 * these spots into rounded coordinates. The small builders for lines, polygons, bars and circles
 * share that helper, and the kind chooses which of them make up the parts.
 */
export interface ArrowHeadPart {
  d: string
  /** `background` hides what lies under the head. */
  fill: 'stroke' | 'background' | 'none'
}

/** The heads in the order of the arrow picker. */
export const ARROW_KINDS = ARROWS

/**
 * Both in drawing units, already multiplied by the size; `back` runs against the line's direction.
 */
type Spot = readonly [back: number, aside: number]

/** A head at `tip` of a line that arrives there in the direction `angle` (degrees). */
export function arrowHeadPath(kind: string | undefined, tip: MapPoint, angle: number, size?: number): ArrowHeadPart[] {
  // A missing, infinite, zero or negative size becomes 10.
  const s = size !== undefined && Number.isFinite(size) && size > 0 ? size : 10
  const w = 0.45 * s
  const turn = ((Number.isFinite(angle) ? angle : 0) * Math.PI) / 180
  const ux = Math.cos(turn)
  const uy = Math.sin(turn)
  // With the tip at 100,50 and angle 0, the spot [10, -4.5] becomes `90,45.5`.
  const at = ([a, b]: Spot) => `${fmt(tip.x - a * ux - b * uy)},${fmt(tip.y - a * uy + b * ux)}`
  const line = (...spots: Spot[]) => `M${spots.map(at).join(' L')}`
  const polygon = (...spots: Spot[]) => `${line(...spots)} Z`
  const bar = (back: number) => line([back * s, -0.5 * s], [back * s, 0.5 * s])
  const circle = (back: number, radius: number) => {
    const r = fmt(radius * s)
    const near = at([(back - radius) * s, 0])
    // Two half circles, since an arc that ends where it starts draws nothing.
    return `M${near} A${r},${r} 0 1 0 ${at([(back + radius) * s, 0])} A${r},${r} 0 1 0 ${near} Z`
  }
  // The toes spread at the tip and meet one size behind it, so marks that go with a foot sit
  // further back than 1.
  const foot = () => `${line([0, -0.5 * s], [s, 0], [0, 0.5 * s])} ${line([s, 0], [0, 0])}`
  const diamond = () => polygon([0, 0], [0.6 * s, -0.35 * s], [1.2 * s, 0], [0.6 * s, 0.35 * s])
  const wedge = () => polygon([0, 0], [s, -w], [s, w])
  switch (kind) {
    case 'arrow':
      return [{ d: wedge(), fill: 'stroke' }]
    case 'open':
      return [{ d: line([s, -w], [0, 0], [s, w]), fill: 'none' }]
    case 'triangle':
      return [{ d: wedge(), fill: 'background' }]
    case 'diamond':
      return [{ d: diamond(), fill: 'stroke' }]
    case 'diamondOpen':
      return [{ d: diamond(), fill: 'background' }]
    case 'circle':
      return [{ d: circle(0.4, 0.4), fill: 'stroke' }]
    case 'circleOpen':
      return [{ d: circle(0.4, 0.4), fill: 'background' }]
    case 'bar':
      return [{ d: bar(0.25), fill: 'none' }]
    case 'crowOne':
      return [{ d: `${bar(0.35)} ${bar(0.7)}`, fill: 'none' }]
    case 'crowMany':
      return [{ d: foot(), fill: 'none' }]
    case 'crowOneOrMany':
      return [{ d: `${foot()} ${bar(1.3)}`, fill: 'none' }]
    case 'crowZeroOrOne':
      return [
        { d: bar(0.35), fill: 'none' },
        { d: circle(1.05, 0.3), fill: 'background' },
      ]
    case 'crowZeroOrMany':
      return [
        { d: foot(), fill: 'none' },
        { d: circle(1.5, 0.3), fill: 'background' },
      ]
    default:
      // An unknown or missing kind gives a line without a head.
      return []
  }
}
