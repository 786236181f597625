// Speech balloons, leader lines and banners.
import { path } from '../numbers.ts'
import {
  arcTo,
  at,
  type Box,
  bounds,
  circle,
  cloudPath,
  type Draw,
  fill,
  fitInto,
  insetBy,
  line,
  lines,
  onEllipse,
  open,
  poly,
  rect,
  type ShapeDefinition,
  shapes,
  star,
  stroke,
} from './kit.ts'

/** The balloon's share of the height; the tail takes the rest. */
const BODY = 0.76
/**
 * The label insets add this share of the height, so text keeps clear of the tail: 21.6 pixels at a
 * height of 90.
 */
const tail = 1 - BODY

const rounded: Draw = ({ w, h }) => {
  const b = BODY * h
  // Measured on the body without the tail. At 150 x 90 the body is 68.4 high and the radius 13.68.
  const k = 0.2 * Math.min(w, b)
  const turn = path`A${k},${k} 0 0 1`
  // The tail is a detour in the lower edge, from 0.42 * w down to the tip and back up at 0.24 * w,
  // so no line separates it from the body.
  return fill`M${k},0 H${w - k} ${turn} ${w},${k} V${b - k} ${turn} ${w - k},${b} H${0.42 * w} L${0.16 * w},${h} L${0.24 * w},${b} H${k} ${turn} 0,${b - k} V${k} ${turn} ${k},0 Z`
}
const oval: Draw = ({ w, h }) => {
  const b = BODY * h
  const [x, y] = onEllipse(w / 2, b / 2, w / 2, b / 2, 125)
  // The arc runs from 125 to 460 degrees, which is 100 after a full turn, and so leaves 25 degrees
  // open. The tip and the closing Z fill that gap. The starting point above must use the same 125.
  return fill`M${x},${y} ${arcTo(w / 2, b / 2, w / 2, b / 2, 125, 460)} L${0.18 * w},${h} Z`
}
/**
 * The puffs shrink towards the lower left. The row repeats 0.78 in its label box and in its
 * outline, which leaves the puffs out, so change all of them together.
 */
const thought: Draw = ({ w, h, m }) => [
  fill(cloudPath(w, 0.78 * h)),
  fill(circle(0.2 * w, 0.86 * h, 0.05 * m)),
  fill(circle(0.1 * w, 0.96 * h, 0.03 * m)),
]
/**
 * Also the outline of both line callouts, so the leader is not part of it. At 170 x 90 the body
 * starts at x = 51 and is 54 high.
 */
const leaderBody = (w: number, h: number) => rect(0.3 * w, 0, 0.7 * w, 0.6 * h)
const leader: Draw = ({ w, h }) => [fill(leaderBody(w, h)), stroke(line(0.3 * w, 0.6 * h, 0, h))]
const accent: Draw = ({ w, h }) => {
  const x = 0.3 * w - Math.min(6, 0.09 * w)
  // The bar stands up to six pixels left of the body, and the leader starts at 0.3 * h, halfway
  // down the bar.
  return [fill(leaderBody(w, h)), stroke(`${line(x, 0, x, 0.6 * h)} ${line(x, 0.3 * h, 0, h)}`)]
}
const leaderText = insetBy(({ w, h }) => [0.3 * w + 6, 4, 6, 0.4 * h + 4])
/**
 * Shared with the label inset: at a width of 160 the arms are 10 long and the text starts at 14.
 */
const bracketWidth = ({ w }: Box) => Math.min(0.08 * w, 10)
const brackets: Draw = (box) => {
  const [{ w, h }, k] = [box, bracketWidth(box)]
  return stroke(
    `${open([
      [k, 0],
      [0, 0],
      [0, h],
      [k, h],
    ])} ${open([
      [w - k, 0],
      [w, 0],
      [w, h],
      [w - k, h],
    ])}`,
  )
}
/**
 * The star is built at unit size and stretched over the upper 85 percent, then one vertex is
 * pulled down to make the tail. The with call returns a changed copy and throws a RangeError when
 * the index is outside the list, so another number of points may need another index.
 */
const shout: Draw = ({ w, h }) => fill(poly(fitInto(w, 0.85 * h, star(1, 1, 14, 0.8)).with(19, [0.08 * w, h])))
/**
 * The depth of the notch at both ends, which the label inset adds to its margin: 14.4 at 180 x 56.
 */
const ribbon = ({ w, h }: Box) => Math.min(0.08 * w, 0.5 * h)
const banner: Draw = (box) => {
  const [{ w, h }, k] = [box, ribbon(box)]
  return fill(
    poly([
      [0, 0],
      [w, 0],
      [w - k, h / 2],
      [w, h],
      [0, h],
      [k, h / 2],
    ]),
  )
}

// biome-ignore format: one shape a row
export const CALLOUT_SHAPES: ShapeDefinition[] = shapes('Callouts', [
  ['callout-rect', 'Rectangular callout', 150, 90, ({ w, h }) => fill(poly([[0, 0], [w, 0], [w, BODY * h], [0.4 * w, BODY * h], [0.14 * w, h], [0.22 * w, BODY * h], [0, BODY * h]])), insetBy(({ h }) => [8, 6, 8, tail * h + 6]), 'speech, balloon, comment, say, box callout', { defaultLabel: 'Comment' }],
  ['callout-rounded', 'Rounded callout', 150, 90, rounded, insetBy(({ h }) => [10, 6, 10, tail * h + 6]), 'speech, balloon, chat, message, comment, rounded', { defaultLabel: 'Comment' }],
  ['callout-oval', 'Oval callout', 150, 96, oval, at(({ w, h }) => [0.16 * w, 0.16 * BODY * h, 0.68 * w, 0.68 * BODY * h]), 'speech, balloon, ellipse, say, comment, oval', { defaultLabel: 'Hello' }],
  ['callout-cloud', 'Thought bubble', 160, 110, thought, at(({ w, h }) => [0.22 * w, 0.26 * 0.78 * h, 0.56 * w, 0.48 * 0.78 * h]), 'thought, think, cloud, idea, dream, bubble', { defaultLabel: 'Idea', outline: (w, h) => cloudPath(w, 0.78 * h) }],
  ['callout-line', 'Line callout', 170, 90, leader, leaderText, 'leader line, label, annotation, pointer, line callout', { defaultLabel: 'Label', outline: leaderBody }],
  ['callout-line-accent', 'Accent line callout', 170, 90, accent, leaderText, 'leader line, accent, annotation, label, pointer', { defaultLabel: 'Label', outline: leaderBody }],
  ['callout-double-bracket', 'Double-bracket annotation', 160, 64, lines(brackets), insetBy((box) => [bracketWidth(box) + 4, 4]), 'bracket, annotation, note, remark, brackets', { defaultLabel: 'Note', outline: bounds }],
  ['callout-tail-right', 'Callout (tail right)', 170, 80, ({ w, h }) => fill(poly([[0, 0], [0.82 * w, 0], [0.82 * w, 0.3 * h], [w, 0.7 * h], [0.82 * w, 0.55 * h], [0.82 * w, h], [0, h]])), insetBy(({ w }) => [8, 6, 0.18 * w + 8]), 'speech, reply, balloon, side tail', { defaultLabel: 'Reply' }],
  ['callout-tail-top', 'Callout (tail up)', 150, 90, ({ w, h }) => fill(poly([[0, tail * h], [0.6 * w, tail * h], [0.75 * w, 0], [0.78 * w, tail * h], [w, tail * h], [w, h], [0, h]])), insetBy(({ h }) => [8, tail * h + 6, 8, 6]), 'tooltip, speech, popover, balloon, up', { defaultLabel: 'Tip' }],
  ['callout-shout', 'Shout callout', 160, 120, shout, at(({ w, h }) => [0.22 * w, 0.22 * h, 0.56 * w, 0.4 * h]), 'shout, burst, exclaim, alert, bang, explosion', { defaultLabel: 'Wow!' }],
  ['callout-banner', 'Banner', 180, 56, banner, insetBy((box) => [ribbon(box) + 4, 4]), 'ribbon, banner, title, heading, flag', { defaultLabel: 'Banner' }],
])
