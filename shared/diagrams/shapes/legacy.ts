// The first shapes of the library. Stored diagrams name them, so their ids and drawings stay.
import { leftBand, topBand } from './containers.ts'
import {
  at,
  type Box,
  bounds,
  boxed,
  type Draw,
  fill,
  none,
  noText,
  ports,
  rect,
  round,
  type ShapeDefinition,
  type ShapeTextBox,
  shade,
  shapes,
  solid,
  stroke,
  type TextArea,
  unit,
} from './kit.ts'

/**
 * A missing right inset repeats the left one, and a missing bottom inset the top one.
 */
type Insets = [left: number, top: number, right?: number, bottom?: number]
/** Unlike the insets of newer shapes these may begin outside a very small shape. */
const inset =
  (insets: (box: Box) => Insets): TextArea =>
  (size): ShapeTextBox => {
    // `[8, 4]` becomes 8, 4, 8, 4, so the default process of 120 by 48 has a text box of 104 by
    // 40.
    const [l, t, r = l, b = t] = insets(size)
    // Only the size is held at 0 or above; the position is passed on as it is. On a shape 6 wide,
    // an inset of 8 gives `x` 8 and width 0, where `pad` from the kit would move `x` back to 6.
    return { x: l, y: t, w: Math.max(0, size.w - l - r), h: Math.max(0, size.h - t - b) }
  }

/**
 * Vertical radius of the cylinder's lid. The limit by width keeps a tall narrow cylinder from
 * getting a stretched lid: 104 by 64 gives 10.24, 20 by 200 gives 5 instead of 32. The smaller
 * side is not used, which is why `barrel` can pass 0 for it.
 */
const lid = ({ w, h }: Box) => Math.min(0.16 * h, 0.25 * w)
// Numbers stay unrounded here: diagrams made by earlier versions compare equal.
const barrel = (w: number, h: number, ry = lid({ w, h, m: 0 })) =>
  `M0,${ry} A${w / 2},${ry} 0 0 1 ${w},${ry} V${h - ry} A${w / 2},${ry} 0 0 1 0,${h - ry} Z`
/**
 * The body already contains the back edge of the lid, so only the front edge is added as a stroke.
 * It must use the same radius as `barrel` to start and end on the body's corners.
 */
const database: Draw = (box) => {
  const [{ w, h }, ry] = [box, lid(box)]
  // A plain template instead of the `path` tag, so these numbers stay unrounded too. The arc bends
  // down to `2 * ry`, and the row's text inset starts 2 pixels below that: at the default height
  // of 64, at 22.48.
  return [fill(barrel(w, h)), stroke(`M0,${ry} A${w / 2},${ry} 0 0 0 ${w},${ry}`)]
}
/**
 * Label area of both tool and app tiles: at a height of 64 it begins at 39.68 and is 23.04 high,
 * which leaves the upper 62% free of text.
 */
const tile = at(({ w, h }) => [0, 0.62 * h, w, 0.36 * h])
/**
 * The same object is passed to several rows. `shapes` only spreads it into each definition, so
 * sharing it does no harm.
 */
const locked = { aspectLocked: true }

// biome-ignore format: one shape a row
const flowchart = shapes('Flowchart', [
  ['process', 'Process', 120, 48, boxed(6), inset(() => [8, 4]), 'rectangle, step, action, box', { defaultLabel: 'Step' }],
  ['decision', 'Decision', 130, 92, unit('.5 0 1 .5 .5 1 0 .5'), inset(({ w, h }) => [0.22 * w, 0.22 * h]), 'diamond, branch, if, yes no, rhombus', { defaultLabel: 'Decision?' }],
  ['terminator', 'Start / End', 120, 48, boxed(({ h }) => h / 2), inset(({ h }) => [h / 3, 4]), 'terminator, pill, start, end, stadium', { defaultLabel: 'Start' }],
  ['data', 'Data (I/O)', 132, 52, unit('.16 0 1 0 .84 1 0 1'), inset(({ w }) => [0.17 * w, 4]), 'parallelogram, input, output, io'],
  ['database', 'Database', 104, 64, database, inset((box) => [6, 2 * lid(box) + 2, 6, lid(box)]), 'cylinder, store, storage, db, disk', { defaultLabel: 'Store', outline: barrel }],
  ['hexagon', 'Preparation', 130, 70, unit('.25 0 .75 0 1 .5 .75 1 .25 1 0 .5'), inset(({ w }) => [0.22 * w, 4]), 'hexagon, prep, setup'],
  ['trapezoid', 'Manual operation', 140, 60, unit('.2 0 .8 0 1 1 0 1'), inset(({ w }) => [0.18 * w, 4]), 'trapezoid, manual'],
])

// biome-ignore format: one shape a row
const basic = shapes('Basic', [
  ['circle', 'Circle', 86, 86, round, inset(({ w, h }) => [0.15 * w, 0.15 * h]), 'ellipse, round, connector, state, oval', locked],
  ['note', 'Text', 120, 40, ({ w, h }) => none(bounds(w, h)), inset(() => [4, 2]), 'text, label, free text, caption', { defaultLabel: 'Text', special: 'text' }],
  ['triangle', 'Triangle', 96, 84, unit('.5 0 1 1 0 1'), inset(({ w, h }) => [0.25 * w, 0.45 * h, 0.25 * w, 4]), 'triangle, delta'],
  ['pentagon', 'Pentagon', 100, 92, unit('.5 0 1 .38 .82 1 .18 1 0 .38'), inset(({ w, h }) => [0.18 * w, 0.25 * h]), 'pentagon'],
  ['star', 'Star', 96, 96, unit('.5 0 .618 .338 .976 .345 .69 .562 .794 .905 .5 .7 .206 .905 .31 .562 .024 .345 .382 .338'), inset(({ w, h }) => [0.32 * w, 0.36 * h]), 'star, favourite, highlight', locked],
  ['cross', 'Cross', 90, 90, unit('.33 0 .67 0 .67 .33 1 .33 1 .67 .67 .67 .67 1 .33 1 .33 .67 0 .67 0 .33 .33 .33'), inset(({ w, h }) => [0.34 * w, 0.34 * h]), 'plus, cross, add, junction', locked],
])

// biome-ignore format: one shape a row
const arrows = shapes('Arrows', [
  ['chevron', 'Chevron', 150, 52, unit('0 0 .75 0 1 .5 .75 1 0 1 .25 .5'), inset(({ w }) => [0.26 * w, 4, 0.22 * w, 4]), 'stage, step, phase, process arrow'],
  ['arrow', 'Block arrow', 130, 70, unit('0 .3 .6 .3 .6 .1 1 .5 .6 .9 .6 .7 0 .7'), inset(({ w, h }) => [6, 0.3 * h, 0.4 * w, 0.3 * h]), 'arrow, right, direction'],
])

/**
 * The bubble fills the upper 75% and the tail runs down to a tip at 20% of the width. At 140 by 84
 * the bubble ends at 63 and the tip is at 28, 84. The bottom inset of 27% ends the text at 61.32,
 * just above the tail.
 */
const callouts = shapes('Callouts', [
  [
    'callout',
    'Speech callout',
    140,
    84,
    unit('0 0 1 0 1 .75 .35 .75 .2 1 .25 .75 0 .75'),
    inset(({ h }) => [8, 6, 8, 0.27 * h]),
    'speech, bubble, comment, annotation',
  ],
])

/**
 * The shaded title strip is 28 pixels wide at any size, and the text box is that same strip.
 * Change both together, or the label leaves its strip. The rest of the lane holds no text.
 */
const containers = shapes('Containers', [
  [
    'lane',
    'Swimlane',
    680,
    200,
    ({ w, h }) => [fill(rect(0, 0, w, h, 6)), shade(rect(0, 0, 28, h, 6))],
    ({ h }) => ({ x: 0, y: 0, w: 28, h }),
    'swimlane, lane, container, band, row',
    { minW: 120, minH: 60, container: true, special: 'lane', defaultLabel: 'Lane' },
  ],
])

// biome-ignore format: one shape a row
const ombrix = shapes('Ombrix', [
  ['icon', 'Icon', 72, 72, boxed(8), ({ w, h }) => ({ x: 0, y: 0.74 * h, w, h: 0.26 * h }), 'icon, symbol, glyph, pictogram', { ...locked, special: 'icon', icon: 'star', defaultStyle: { fill: 'none', stroke: 'none' } }],
  ['image', 'Image', 240, 160, boxed(4), ({ w, h }) => ({ x: 0, y: h, w, h: 0 }), 'image, picture, photo, logo, screenshot', { special: 'image', defaultStyle: { fill: 'none', stroke: 'none', strokeWidth: 0 } }],
  ['data-card', 'Data card', 180, 84, ({ w, h }) => [fill(rect(0, 0, w, h, 8)), solid(leftBand(h, 6, 8))], inset(() => [14, 6, 8, 6]), 'record, row, card, data, table, linked', { defaultLabel: 'Record', ports: ports('.5 0 1 .5 .5 1 0 .5 .25 0 .75 0 .25 1 .75 1') }],
  ['app-tile', 'Ombrix app', 150, 64, boxed(12), tile, 'app, application, ombrix, shortcut, launcher', { special: 'icon', icon: 'apps' }],
  ['tool-tile', 'Ombrix tool', 150, 64, ({ w, h }) => [fill(rect(0, 0, w, h, 12)), shade(topBand(w, 10, 12))], tile, 'tool, widget, ombrix, utility', { special: 'icon', icon: 'construction' }],
  ['widget', 'Live work widget', 280, 190, boxed(8), noText, 'widget, embed, live, ombrix', { special: 'widget' }],
])

/**
 * The tables above are grouped by category, so this list restores the order across them:
 * 'hexagon', for example, comes after 'circle' and 'note' although it is a flowchart shape. A new
 * legacy id has to be added here as well, since `indexOf` gives -1 for an unlisted one and it
 * would sort before 'process'.
 */
const ORDER =
  'process decision terminator data database circle note hexagon trapezoid chevron triangle pentagon star cross arrow callout lane icon image data-card app-tile tool-tile widget'.split(
    ' ',
  )
/** In the order in which they came to be; the palette keeps it. */
export const LEGACY_SHAPES: ShapeDefinition[] = [...flowchart, ...basic, ...arrows, ...callouts, ...containers, ...ombrix].sort(
  (a, b) => ORDER.indexOf(a.id) - ORDER.indexOf(b.id),
)
