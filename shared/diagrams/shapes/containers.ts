// Shapes that hold other shapes: lanes, pools, frames and boundaries.
import { path } from '../numbers.ts'
import {
  at,
  type Box,
  boxed,
  type Draw,
  type Extra,
  fill,
  frac,
  line,
  PORTS_THIRDS,
  poly,
  type Row,
  rect,
  round,
  type ShapeDefinition,
  type ShapePart,
  shade,
  shapes,
  stroke,
} from './kit.ts'

/** A header across the top whose upper corners are round. */
export function topBand(w: number, height: number, radius: number): string {
  // Capped so that the two arcs never overlap across the width or reach below the band: a radius
  // of 8 on a band 5 high becomes 5.
  const c = Math.min(radius, w / 2, height)
  return path`M0,${height} V${c} A${c},${c} 0 0 1 ${c},0 H${w - c} A${c},${c} 0 0 1 ${w},${c} V${height} Z`
}
/** A header down the left side whose left corners are round. */
export function leftBand(h: number, width: number, radius: number): string {
  const c = Math.min(radius, h / 2, width)
  // The arcs turn the other way from those in topBand because this outline is traced
  // anticlockwise, from the top edge down the left side.
  return path`M${width},0 H${c} A${c},${c} 0 0 0 0,${c} V${h - c} A${c},${c} 0 0 0 ${c},${h} H${width} Z`
}

/** A header's size: a share of the shape, up to a number of pixels. */
const header = (side: 'w' | 'h', share: number, most: number) => (box: Box) => Math.min(share * box[side], most)
/**
 * The first argument is the width, and each further one is the height of a horizontal line, in
 * whatever order.
 */
const across = (width: number, ...heights: number[]) => heights.map((y) => line(0, y, width, y)).join(' ')

const container = { container: true, ports: PORTS_THIRDS }
const pool = (minW: number, minH: number, defaultLabel = 'Pool'): Extra => ({ ...container, special: 'lane', minW, minH, defaultLabel })
/**
 * Leaves the defaultStyle key out altogether when no style is given, instead of setting it to
 * undefined.
 */
const titled = (minW: number, minH: number, defaultLabel: string, defaultStyle?: Extra['defaultStyle']): Extra => ({
  ...container,
  minW,
  minH,
  defaultLabel,
  ...(defaultStyle && { defaultStyle }),
})
const left = { textAlign: 'left' } as const

/**
 * Paints the body, the shaded header and then the extra parts, so rules and dividers lie on top of
 * the shading. The size function passed here should be the one the row uses for its label box, or
 * the title drifts out of its band.
 */
const upright = (radius: number, size: (box: Box) => number, more: (box: Box) => ShapePart[] = () => []): Draw => {
  return (box) => [fill(rect(0, 0, box.w, box.h, radius)), shade(topBand(box.w, size(box), radius)), ...more(box)]
}
const lying = (radius: number, size: (box: Box) => number, more: (box: Box) => ShapePart[] = () => []): Draw => {
  return (box) => [fill(rect(0, 0, box.w, box.h, radius)), shade(leftBand(box.h, size(box), radius)), ...more(box)]
}

const laneTop = header('h', 0.3, 32)
const poolLeft = header('w', 0.3, 32)
/**
 * Half the usual share, because lanesAcross adds a second strip of up to 0.15 beside it; together
 * they take at most 0.3 of the width.
 */
const manyLeft = header('w', 0.15, 32)
const manyTop = header('h', 0.15, 32)
const lanesAcross = (box: Box) => {
  const [{ w, h }, x] = [box, manyLeft(box)]
  // The second strip holds the lane headings. At 720 x 420 the bands end at x = 32 and x = 60, and
  // the dividers at 140 and 280 start at 32, so they split the headings but not the pool's own
  // title.
  const inner = x + Math.min(0.15 * w, 28)
  return [stroke([line(x, 0, x, h), line(inner, 0, inner, h), line(x, h / 3, w, h / 3), line(x, (2 * h) / 3, w, (2 * h) / 3)].join(' '))]
}
/**
 * The upright counterpart: at 600 x 600 the strips end at y = 32 and y = 60, and the dividers at x
 * = 200 and x = 400 begin below the title.
 */
const lanesDown = (box: Box) => {
  const [{ w, h }, y] = [box, manyTop(box)]
  return [stroke([across(w, y, y + Math.min(0.15 * h, 28)), line(w / 3, y, w / 3, h), line((2 * w) / 3, y, (2 * w) / 3, h)].join(' '))]
}

const frameTop = header('h', 0.3, 28)
const groupTop = header('h', 0.3, 26)
const cardTop = header('h', 0.3, 30)
const matrixTop = header('h', 0.2, 28)
/**
 * The label box reads the same pair, so the text stays on the tab. At 320 x 220 the tab is 120 x
 * 24.
 */
const tab = ({ w, h }: Box): [width: number, height: number] => [Math.min(0.45 * w, 120), Math.min(0.2 * h, 24)]
const tabFrame: Draw = (box) => {
  const [{ w, h }, [tw, th]] = [box, tab(box)]
  // At most a fifth of the tab's width, so the slope ends by 0.54 * w and never runs past the
  // right edge. At the default size it is 14.4.
  const slant = Math.min(0.6 * th, 0.2 * tw)
  return [
    fill`M0,0 H${tw} L${tw + slant},${th} H${w} V${h} H0 Z`,
    shade(
      poly([
        [0, 0],
        [tw, 0],
        [tw + slant, th],
        [0, th],
      ]),
    ),
  ]
}
/**
 * The dividers cross the header as well, and the label box covers only the first third of it, 232
 * pixels wide at 720.
 */
const phases: Draw = (box) => {
  const { w, h } = box
  return [
    fill(rect(0, 0, w, h)),
    shade(rect(0, 0, w, frameTop(box))),
    stroke(`${line(w / 3, 0, w / 3, h)} ${line((2 * w) / 3, 0, (2 * w) / 3, h)}`),
  ]
}
const matrix: Draw = (box) => {
  const [{ w, h }, top] = [box, matrixTop(box)]
  // The middle line halves the space under the title, not the whole height, so all four cells are
  // equal: at 400 x 400 it lies at 28 + 186 = 214.
  return [fill(rect(0, 0, w, h, 6)), stroke(`${line(w / 2, top, w / 2, h)} ${across(w, top + (h - top) / 2, top)}`)]
}
/**
 * Uses cardTop like the card's header, which puts the rule exactly on the lower edge of the shaded
 * band.
 */
const ruled = (box: Box) => [stroke(across(box.w, cardTop(box)))]
const section: Draw = (box) => [fill(rect(0, 0, box.w, box.h)), stroke(across(box.w, frameTop(box)))]

// biome-ignore format: one shape a row
const rows: Row[] = [
  ['cont-lane-vertical', 'Vertical swimlane', 220, 520, upright(6, laneTop), at((box) => [4, 0, box.w - 8, laneTop(box)]), 'swimlane, lane, column, vertical, band', pool(60, 120, 'Lane')],
  ['cont-pool-h', 'Pool (horizontal)', 720, 260, lying(4, poolLeft), at((box) => [0, 4, poolLeft(box), box.h - 8]), 'pool, swimlane, container, participant, horizontal', pool(160, 80)],
  ['cont-pool-v', 'Pool (vertical)', 300, 600, upright(4, laneTop), at((box) => [4, 0, box.w - 8, laneTop(box)]), 'pool, swimlane, container, participant, vertical', pool(80, 160)],
  ['cont-pool-h-lanes', 'Pool with 3 lanes', 720, 420, lying(4, manyLeft, lanesAcross), at((box) => [0, 4, manyLeft(box), box.h - 8]), 'pool, lanes, swimlane, cross functional, process map', pool(200, 120)],
  ['cont-pool-v-lanes', 'Vertical pool with 3 lanes', 600, 600, upright(4, manyTop, lanesDown), at((box) => [4, 0, box.w - 8, manyTop(box)]), 'pool, lanes, columns, swimlane, kanban, vertical', pool(120, 200)],
  ['cont-rounded', 'Rounded container', 320, 220, boxed(({ m }) => 0.08 * m), at((box) => [12, 4, box.w - 24, frameTop(box) - 4]), 'container, box, area, region, section, rounded', titled(60, 40, 'Container')],
  ['cont-group', 'Group frame', 320, 220, boxed(6), at((box) => [10, 2, box.w - 20, groupTop(box) - 2]), 'group, dashed, boundary, cluster, frame, scope', titled(40, 30, 'Group', { strokeDash: 'dashed', fill: 'none', ...left })],
  ['cont-card', 'Card container', 300, 220, upright(8, cardTop, ruled), at((box) => [10, 0, box.w - 20, cardTop(box)]), 'card, panel, title bar, window, container, header', titled(60, 40, 'Title', left)],
  ['cont-tab-frame', 'Tabbed frame', 320, 220, tabFrame, at((box) => [6, 0, tab(box)[0] - 6, tab(box)[1]]), 'frame, tab, folder, section, named group', titled(60, 40, 'Frame', left)],
  ['cont-section', 'Section', 360, 240, section, at((box) => [8, 0, box.w - 16, frameTop(box)]), 'section, area, zone, header, region', titled(60, 40, 'Section', left)],
  ['cont-phase', 'Phase separator', 720, 120, phases, at((box) => [4, 0, box.w / 3 - 8, frameTop(box)]), 'phase, stage, milestone, column header, timeline', titled(120, 40, 'Phase')],
  ['cont-quadrant', '2×2 matrix', 400, 400, matrix, at((box) => [8, 0, box.w - 16, matrixTop(box)]), 'matrix, quadrant, swot, grid, four box, eisenhower', titled(80, 80, 'Matrix')],
  ['cont-circle', 'Circular boundary', 300, 300, round, frac(0.25, 0.08, 0.25, 0.78), 'circle, boundary, system, context, scope, venn', { container: true, aspectLocked: true, minW: 60, minH: 60, defaultLabel: 'System' }],
]
export const CONTAINER_SHAPES: ShapeDefinition[] = shapes('Containers', rows)
