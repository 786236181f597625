// Arrows. Most are designed once, pointing right in a frame of length L and
// thickness T, and then turned into the box.
import { path } from '../numbers.ts'
import {
  arcTo,
  at,
  type Box,
  box,
  type Draw,
  fill,
  fpoly,
  frac,
  insetBy,
  noText,
  onEllipse,
  type Point,
  poly,
  ports,
  type Row,
  rect,
  type ShapeDefinition,
  shapes,
  type TextArea,
  unit,
} from './kit.ts'

type Direction = 'right' | 'left' | 'up' | 'down'

const upright = (dir: Direction) => dir === 'up' || dir === 'down'
/**
 * Length follows the pointing direction, so a box 70 wide and 130 high gives L = 130 and T = 70
 * for an up arrow.
 */
const dims = ({ w, h }: Box, dir: Direction): [L: number, T: number] => (upright(dir) ? [h, w] : [w, h])
/**
 * Takes a point of the right-pointing design into the box. In a 70 by 130 box pointing up, the tip
 * [130, 35] lands on [35, 0]. Left and down are reflections rather than rotations, which goes
 * unnoticed only while a design is symmetric about its long axis.
 */
function mapPt(w: number, h: number, dir: Direction, [u, v]: Point): Point {
  if (dir === 'right') return [u, v]
  if (dir === 'left') return [w - u, v]
  return dir === 'down' ? [v, u] : [v, h - u]
}
/**
 * The design is worked out anew from the actual box at each draw, so the caps on head size follow
 * a resize instead of stretching with it.
 */
const turned =
  (dir: Direction, points: (L: number, T: number) => Point[]): Draw =>
  (size) =>
    fill(poly(points(...dims(size, dir)).map((point) => mapPt(size.w, size.h, dir, point))))
const turnedText =
  (dir: Direction, area: (L: number, T: number) => [u0: number, u1: number, v0: number, v1: number]): TextArea =>
  (size) => {
    // The area comes as start and end along the arrow, then start and end across it. Turning can
    // swap which corner is nearer the origin: pointing left in a width of 130, u0 = 4 becomes x =
    // 126. Hence the minimum and the absolute differences below.
    const [u0, u1, v0, v1] = area(...dims(size, dir))
    const [[ax, ay], [bx, by]] = [mapPt(size.w, size.h, dir, [u0, v0]), mapPt(size.w, size.h, dir, [u1, v1])]
    return box(size.w, size.h, Math.min(ax, bx), Math.min(ay, by), Math.abs(bx - ax), Math.abs(by - ay))
  }

/**
 * Thickness sets the head until the arrow gets short: 130 by 70 gives min(58.5, 56) = 56. The text
 * areas use this value too, so a change here moves the labels as well.
 */
const blockHead = (L: number, T: number) => Math.min(0.45 * L, 0.8 * T)
/** A shaft with a head at its end. */
const headed = (L: number, T: number, head: number): Point[] => [
  [L - head, 0.3 * T],
  [L - head, 0],
  [L, T / 2],
  [L - head, T],
  [L - head, 0.7 * T],
]
/**
 * The points run clockwise from the upper tail corner to the lower one. `notched` relies on that
 * order when it appends its own point.
 */
const blockPts = (L: number, T: number): Point[] => [[0, 0.3 * T], ...headed(L, T, blockHead(L, T)), [0, 0.7 * T]]
/**
 * Each head is held to 0.3 of the length, so two of them leave at least 0.4 of it for the shaft.
 */
const doubleHead = (L: number, T: number) => Math.min(0.3 * L, 0.8 * T)
const doublePts = (L: number, T: number): Point[] => {
  const head = doubleHead(L, T)
  return [[0, T / 2], [head, 0], [head, 0.3 * T], ...headed(L, T, head), [head, 0.7 * T], [head, T]]
}
/** The thin arrow that leaves a callout's body at `from`. */
const pointer = (from: number, L: number, T: number, head: number): Point[] => [
  [from, 0.36 * T],
  [L - head, 0.36 * T],
  [L - head, 0.2 * T],
  [L, T / 2],
  [L - head, 0.8 * T],
  [L - head, 0.64 * T],
  [from, 0.64 * T],
]
/**
 * The body takes 62% of the length. At 160 by 80 it ends at 99.2 and the head is min(36.48, 32) =
 * 32, which leaves 28.8 of thin shaft. The head never takes more than 0.6 of the space past the
 * body, so the shaft cannot vanish.
 */
const calloutPts = (L: number, T: number): Point[] => {
  const body = 0.62 * L
  return [[0, 0], [body, 0], ...pointer(body, L, T, Math.min(0.6 * (L - body), 0.4 * T)), [body, T], [0, T]]
}

const block = (id: string, label: string, dir: Direction, keywords: string): Row => {
  // The text stops 0.4 of a head short of the tip. There the head has narrowed to 0.4 T, exactly
  // the height of the text band, so the corners of the area just touch the slanted edges.
  const text = turnedText(dir, (L, T) => [4, L - 0.4 * blockHead(L, T), 0.3 * T, 0.7 * T])
  return [id, label, ...(upright(dir) ? ([70, 130] as const) : ([130, 70] as const)), turned(dir, blockPts), text, keywords]
}
const callout = (id: string, label: string, dir: Direction, keywords: string): Row => {
  // Text stays inside the body with a margin of 4. The 0.62 repeats the body share in
  // `calloutPts`, and the two must change together.
  const text = turnedText(dir, (L, T) => [4, 0.62 * L - 4, 4, T - 4])
  const size = upright(dir) ? ([110, 130] as const) : ([160, 80] as const)
  return [id, label, ...size, turned(dir, calloutPts), text, `callout, arrow callout, pointer, ${keywords}`]
}

/**
 * Works on fractions of the box, not on lengths as `mapPt` does. Up and down are true quarter
 * turns here, because the bend has no symmetry: the tip (1, 0.35) goes to (0.35, 0) for up and
 * (0.65, 1) for down.
 */
const CURVE_MAP: Record<Direction, (x: number, y: number) => Point> = {
  right: (x, y) => [x, y],
  left: (x, y) => [1 - x, y],
  up: (x, y) => [y, 1 - x],
  down: (x, y) => [1 - y, x],
}
const curved = (id: string, label: string, dir: Direction, keywords: string): Row => {
  const draw: Draw = ({ w, h }) => {
    const p = (x: number, y: number) => {
      const [fx, fy] = CURVE_MAP[dir](x, y)
      return path`${fx * w},${fy * h}`
    }
    // Starts at the outer corner of the tail, follows the outer bend to the head, goes round the
    // tip at (1, 0.35) and returns along the inner bend. The band is 0.28 wide at the tail and
    // 0.26 where it meets the head.
    return fill`M${p(0, 1)} Q${p(0, 0.24)} ${p(0.7, 0.22)} L${p(0.7, 0)} L${p(1, 0.35)} L${p(0.7, 0.7)} L${p(0.7, 0.48)} Q${p(0.28, 0.5)} ${p(0.28, 1)} Z`
  }
  const size = upright(dir) ? ([90, 120] as const) : ([120, 90] as const)
  return [id, label, ...size, draw, noText, `curved, curve, bend, swoosh, ${keywords}`]
}

/** The points, followed by the same ones turned by one, two and three quarters. */
const quarters = (text: string): Draw => {
  // Fractions of the box, turned about its centre. A quarter lists its own arm only and must leave
  // off where the next one begins: for the quad arrow, (0.78, 0.3) is followed by the turned first
  // point (1, 0.5).
  let quarter: Point[] = ports(text)
  const points: Point[] = []
  for (let i = 0; i < 4; i++) {
    points.push(...quarter)
    quarter = quarter.map(([x, y]): Point => [1 - y, x])
  }
  // The full list is built once, when the row is made; drawing only scales it.
  return ({ w, h }) => fill(fpoly(w, h, points))
}

/**
 * The band sweeps 270 degrees, from 150 to 420, where 420 is 60 plus a full turn, so the angle
 * keeps rising along the outer edge. The head's base spans reaches 0.5 to 0.22 at 420 and its tip
 * lies 32 degrees further on. The last head point sits at 0.27 because the inner edge starts there
 * on its way back.
 */
const circular: Draw = ({ w, h }) => {
  const q = (reach: number, degrees: number) => onEllipse(w / 2, h / 2, reach * w, reach * h, degrees)
  const ring = (reach: number, from: number, to: number) => arcTo(w / 2, h / 2, reach * w, reach * h, from, to)
  const [tail, ...head] = [q(0.45, 150), q(0.5, 420), q(0.36, 452), q(0.22, 420), q(0.27, 420)].map(([x, y]) => path`${x},${y}`)
  return fill(`M${tail} ${ring(0.45, 150, 420)} L${head.join(' L')} ${ring(0.27, 420, 150)} Z`)
}

/**
 * At 140 by 70 the head is 56, so the notch is min(28, 21) = 21. The row's text area starts 4 past
 * it.
 */
const notch = ({ w, h }: Box) => Math.min(0.5 * blockHead(w, h), 0.15 * w)
const notched: Draw = (size) => {
  const { w, h } = size
  return fill(poly([...blockPts(w, h), [notch(size), h / 2]]))
}

const stripe = ({ w }: Box) => Math.max(1, 0.04 * w)
const stripedHead = ({ w, h }: Box) => Math.min(0.4 * w, 0.8 * h)
/**
 * `x` is where the solid shaft begins. The drawing passes four stripe widths, while the row's
 * outline passes 0 so that it spans the stripes and the gaps between them.
 */
const stripedFrom = (x: number, size: Box) => {
  const { w, h } = size
  return poly([[x, 0.3 * h], ...headed(w, h, stripedHead(size)), [x, 0.7 * h]])
}
const striped: Draw = (size) => {
  // At width 150 a stripe is 6: bars cover 0 to 6 and 12 to 18, and the shaft starts at 24, so
  // each gap equals one stripe.
  const [{ h }, s] = [size, stripe(size)]
  return [fill(stripedFrom(4 * s, size)), fill(`${rect(0, 0.3 * h, s, 0.4 * h)} ${rect(2 * s, 0.3 * h, s, 0.4 * h)}`)]
}

const uTurn: Draw = ({ w, h }) => {
  const [t, e] = [0.2 * w, 0.12 * w]
  // `t` is the band's thickness and `e` the head's overhang on each side. Taking `e` off the width
  // first makes the head end exactly at the box edge: at width 110, the band's right side is 96.8,
  // plus 13.2.
  const outer = (w - e) / 2
  const inner = outer - t
  const ryo = Math.min(outer, 0.45 * h)
  const ryi = (ryo * inner) / outer
  // The head takes at most 0.35 of the height and the arch at most 0.45, so the right leg keeps a
  // positive length in flat boxes.
  const base = h - Math.min(0.35 * h, 0.8 * (t + 2 * e))
  const right = 2 * outer
  return fill`M0,${h} V${ryo} A${outer},${ryo} 0 0 1 ${right},${ryo} V${base} H${w} L${right - t / 2},${h} L${right - t - e},${base} H${right - t} V${ryo} A${inner},${ryi} 0 0 0 ${t},${ryo} V${h} Z`
}

/**
 * Until the width limits it, half the height gives a tip with 45 degree edges: 28 at 150 by 56.
 */
const homeplate = ({ w, h }: Box) => Math.min(0.3 * w, 0.5 * h)
const signRight: Draw = (size) => {
  const [{ w, h }, k] = [size, homeplate(size)]
  return fill(
    poly([
      [0, 0],
      [w - k, 0],
      [w, h / 2],
      [w - k, h],
      [0, h],
    ]),
  )
}
const signLeft: Draw = (size) => {
  const [{ w, h }, k] = [size, homeplate(size)]
  return fill(
    poly([
      [k, 0],
      [w, 0],
      [w, h],
      [k, h],
      [0, h / 2],
    ]),
  )
}

const chevronTip = (w: number, h: number) => Math.min(0.22 * w, 0.5 * h)
/**
 * The notch is as deep as the tip, so chevrons set side by side nest with an even gap.
 */
const chevronAt = (x: number, w: number, h: number, k: number) =>
  poly([
    [x, 0],
    [x + w - k, 0],
    [x + w, h / 2],
    [x + w - k, h],
    [x, h],
    [x + k, h / 2],
  ])
const chevrons: Draw = ({ w, h }) => {
  const k = chevronTip(w, h)
  // The half tip makes the two overlap in x. At 120 by 70 the tip is 26.4 and each chevron 70.8
  // wide, so the first one's shoulder is at 44.4 and the second starts at 49.2, a gap of 4.8 or
  // 0.04 of the width.
  const one = (w - 0.04 * w) / 2 + k / 2
  return fill(`${chevronAt(0, one, h, k)} ${chevronAt(w - one, one, h, k)}`)
}

const bothWays: Draw = ({ w, h }) => {
  const body = 0.22 * w
  const right = pointer(w - body, w, h, Math.min(0.6 * body, 0.4 * h))
  // A half turn, not a mirror image: the right pointer runs from top to bottom, and the left one
  // has to run from bottom to top to carry on the outline without crossing it.
  const left = right.map(([x, y]): Point => [w - x, h - y])
  return fill(poly([[body, 0], [w - body, 0], ...right, [w - body, h], [body, h], ...left]))
}

/**
 * For the shapes made of quarter turns and the ring, whose parts match each other only in a square
 * box.
 */
const locked = { aspectLocked: true }

// biome-ignore format: one shape a row
export const ARROW_SHAPES: ShapeDefinition[] = shapes('Arrows', [
  block('arrow-left', 'Left arrow', 'left', 'arrow, left, back, previous, west'),
  block('arrow-up', 'Up arrow', 'up', 'arrow, up, increase, north, raise'),
  block('arrow-down', 'Down arrow', 'down', 'arrow, down, decrease, south, lower'),
  ['arrow-left-right', 'Left-right arrow', 150, 64, turned('right', doublePts), insetBy(({ w, h }) => [0.6 * doubleHead(w, h), 0.3 * h]), 'double arrow, both ways, bidirectional, exchange, swap, horizontal'],
  ['arrow-up-down', 'Up-down arrow', 64, 150, turned('down', doublePts), insetBy(({ w, h }) => [0.3 * w, 0.6 * doubleHead(h, w)]), 'double arrow, vertical, bidirectional, scroll'],
  ['arrow-quad', 'Quad arrow', 110, 110, quarters('.5 0 .7 .22 .58 .22 .58 .42 .78 .42 .78 .3'), noText, 'four way, move, cross arrow, all directions, pan', locked],
  ['arrow-notched-right', 'Notched right arrow', 140, 70, notched, insetBy((size) => [notch(size) + 4, 0.3 * size.h, 0.4 * blockHead(size.w, size.h)]), 'arrow, notched, flow, process arrow'],
  ['arrow-striped-right', 'Striped right arrow', 150, 70, striped, insetBy((size) => [4 * stripe(size) + 4, 0.3 * size.h, 0.4 * stripedHead(size)]), 'arrow, striped, speed, fast, motion', { outline: (w, h) => stripedFrom(0, { w, h, m: 0 }) }],
  ['arrow-u-turn', 'U-turn arrow', 110, 120, uTurn, noText, 'u turn, return, back, reverse, loop back'],
  curved('arrow-curved-right', 'Curved right arrow', 'right', 'right, turn right'),
  curved('arrow-curved-left', 'Curved left arrow', 'left', 'left, turn left'),
  curved('arrow-curved-up', 'Curved up arrow', 'up', 'up, turn up'),
  curved('arrow-curved-down', 'Curved down arrow', 'down', 'down, turn down'),
  ['arrow-pentagon', 'Pentagon arrow', 150, 56, signRight, insetBy((size) => [6, 4, 0.6 * homeplate(size)]), 'homeplate, home plate, step, stage, tag, signpost, timeline'],
  ['arrow-pentagon-left', 'Pentagon arrow (left)', 150, 56, signLeft, insetBy((size) => [0.6 * homeplate(size), 4, 6]), 'homeplate, back, step, tag, signpost'],
  ['arrow-chevron-double', 'Double chevron', 120, 70, chevrons, noText, 'chevron, fast forward, next, skip, double arrow', { outline: (w, h) => chevronAt(0, w, h, chevronTip(w, h)) }],
  ['arrow-chevron-left', 'Chevron (left)', 150, 52, unit('.25 0 1 0 .75 .5 1 1 .25 1 0 .5'), insetBy(({ w }) => [0.22 * w, 4, 0.26 * w]), 'chevron, back, stage, previous, step'],
  ['arrow-circular', 'Circular arrow', 100, 100, circular, at(({ w, h }) => [0.32 * w, 0.38 * h, 0.36 * w, 0.24 * h]), 'refresh, cycle, loop, repeat, rotate, reload, circular', locked],
  callout('arrow-callout-right', 'Right arrow callout', 'right', 'right'),
  callout('arrow-callout-left', 'Left arrow callout', 'left', 'left'),
  callout('arrow-callout-up', 'Up arrow callout', 'up', 'up'),
  callout('arrow-callout-down', 'Down arrow callout', 'down', 'down'),
  ['arrow-callout-left-right', 'Left-right arrow callout', 200, 80, bothWays, insetBy(({ w }) => [0.22 * w + 4, 4]), 'callout, both ways, bidirectional, pointer'],
  ['arrow-callout-quad', 'Quad arrow callout', 150, 150, quarters('.25 .25 .44 .25 .44 .12 .38 .12 .5 0 .62 .12 .56 .12 .56 .25'), frac(0.27), 'callout, four way, hub, center, centre', locked],
  ['arrow-bent', 'Bent arrow', 110, 100, unit('0 1 0 .18 .7 .18 .7 0 1 .3 .7 .6 .7 .42 .26 .42 .26 1'), noText, 'bent, turn, corner, elbow, redirect'],
  ['arrow-bent-up', 'Bent-up arrow', 110, 100, unit('0 .74 .58 .74 .58 .3 .44 .3 .72 0 1 .3 .86 .3 .86 1 0 1'), noText, 'bent, turn up, elbow, corner'],
  ['arrow-left-right-up', 'Left-right-up arrow', 130, 110, unit('0 .78 .16 .56 .16 .7 .42 .7 .42 .2 .3 .2 .5 0 .7 .2 .58 .2 .58 .7 .84 .7 .84 .56 1 .78 .84 1 .84 .86 .16 .86 .16 1'), noText, 'three way, tri arrow, split, branch, fork'],
  ['arrow-triangle-right', 'Triangle arrowhead', 70, 80, unit('0 0 1 .5 0 1'), frac(0.08, 0.3, 0.45), 'play, arrowhead, triangle, next, forward'],
])
