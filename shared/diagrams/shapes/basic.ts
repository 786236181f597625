// Geometric forms, stars, solids, brackets and lines.
import { path } from '../numbers.ts'
import {
  arc,
  arcTo,
  at,
  type Box,
  band,
  bounds,
  boxed,
  cloudPath,
  type Draw,
  ellipse,
  ellipseRev,
  fill,
  fitted,
  frac,
  inset,
  insetBy,
  line,
  lines,
  onEllipse,
  open,
  page,
  poly,
  rect,
  regular,
  round,
  type ShapeDefinition,
  shade,
  shapes,
  star,
  stroke,
  unit,
  wedge,
} from './kit.ts'

/**
 * Rows that need further settings spread this into a new object, which leaves the shared one
 * unchanged.
 */
const locked = { aspectLocked: true }
/**
 * Serves both as the filled disc and as the outline of the donut and the no symbol, so their
 * outlines ignore the holes.
 */
const whole = (w: number, h: number) => ellipse(w / 2, h / 2, w / 2, h / 2)

/**
 * Runs from the dip at 0.22 h down the left side to the bottom tip and back up the right, with
 * mirrored control points. The lobes peak near 0.07 h, not at the box's top edge, since a curve
 * does not reach its control points. To stay symmetric, a change to one side needs its counterpart
 * at w minus x.
 */
const heart: Draw = ({ w, h }) =>
  fill`M${w / 2},${0.22 * h} C${0.38 * w},0 0,${0.02 * h} 0,${0.32 * h} C0,${0.58 * h} ${0.3 * w},${0.76 * h} ${w / 2},${h} C${0.7 * w},${0.76 * h} ${w},${0.58 * h} ${w},${0.32 * h} C${w},${0.02 * h} ${0.62 * w},0 ${w / 2},${0.22 * h} Z`

const cube: Draw = ({ w, h, m }) => {
  // One depth serves both axes, so the receding edges run at 45 degrees whatever the box's
  // proportions. The row's text area repeats the 0.2 to keep labels on the front face.
  const d = 0.2 * m
  // The silhouette is a single hexagon. The stroke adds the three inner edges that meet at the
  // front face's top right corner, and the shade covers the right-hand face alone.
  return [
    fill(
      poly([
        [0, d],
        [d, 0],
        [w, 0],
        [w, h - d],
        [w - d, h],
        [0, h],
      ]),
    ),
    stroke(
      `${open([
        [0, d],
        [w - d, d],
        [w, 0],
      ])} ${line(w - d, d, w - d, h)}`,
    ),
    shade(
      poly([
        [w - d, d],
        [w, 0],
        [w, h - d],
        [w - d, h],
      ]),
    ),
  ]
}

/**
 * Half the width of the elliptical end. At 140 by 64 it is min(22.4, 19.2) = 19.2; the height cap
 * keeps the ends of a long drum from growing with its length.
 */
export const drumEnd = ({ w, h }: Box): number => Math.min(0.16 * w, 0.3 * h)
/**
 * The straight edges stop `rx` short of both sides and the arcs bulge out by the same amount, so
 * the shape fills the box exactly. The default passes 0 for `m` because `drumEnd` reads only the
 * width and height.
 */
export const drum = (w: number, h: number, rx = drumEnd({ w, h, m: 0 })): string =>
  path`M${rx},0 H${w - rx} A${rx},${h / 2} 0 0 1 ${w - rx},${h} H${rx} A${rx},${h / 2} 0 0 1 ${rx},0 Z`
export const drumSide: Draw = (box) => {
  const [{ w, h }, rx] = [box, drumEnd(box)]
  // The extra arc joins the same two points as the right end but bends the other way, which
  // completes the ellipse and makes it look like a face. It reaches back to w - 2 rx.
  return [fill(drum(w, h)), stroke`M${w - rx},0 A${rx},${h / 2} 0 0 0 ${w - rx},${h}`]
}
/**
 * The right inset is twice the end width because the visible face takes up that much, while the
 * left loses only the bulge. At 140 by 64 the insets are 23.2 and 42.4, leaving 74.4 for text.
 */
export const drumText = insetBy((box) => [drumEnd(box) + 4, 4, 2 * drumEnd(box) + 4, 4])

/**
 * Half the height of the top ellipse: min(15.4, 27) = 15.4 at 90 by 110. The row centres its
 * shaded ellipse at this height, so the lid covers 0 to 30.8 and the text starts 4 below it.
 */
const lid = ({ w, h }: Box) => Math.min(0.14 * h, 0.3 * w)
/**
 * Like `drum`, but upright: the top arc rises to 0 and the bottom one sinks to h. The row uses it
 * for both fill and outline, so the two stay the same.
 */
const can = (w: number, h: number, ry = lid({ w, h, m: 0 })) =>
  path`M0,${ry} A${w / 2},${ry} 0 0 1 ${w},${ry} V${h - ry} A${w / 2},${ry} 0 0 1 0,${h - ry} Z`

const bevel: Draw = ({ w, h, m }) => {
  // The row's text area repeats this 0.14 and adds a small margin, so changing one alone would
  // push the label onto the sloped border or away from it.
  const k = 0.14 * m
  return [
    fill(bounds(w, h)),
    shade(
      poly([
        [0, h],
        [k, h - k],
        [w - k, h - k],
        [w - k, k],
        [w, 0],
        [w, h],
      ]),
    ),
    stroke(
      [rect(k, k, w - 2 * k, h - 2 * k), line(0, 0, k, k), line(w, 0, w - k, k), line(w, h, w - k, h - k), line(0, h, k, h - k)].join(' '),
    ),
  ]
}

const plaque: Draw = ({ w, h, m }) => {
  const k = 0.18 * m
  // Holds the radii and flags only; each use adds its own end point. Sweep 0 on this clockwise
  // path bends the arc inwards, centred on the box corner. A 1 would give ordinary rounded
  // corners.
  const bite = path`A${k},${k} 0 0 0`
  return fill`M${k},0 H${w - k} ${bite} ${w},${k} V${h - k} ${bite} ${w - k},${h} H${k} ${bite} 0,${h - k} V${k} ${bite} ${k},0 Z`
}

const chord: Draw = ({ w, h }) => {
  // The starting point must use the same 140 degrees as the arc below. The arc runs 260 degrees to
  // 400, which is 40 past a full turn, and closing the path draws the flat edge between two points
  // of equal height, about 0.82 h.
  const [x, y] = onEllipse(w / 2, h / 2, w / 2, h / 2, 140)
  return fill`M${x},${y} ${arcTo(w / 2, h / 2, w / 2, h / 2, 140, 400)} Z`
}

/** A ring whose two holes leave a bar from top left to bottom right. */
const prohibited: Draw = ({ w, h }) => {
  // The angle by which each hole stops short of the bar's axis. Both holes have reach 0.37, and
  // 0.37 × 0.13 / 0.74 = 0.065 on either side of the axis makes a bar 0.13 of the box wide. The
  // angle comes to about 10.1 degrees.
  const off = (Math.asin(0.13 / 0.74) * 180) / Math.PI
  const hole = (from: number, to: number) => `${arc(w / 2, h / 2, 0.37 * w, 0.37 * h, from, to)} Z`
  // The bar lies along 45 and 225 degrees, the latter written as -135 for the first hole. Each
  // hole covers about 160 degrees and is closed by a straight chord, and the two parallel chords
  // form the sides of the bar.
  return fill(`${whole(w, h)} ${hole(-135 + off, 45 - off)} ${hole(45 + off, 225 - off)}`)
}

/**
 * The cap stops the brace from widening with its label: at width 120 it is 24 instead of 30, at
 * width 80 it is 20. The text insets call the same function, so labels keep a distance of 4.
 */
const braceWidth = ({ w }: Box) => Math.min(0.25 * w, 24)
const bracketWidth = ({ w }: Box) => Math.min(0.15 * w, 14)
/** `edge` is the side where the lines end, `tip` where the middle points. */
const brace = (edge: number, tip: number, h: number) => {
  // The stem stands halfway between the ends and the tip. A left brace 24 wide passes edge 24 and
  // tip 0, which puts the stem at 12; the right brace passes w - 24 and w, so one function draws
  // both without a mirror step.
  const middle = (edge + tip) / 2
  return stroke`M${edge},0 Q${middle},0 ${middle},${0.1 * h} V${0.4 * h} Q${middle},${h / 2} ${tip},${h / 2} Q${middle},${h / 2} ${middle},${0.6 * h} V${0.9 * h} Q${middle},${h} ${edge},${h}`
}
/**
 * Left open, with no closing command, since that would draw a fourth side at `edge`. Swapping
 * which of the two positions is larger turns the bracket to face the other way.
 */
const bracket = (edge: number, back: number, h: number) => stroke`M${edge},0 H${back} V${h} H${edge}`
const parentheses: Draw = ({ w, h, m }) => {
  const k = 0.18 * m
  // Both strokes run downwards, so the left one needs sweep 0 and the right one sweep 1 for the
  // corners to round outwards. The row's text inset repeats the 0.18 used for `k`.
  const turn = (sweep: number) => path`A${k},${k} 0 0 ${sweep}`
  return stroke`M${k},0 ${turn(0)} 0,${k} V${h - k} ${turn(0)} ${k},${h} M${w - k},0 ${turn(1)} ${w},${k} V${h - k} ${turn(1)} ${w - k},${h}`
}
/**
 * Braces and brackets are bare strokes that enclose nothing, so the whole box stands in as their
 * outline.
 */
const note = { outline: bounds, defaultLabel: 'Note' }

// biome-ignore format: one shape a row
export const BASIC_SHAPES: ShapeDefinition[] = shapes('Basic', [
  ['basic-rectangle', 'Rectangle', 120, 64, boxed(), inset(6, 4), 'box, square corners, rect'],
  ['basic-rounded-rectangle', 'Rounded rectangle', 120, 64, boxed(({ m }) => 0.2 * m), inset(8, 4), 'rounded, box, card, pill'],
  ['basic-square', 'Square', 80, 80, boxed(), inset(6), 'box, quad', locked],
  ['basic-ellipse', 'Ellipse', 120, 72, round, frac(0.15), 'oval, circle, round'],
  ['basic-right-triangle', 'Right triangle', 96, 84, unit('0 0 1 1 0 1'), frac(0.06, 0.5, 0.45, 0.04), 'triangle, right angle'],
  ['basic-triangle-down', 'Inverted triangle', 96, 84, unit('0 0 1 0 .5 1'), frac(0.25, 0.04, 0.25, 0.45), 'triangle, down, funnel, merge'],
  ['basic-diamond', 'Diamond', 96, 96, unit('.5 0 1 .5 .5 1 0 .5'), frac(0.22), 'rhombus, lozenge, decision'],
  ['basic-parallelogram', 'Parallelogram', 132, 60, unit('.2 0 1 0 .8 1 0 1'), frac(0.2, 0.06), 'slant, skew, rhomboid'],
  ['basic-trapezoid', 'Trapezoid', 132, 64, unit('0 1 .2 0 .8 0 1 1'), frac(0.2, 0.06), 'trapezium, keystone'],
  ['basic-hexagon', 'Hexagon', 104, 90, fitted(regular(1, 1, 6, 0)), frac(0.24, 0.1), 'hex, six sides, polygon, honeycomb'],
  ['basic-heptagon', 'Heptagon', 96, 92, fitted(regular(1, 1, 7)), frac(0.22, 0.22, 0.22, 0.14), 'seven sides, polygon', locked],
  ['basic-octagon', 'Octagon', 92, 92, unit('.29 0 .71 0 1 .29 1 .71 .71 1 .29 1 0 .71 0 .29'), frac(0.12), 'eight sides, stop, polygon', locked],
  ['basic-decagon', 'Decagon', 96, 96, fitted(regular(1, 1, 10, -72)), frac(0.15), 'ten sides, polygon', locked],
  ['basic-dodecagon', 'Dodecagon', 96, 96, fitted(regular(1, 1, 12, -75)), frac(0.13), 'twelve sides, polygon', locked],
  ['basic-star-4', '4-point star', 96, 96, fitted(star(1, 1, 4, 0.38)), frac(0.36), 'star, sparkle, twinkle', locked],
  ['basic-star-6', '6-point star', 96, 96, fitted(star(1, 1, 6, 0.58)), frac(0.28, 0.3), 'star, hexagram', locked],
  ['basic-star-8', '8-point star', 96, 96, fitted(star(1, 1, 8, 0.66)), frac(0.25), 'star, compass', locked],
  ['basic-star-12', '12-point star', 96, 96, fitted(star(1, 1, 12, 0.74)), frac(0.22), 'star, badge, seal', locked],
  ['basic-burst', 'Burst', 110, 110, fitted(star(1, 1, 16, 0.8)), frac(0.2), 'explosion, starburst, seal, sale, badge', { ...locked, defaultLabel: 'New!' }],
  ['basic-donut', 'Donut', 96, 96, ({ w, h }) => fill(`${whole(w, h)} ${ellipseRev(w / 2, h / 2, 0.3 * w, 0.3 * h)}`), at(({ w, h }) => [0.3 * w, 0.36 * h, 0.4 * w, 0.28 * h]), 'ring, annulus, circle, hole', { ...locked, outline: whole }],
  ['basic-heart', 'Heart', 96, 88, heart, frac(0.22, 0.22, 0.22, 0.3), 'love, like, favourite, favorite', locked],
  ['basic-cloud', 'Cloud', 140, 96, ({ w, h }) => fill(cloudPath(w, h)), frac(0.2, 0.24), 'cloud, thought, internet, weather'],
  ['basic-cube', 'Cube', 104, 96, cube, insetBy(({ m }) => [6, 0.2 * m + 4, 0.2 * m + 6, 4]), '3d, box, block, isometric'],
  ['basic-cylinder-h', 'Horizontal cylinder', 140, 64, drumSide, drumText, 'can, tube, pipe, cylinder, drum, direct access'],
  ['basic-can', 'Can', 90, 110, (box) => [fill(can(box.w, box.h)), shade(ellipse(box.w / 2, lid(box), box.w / 2, lid(box)))], insetBy((box) => [6, 2 * lid(box) + 4, 6, lid(box) + 2]), 'cylinder, tube, barrel, tin', { outline: can }],
  ['basic-frame', 'Frame', 120, 90, ({ w, h, m }) => fill`${bounds(w, h)} M${0.12 * m},${0.12 * m} V${h - 0.12 * m} H${w - 0.12 * m} V${0.12 * m} Z`, insetBy(({ m }) => [0.12 * m + 4, 0.12 * m + 2]), 'picture frame, border, hollow', { outline: bounds }],
  ['basic-plaque', 'Plaque', 130, 72, plaque, insetBy(({ m }) => [0.2 * m, 4]), 'ticket, concave, sign, nameplate'],
  ['basic-bevel', 'Bevel', 120, 72, bevel, insetBy(({ m }) => [0.14 * m + 3, 0.14 * m + 2]), 'button, raised, emboss, 3d'],
  ['basic-moon', 'Moon', 70, 96, ({ w, h }) => fill`M${w},0 A${w},${h / 2} 0 0 0 ${w},${h} A${0.55 * w},${h / 2} 0 0 1 ${w},0 Z`, at(({ w, h }) => [0.06 * w, 0.3 * h, 0.36 * w, 0.4 * h]), 'crescent, night, lunar'],
  ['basic-lightning', 'Lightning bolt', 80, 110, unit('.4 0 .72 0 .56 .36 .86 .36 .3 1 .44 .54 .14 .54'), at(({ w, h }) => [0.3 * w, 0.38 * h, 0.4 * w, 0.14 * h]), 'bolt, flash, electric, power, thunder, energy'],
  ['basic-pie', 'Pie wedge', 96, 96, ({ w, h }) => fill(wedge(w / 2, h / 2, w / 2, h / 2, -90, 180)), at(({ w, h }) => [0.52 * w, 0.52 * h, 0.3 * w, 0.3 * h]), 'pie, sector, pacman, slice, chart', locked],
  ['basic-quarter-pie', 'Quarter circle', 90, 90, ({ w, h }) => fill(wedge(0, h, w, h, -90, 0)), at(({ w, h }) => [0.08 * w, 0.45 * h, 0.5 * w, 0.48 * h]), 'quadrant, sector, wedge', locked],
  ['basic-chord', 'Chord', 96, 96, chord, frac(0.18, 0.18, 0.18, 0.32), 'segment, circle segment', locked],
  ['basic-block-arc', 'Block arc', 120, 64, ({ w, h }) => fill(band(w / 2, h, w / 2, h, 0.28 * w, 0.56 * h, 180, 360)), at(({ w, h }) => [0.3 * w, 0.55 * h, 0.4 * w, 0.45 * h]), 'arch, rainbow, gauge, arc, bridge'],
  ['basic-arc', 'Arc', 120, 60, lines(({ w, h }) => stroke(arc(w / 2, h, w / 2, h, 180, 360))), at(({ w, h }) => [0.25 * w, 0.45 * h, 0.5 * w, 0.55 * h]), 'curve, semicircle line, bow', { outline: bounds }],
  ['basic-half-circle', 'Half circle', 120, 60, ({ w, h }) => fill`M0,${h} A${w / 2},${h} 0 0 1 ${w},${h} Z`, at(({ w, h }) => [0.2 * w, 0.35 * h, 0.6 * w, 0.6 * h]), 'semicircle, dome, half moon'],
  ['basic-teardrop', 'Teardrop', 80, 104, ({ w, h }) => fill`M${w / 2},0 C${0.66 * w},${0.2 * h} ${w},${0.4 * h} ${w},${0.65 * h} C${w},${0.86 * h} ${0.78 * w},${h} ${w / 2},${h} C${0.22 * w},${h} 0,${0.86 * h} 0,${0.65 * h} C0,${0.4 * h} ${0.34 * w},${0.2 * h} ${w / 2},0 Z`, frac(0.16, 0.45, 0.16, 0.1), 'drop, water, droplet, pin, location'],
  ['basic-cross-x', 'Multiply (X)', 90, 90, unit('.18 0 .5 .32 .82 0 1 .18 .68 .5 1 .82 .82 1 .5 .68 .18 1 0 .82 .32 .5 0 .18'), frac(0.38), 'x, cross, close, cancel, delete, times, no', locked],
  ['basic-snip-corner', 'Snipped rectangle', 120, 64, ({ w, h, m }) => fill(poly([[0, 0], [w - m / 4, 0], [w, m / 4], [w, h], [0, h]])), insetBy(({ m }) => [6, 4, 0.2 * m, 4]), 'snip, cut corner, tag'],
  ['basic-snip-two', 'Snipped diagonal corners', 120, 64, ({ w, h, m }) => fill(poly([[m / 4, 0], [w, 0], [w, h - m / 4], [w - m / 4, h], [0, h], [0, m / 4]])), insetBy(({ m }) => [0.2 * m, 4]), 'snip, cut corners, chamfer'],
  ['basic-round-corner', 'One round corner', 120, 64, ({ w, h, m }) => fill`M0,0 H${w - 0.35 * m} A${0.35 * m},${0.35 * m} 0 0 1 ${w},${0.35 * m} V${h} H0 Z`, insetBy(({ m }) => [6, 4, 0.2 * m, 4]), 'tab, rounded corner, leaf'],
  ['basic-leaf', 'Leaf', 110, 70, ({ w, h, m }) => fill`M0,0 H${w - m / 2} A${m / 2},${m / 2} 0 0 1 ${w},${m / 2} V${h} H${m / 2} A${m / 2},${m / 2} 0 0 1 0,${h - m / 2} Z`, insetBy(({ m }) => [0.18 * m, 4]), 'diagonal round, rounded corners, petal'],
  ['basic-folded-corner', 'Folded corner', 100, 110, page(0.22), insetBy(({ m }) => [8, 0.22 * m + 2, 8, 6]), 'page, document, paper, dog ear'],
  ['basic-capsule', 'Capsule', 64, 120, boxed(({ m }) => m / 2), insetBy(({ m }) => [4, m / 3]), 'pill, stadium, vertical, tube'],
  ['basic-shield', 'Shield', 90, 104, ({ w, h }) => fill`M0,0 H${w} V${0.45 * h} C${w},${0.75 * h} ${0.75 * w},${0.9 * h} ${w / 2},${h} C${w / 4},${0.9 * h} 0,${0.75 * h} 0,${0.45 * h} Z`, frac(0.12, 0.1, 0.12, 0.3), 'badge, security, protect, crest, guard'],
  ['basic-wave', 'Wave', 140, 72, ({ w, h }) => fill`M0,${0.14 * h} C${0.3 * w},0 ${0.6 * w},${0.32 * h} ${w},${0.14 * h} V${0.86 * h} C${0.7 * w},${h} ${0.4 * w},${0.68 * h} 0,${0.86 * h} Z`, frac(0.04, 0.24), 'flag, banner, tape, ripple, wavy'],
  ['basic-l-shape', 'L-shape', 100, 100, unit('0 0 .42 0 .42 .58 1 .58 1 1 0 1'), at(({ w, h }) => [4, 0.62 * h, w - 8, 0.34 * h]), 'corner, elbow, angle'],
  ['basic-diagonal-stripe', 'Diagonal stripe', 100, 100, unit('0 .5 .5 0 1 0 0 1'), at(({ w, h }) => [0.18 * w, 0.3 * h, 0.36 * w, 0.24 * h]), 'slash, stripe, band'],
  ['basic-no-symbol', 'No symbol', 90, 90, prohibited, at(({ w, h }) => [0.3 * w, 0.88 * h, 0.4 * w, 0.12 * h]), 'prohibited, forbidden, ban, not allowed, stop', { ...locked, outline: whole }],
  ['basic-brace-left', 'Left brace', 120, 100, lines((box) => brace(braceWidth(box), 0, box.h)), insetBy((box) => [braceWidth(box) + 4, 0, 0]), 'curly brace, brace, group, annotation, {', note],
  ['basic-brace-right', 'Right brace', 120, 100, lines((box) => brace(box.w - braceWidth(box), box.w, box.h)), insetBy((box) => [0, 0, braceWidth(box) + 4]), 'curly brace, brace, group, annotation, }', note],
  ['basic-bracket-left', 'Left bracket', 120, 100, lines((box) => bracket(bracketWidth(box), 0, box.h)), insetBy((box) => [bracketWidth(box) + 4, 0, 0]), 'square bracket, bracket, annotation, [', note],
  ['basic-bracket-right', 'Right bracket', 120, 100, lines((box) => bracket(box.w - bracketWidth(box), box.w, box.h)), insetBy((box) => [0, 0, bracketWidth(box) + 4]), 'square bracket, bracket, annotation, ]', note],
  ['basic-double-bracket', 'Double bracket', 140, 64, lines(parentheses), insetBy(({ m }) => [0.18 * m + 4, 4]), 'parentheses, bracket pair, quote', { outline: bounds }],
  ['basic-line-h', 'Horizontal line', 160, 24, lines(({ w, h }) => stroke(line(0, h / 2, w, h / 2))), frac(0, 0, 0, 0.5), 'rule, separator, divider, hr', { outline: bounds, minH: 8 }],
  ['basic-line-v', 'Vertical line', 24, 160, lines(({ w, h }) => stroke(line(w / 2, 0, w / 2, h))), inset(0), 'rule, separator, divider', { outline: bounds, minW: 8 }],
])
