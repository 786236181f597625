// The classic flowchart symbols.
import { path } from '../numbers.ts'
import { drum, drumSide, drumText } from './basic.ts'
import {
  at,
  type Box,
  bounds,
  boxed,
  circle,
  type Draw,
  ellipse,
  fill,
  frac,
  inset,
  insetBy,
  line,
  lines,
  noText,
  open,
  type Point,
  poly,
  round,
  type ShapeDefinition,
  shapes,
  stroke,
  unit,
} from './kit.ts'

/**
 * Shared by several rows. Rows that also need a label spread it into a new object, so this one
 * stays unchanged.
 */
const locked = { aspectLocked: true }
/**
 * Named after the property so that rows can write `outline` in shorthand. Rows drawn only with
 * lines have no closed silhouette of their own and use the whole box.
 */
const outline = bounds

/**
 * A page whose lower edge is a wave of two curves, drawn from right to left. It leaves the right
 * side at 80% of the height, passes the middle at 84% and meets the left side at 88%: for a height
 * of 72 that is 57.6, 60.5 and 63.4. The lowest control points lie at `y + h`, so the wave stays
 * inside the given box.
 */
const documentAt = (x: number, y: number, w: number, h: number) =>
  path`M${x},${y} H${x + w} V${y + 0.8 * h} C${x + 0.8 * w},${y + 0.62 * h} ${x + 0.6 * w},${y + 0.7 * h} ${x + 0.5 * w},${y + 0.84 * h} C${x + 0.38 * w},${y + h} ${x + 0.15 * w},${y + h} ${x},${y + 0.88 * h} Z`

/** Of the pages behind only what shows is drawn: the front one may be translucent. */
const documents: Draw = ({ w, h, m }) => {
  // The step from one page to the next. `documentsOutline` works out the same 8% of the smaller
  // side, and the two must change together or the silhouette no longer fits the drawing.
  const k = 0.08 * m
  // Three pages need two steps, so each page is smaller by `2 * k` both ways. At 130 by 84 the
  // step is 6.72 and a page measures 116.56 by 70.56.
  const [dw, dh] = [w - 2 * k, h - 2 * k]
  // The visible strip of a covered page: a band `k` high along its top and one `k` wide down its
  // right side. The page in front starts one step lower and ends one step further left, so the
  // strips meet without overlapping.
  const behind = (x: number, y: number) => {
    // `foot` is where the wave of a full page would leave the right side. The strip's lower end
    // then rises by `0.9 * k * dh / dw`, which is the slope at which the wave in `documentAt`
    // starts: 0.18 of the height over 0.2 of the width.
    const [right, foot] = [x + dw, y + 0.8 * dh]
    return poly([
      [x, y + k],
      [x, y],
      [right, y],
      [right, foot],
      [right - k, foot - (0.9 * k * dh) / dw],
      [right - k, y + k],
    ])
  }
  // From back to front: the rear page sits top right, the middle one a step down and left, and the
  // whole front page bottom left.
  return [fill(behind(2 * k, 0)), fill(behind(k, k)), fill(documentAt(0, 2 * k, dw, dh))]
}
/**
 * Takes only width and height, as `outline` does, so the smaller side is worked out here.
 */
const documentsOutline = (w: number, h: number) => {
  const k = 0.08 * Math.min(w, h)
  // Width and height of a single page, not a position. The corners below replace the waves with
  // short straight lines through the same heights of 80%, 84% and 88%.
  const [x, y] = [w - 2 * k, h - 2 * k]
  // biome-ignore format: the corners of the three pages
  const corners: Point[] = [
    [0, 2 * k], [k, 2 * k], [k, k], [2 * k, k], [2 * k, 0], [w, 0], [w, 0.8 * y], [w - k, 0.8 * y + 0.5 * k],
    [w - k, 0.8 * y + k], [x, 0.8 * y + 1.5 * k], [x, 2 * k + 0.8 * y], [0.5 * x, 2 * k + 0.84 * y], [0, 2 * k + 0.88 * y],
  ]
  return poly(corners)
}

/**
 * A tenth of the width, at most 14 pixels, which is reached at 140. The label's inset is this plus
 * 4: at 130 the bars stand 13 from the sides and the text starts at 17.
 */
const subroutineBar = ({ w }: Box) => Math.min(0.1 * w, 14)
/**
 * Both bars go into one path, so they make a single stroke part.
 */
const subroutine: Draw = (box) => {
  const [{ w, h }, k] = [box, subroutineBar(box)]
  return [fill(bounds(w, h)), stroke(`${line(k, 0, k, h)} ${line(w - k, 0, w - k, h)}`)]
}
/**
 * The distance of the vertical line from the left, then that of the horizontal line from the top.
 * 110 by 72 gives 15.4 and 14.4. The label's insets use the same pair, so the text begins to the
 * right of one line and below the other.
 */
const memoryBars = ({ w, h }: Box): [number, number] => [Math.min(0.14 * w, 16), Math.min(0.2 * h, 16)]
const memory: Draw = (box) => {
  const [{ w, h }, [x, y]] = [box, memoryBars(box)]
  return [fill(bounds(w, h)), stroke(`${line(x, 0, x, h)} ${line(0, y, w, y)}`)]
}

/**
 * The right end is half an ellipse as high as the shape. Its horizontal radius is half the smaller
 * side, so at 110 by 60 the straight edges stop at 80 and the end is a true half circle. On a
 * shape taller than wide the curve starts at the middle.
 */
const delay: Draw = ({ w, h, m }) => fill`M0,0 H${w - m / 2} A${m / 2},${h / 2} 0 0 1 ${w - m / 2},${h} H0 Z`
const display: Draw = ({ w, h }) => {
  // The curve is limited to half the height, so a long flat shape keeps a rounded end: 130 by 30
  // gives 15 instead of 19.5. The point on the left always takes 15% of the width.
  const [k, rx] = [0.15 * w, Math.min(0.15 * w, h / 2)]
  return fill`M0,${h / 2} L${k},0 H${w - rx} A${rx},${h / 2} 0 0 1 ${w - rx},${h} H${k} Z`
}
/**
 * Both sides bend to the left, which is why the sweep flags differ. The left arc bulges out to 0
 * and the right one cuts in by the same `k`: at 130 wide it reaches back to 114.4.
 */
const storedData: Draw = ({ w, h }) => {
  const k = 0.12 * w
  return fill`M${k},0 H${w} A${k},${h / 2} 0 0 0 ${w},${h} H${k} A${k},${h / 2} 0 0 1 ${k},0 Z`
}

/**
 * Upper and lower edge follow the same wave, down in the left half and up in the right, so the
 * strip keeps nearly the same thickness. The control points stay between 0 and `h`, and with them
 * the curve.
 */
const tape: Draw = ({ w, h }) =>
  fill`M0,${0.12 * h} C${0.2 * w},${0.26 * h} ${0.32 * w},${0.26 * h} ${0.5 * w},${0.12 * h} C${0.68 * w},0 ${0.82 * w},0 ${w},${0.12 * h} V${0.88 * h} C${0.82 * w},${0.74 * h} ${0.68 * w},${0.74 * h} ${0.5 * w},${0.88 * h} C${0.32 * w},${h} ${0.2 * w},${h} 0,${0.88 * h} Z`
/**
 * The holes are outlines drawn on the tape, not cut out of it. `flat` is needed because a `Draw`
 * may return one part or a list. The holes end above 54% of the height, and the row's label starts
 * at 60%.
 */
const punchedTape: Draw = (box) =>
  [tape(box), stroke([0.25, 0.5, 0.75].map((x) => circle(x * box.w, box.h / 2, 0.04 * box.m)).join(' '))].flat()

/** The diagonals of an ellipse, ending on it. */
export const crossing = (w: number, h: number): string => {
  // Half the cosine of 45 degrees, about 0.354, is how far the diagonals reach from the centre as
  // a fraction of the size. At 56 by 56 they run from about 8.2 to 47.8.
  const k = Math.SQRT1_2 / 2
  const [x0, x1, y0, y1] = [(0.5 - k) * w, (0.5 + k) * w, (0.5 - k) * h, (0.5 + k) * h]
  return `${line(x0, y0, x1, y1)} ${line(x1, y0, x0, y1)}`
}
const whole = (w: number, h: number) => fill(ellipse(w / 2, h / 2, w / 2, h / 2))

/**
 * The same length is cut off both ways, so the corners are at 45 degrees. Two cuts take at most
 * 40% of the width and one at most 40% of the height, so they cannot meet: 130 by 56 gives 22.4.
 */
const loopCorner = ({ w, h }: Box) => Math.min(0.2 * w, 0.4 * h)
const loop: Draw = (box) => {
  const [{ w, h }, k] = [box, loopCorner(box)]
  return fill(
    poly([
      [k, 0],
      [w - k, 0],
      [w, k],
      [w, h],
      [0, h],
      [0, k],
    ]),
  )
}
/**
 * The upside-down counterpart of `loop`, with the cuts at the bottom. Sharing `loopCorner` makes a
 * start and an end of equal size match.
 */
const loopEnd: Draw = (box) => {
  const [{ w, h }, k] = [box, loopCorner(box)]
  return fill(
    poly([
      [0, 0],
      [w, 0],
      [w, h - k],
      [w - k, h],
      [k, h],
      [0, h - k],
    ]),
  )
}
/**
 * A bracket open to the right, its arms 12% of the width and at most 14 pixels long. It has no
 * body to point at, so `lines` lays an invisible box under it.
 */
export const annotation: Draw = lines(({ w, h }) => stroke`M${Math.min(0.12 * w, 14)},0 H0 V${h} H${Math.min(0.12 * w, 14)}`)

// biome-ignore format: one shape a row
export const FLOWCHART_SHAPES: ShapeDefinition[] = shapes('Flowchart', [
  ['fc-document', 'Document', 120, 72, ({ w, h }) => fill(documentAt(0, 0, w, h)), insetBy(({ h }) => [6, 4, 6, 0.2 * h]), 'document, report, paper, file, printout', { defaultLabel: 'Document' }],
  ['fc-multi-document', 'Multiple documents', 130, 84, documents, insetBy(({ h, m }) => [6, 0.16 * m + 4, 0.16 * m + 6, 0.22 * h]), 'documents, reports, stack, multiple, files', { defaultLabel: 'Documents', outline: documentsOutline }],
  ['fc-predefined-process', 'Predefined process', 130, 56, subroutine, insetBy((box) => [subroutineBar(box) + 4, 4]), 'subroutine, subprocess, function, call, predefined', { defaultLabel: 'Subroutine' }],
  ['fc-internal-storage', 'Internal storage', 110, 72, memory, insetBy((box) => [memoryBars(box)[0] + 4, memoryBars(box)[1] + 3, 4, 3]), 'memory, core, ram, internal'],
  ['fc-manual-input', 'Manual input', 130, 60, unit('0 .32 1 0 1 1 0 1'), insetBy(({ h }) => [6, 0.3 * h, 6, 4]), 'keyboard, manual, input, form, entry'],
  ['fc-delay', 'Delay', 110, 60, delay, insetBy(({ m }) => [6, 4, 0.3 * m, 4]), 'wait, delay, pause, hold, timer'],
  ['fc-display', 'Display', 130, 60, display, frac(0.16, 0.06, 0.14), 'screen, monitor, display, output, show'],
  ['fc-stored-data', 'Stored data', 130, 60, storedData, frac(0.14, 0.06, 0.16), 'storage, stored, data, generic storage'],
  ['fc-direct-access-storage', 'Direct access storage', 140, 64, drumSide, drumText, 'magnetic drum, drum, disk, hard drive, direct access, storage', { outline: drum }],
  ['fc-sequential-access', 'Sequential access storage', 80, 80, ({ w, h }) => fill`M${w / 2},${h} A${w / 2},${h / 2} 0 1 1 ${w},${h / 2} V${h} Z`, frac(0.18), 'magnetic tape, tape, sequential, backup, reel', locked],
  ['fc-off-page-connector', 'Off-page connector', 64, 70, unit('0 0 1 0 1 .62 .5 1 0 .62'), frac(0.08, 0.06, 0.08, 0.4), 'off page, page reference, continue, goto, link', { defaultLabel: 'A' }],
  ['fc-on-page-reference', 'On-page reference', 48, 48, round, frac(0.15), 'connector, on page, junction, reference, circle, jump', { ...locked, defaultLabel: '1' }],
  ['fc-card', 'Punched card', 120, 70, ({ w, h, m }) => fill(poly([[m / 4, 0], [w, 0], [w, h], [0, h], [0, m / 4]])), insetBy(({ m }) => [0.2 * m, 0.12 * m]), 'card, punched card, record'],
  ['fc-paper-tape', 'Paper tape', 130, 64, tape, frac(0.04, 0.26), 'paper tape, punched tape, tape, flag'],
  ['fc-punched-tape', 'Punched tape', 130, 64, punchedTape, frac(0.04, 0.6, 0.04, 0.14), 'punched tape, paper tape, holes, tape'],
  ['fc-collate', 'Collate', 70, 80, unit('0 0 1 0 .5 .5 1 1 0 1 .5 .5'), at(({ w, h }) => [0.25 * w, 0, 0.5 * w, 0.3 * h]), 'collate, hourglass, organise, organize'],
  ['fc-sort', 'Sort', 80, 80, ({ w, h }) => [fill(poly([[w / 2, 0], [w, h / 2], [w / 2, h], [0, h / 2]])), stroke(line(0, h / 2, w, h / 2))], frac(0.25, 0.22, 0.25, 0.52), 'sort, order, arrange'],
  ['fc-merge', 'Merge', 80, 70, unit('0 0 1 0 .5 1'), frac(0.25, 0.06, 0.25, 0.5), 'merge, combine, join, funnel, storage'],
  ['fc-extract', 'Extract', 80, 70, unit('.5 0 1 1 0 1'), frac(0.25, 0.5, 0.25, 0.06), 'extract, split, triangle'],
  ['fc-summing-junction', 'Summing junction', 56, 56, ({ w, h }) => [whole(w, h), stroke(crossing(w, h))], noText, 'summing junction, and, sum, x circle', locked],
  ['fc-or', 'Or', 56, 56, ({ w, h }) => [whole(w, h), stroke(`${line(w / 2, 0, w / 2, h)} ${line(0, h / 2, w, h / 2)}`)], noText, 'or, plus circle, logic, junction', locked],
  ['fc-loop-limit', 'Loop limit (start)', 130, 56, loop, inset(8, 4), 'loop, for, while, repeat, iteration, loop start', { defaultLabel: 'Loop' }],
  ['fc-loop-limit-end', 'Loop limit (end)', 130, 56, loopEnd, inset(8, 4), 'loop end, end loop, repeat, iteration', { defaultLabel: 'End loop' }],
  ['fc-annotation', 'Annotation', 140, 60, annotation, inset(6, 2, 2), 'comment, note, annotation, remark, bracket', { outline, defaultLabel: 'Comment', defaultStyle: { textAlign: 'left' } }],
  ['fc-alternate-process', 'Alternate process', 120, 56, boxed(({ m }) => 0.25 * m), inset(8, 4), 'alternate, rounded process, alternative'],
  ['fc-offline-storage', 'Offline storage', 80, 72, ({ w, h }) => [fill(poly([[0, 0], [w, 0], [w / 2, h]])), stroke(line(0.4 * w, 0.8 * h, 0.6 * w, 0.8 * h))], frac(0.25, 0.06, 0.25, 0.5), 'offline, archive, file, storage, cold storage'],
  ['fc-transfer', 'Transfer', 130, 60, unit('0 .2 .72 .2 .72 0 1 .5 .72 1 .72 .8 0 .8'), frac(0.04, 0.22, 0.3), 'transfer, move, send, transmit, handoff'],
  ['fc-parallel-mode', 'Parallel mode', 140, 24, lines(({ w, h }) => stroke(`${line(0, 0.3 * h, w, 0.3 * h)} ${line(0, 0.7 * h, w, 0.7 * h)}`)), noText, 'parallel, synchronise, synchronize, concurrent, fork', { outline, minH: 8 }],
  ['fc-communication-link', 'Communication link', 140, 40, lines(({ w, h }) => stroke(open([[0, 0.2 * h], [0.55 * w, 0.2 * h], [0.45 * w, 0.8 * h], [w, 0.8 * h]]))), noText, 'communication, link, telecom, zigzag, signal', { outline }],
  ['fc-auxiliary-operation', 'Auxiliary operation', 80, 80, boxed(), inset(6), 'auxiliary, offline operation, square', locked],
  ['fc-start-circle', 'Start / end (circle)', 64, 64, round, frac(0.15), 'start, end, begin, stop, circle terminator', { ...locked, defaultLabel: 'Start' }],
])
