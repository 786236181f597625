// Business processes: tasks, events and gateways are one body each with a
// marker on it; then data, messages, pools and lanes.
import { path } from '../numbers.ts'
import { annotation } from './flowchart.ts'
import {
  at,
  type Box,
  bounds,
  boxed,
  circle,
  type Draw,
  type Extra,
  ellipse,
  ellipseRev,
  fill,
  folded,
  fpoly,
  frac,
  inset,
  insetBy,
  line,
  noText,
  onEllipse,
  open,
  PORTS_THIRDS,
  place,
  poly,
  ports,
  type Row,
  rect,
  type ShapeDefinition,
  type ShapePart,
  shade,
  shapes,
  solid,
  stroke,
  unit,
} from './kit.ts'

/**
 * Shared by task() and the transaction row, so both open at the same size. At 130 x 80 the corner
 * radius and the marker size both sit at their pixel caps, 10 and 16.
 */
const [TASK_W, TASK_H] = [130, 80]
/**
 * The keys double as the event kinds, through keyof typeof COLORS. A new kind also needs an entry
 * in the stroke width table inside event(). Gateways borrow the intermediate colour.
 */
const COLORS = { start: '#16A34A', intermediate: '#D97706', end: '#DC2626' }

/**
 * Ten pixels on a full-size task, less once the box is small: at 50 x 40 it is min(10, 6, 6) = 6.
 */
const corner = ({ w, h }: Box) => Math.min(10, 0.12 * w, 0.15 * h)
/**
 * The corner markers, the boxed plus and the label inset in task() all read this, so marker and
 * label space shrink together. At 130 x 80 it gives min(16, 20.8, 19.2) = 16, at 50 x 40 it gives
 * 8.
 */
const markerSize = ({ w, h }: Box) => Math.min(16, 0.16 * w, 0.24 * h)
/** A sheet with its flap, as an outline. */
const envelope = (x: number, y: number, w: number, h: number) =>
  `${rect(x, y, w, h)} ${open([
    [x, y],
    [x + w / 2, y + 0.55 * h],
    [x + w, y],
  ])}`

// Task markers are drawn in a square of side s whose top left corner is x, y.
type Mark = (x: number, y: number, s: number) => ShapePart

const person: Mark = (x, y, s) =>
  stroke`${circle(x + 0.5 * s, y + 0.28 * s, 0.22 * s)} M${x + 0.1 * s},${y + s} Q${x + 0.1 * s},${y + 0.55 * s} ${x + 0.5 * s},${y + 0.55 * s} Q${x + 0.9 * s},${y + 0.55 * s} ${x + 0.9 * s},${y + s} Z`
const gear: Mark = (x, y, s) => {
  const [cx, cy] = [x + s / 2, y + s / 2]
  // Eight spokes at 45 degree steps make a full turn. Each starts at 0.3 * s, just inside the 0.32
  // * s circle, so no gap shows between wheel and tooth.
  const spokes = Array.from({ length: 8 }, (_, i) => open([0.3, 0.5].map((reach) => onEllipse(cx, cy, reach * s, reach * s, 45 * i))))
  return stroke([circle(cx, cy, 0.32 * s), circle(cx, cy, 0.12 * s), ...spokes].join(' '))
}
const script: Mark = (x, y, s) => {
  // The text lines run from 0.3 to 0.75 of s. The curled sides are narrowest halfway down, at
  // 0.225 and 0.775, so the lines stay inside the page.
  const text = [0.3, 0.5, 0.7].map((f) => line(x + 0.3 * s, y + f * s, x + 0.75 * s, y + f * s))
  const [left, right] = [x + 0.15 * s, x + 0.85 * s]
  return stroke`M${left},${y} L${right},${y} Q${x + 0.7 * s},${y + s / 2} ${right},${y + s} L${left},${y + s} Q${x + 0.3 * s},${y + s / 2} ${left},${y} Z ${text.join(' ')}`
}
const hand: Mark = (x, y, s) => {
  // Each number is the height of a fingertip below the top of the square, so the outer two fingers
  // are shorter. All four start at 0.5 * s, level with the open top of the palm.
  const fingers = [0.18, 0.05, 0.05, 0.18].map((tip, i) =>
    line(x + s * (0.3 + 0.16 * i), y + 0.5 * s, x + s * (0.3 + 0.16 * i), y + tip * s),
  )
  // The path has no closing Z: it begins and ends at 0.5 * s, so no line cuts the fingers off from
  // the palm.
  const palm = path`M${x + 0.22 * s},${y + 0.5 * s} V${y + 0.85 * s} Q${x + 0.3 * s},${y + s} ${x + 0.55 * s},${y + s} Q${x + 0.8 * s},${y + s} ${x + 0.8 * s},${y + 0.8 * s} V${y + 0.5 * s}`
  return stroke([line(x + 0.22 * s, y + 0.5 * s, x, y + 0.38 * s), palm, ...fingers].join(' '))
}
const sheet: Mark = (x, y, s) => {
  // Three rows of a quarter each make the table 0.75 * s high. The column line starts one row
  // down, which leaves the heading row undivided.
  const [row, key] = [0.25 * s, x + 0.3 * s]
  return stroke(
    [
      rect(x, y, s, 3 * row),
      line(x, y + row, x + s, y + row),
      line(x, y + 2 * row, x + s, y + 2 * row),
      line(key, y + row, key, y + 3 * row),
    ].join(' '),
  )
}
/**
 * Same rectangle as received, 0.7 * s high, but filled and without the flap; the two tasks are
 * told apart by that alone.
 */
const sent: Mark = (x, y, s) => solid(rect(x, y, s, 0.7 * s))
const received: Mark = (x, y, s) => stroke(envelope(x, y, s, 0.7 * s))

/** A boxed plus in the middle of the lower edge. */
const plusBox = (bottom: (h: number) => number) => (box: Box) => {
  // The bottom argument turns the box height into the y of the marker's lower edge. For a 130 x 80
  // subprocess that is 80 - 4 = 76, and with s = 14 the square covers x 58 to 72 and y 62 to 76.
  const s = Math.min(markerSize(box), 14)
  const [cx, y] = [box.w / 2, bottom(box.h) - s]
  return stroke(
    [rect(cx - s / 2, y, s, s), line(cx, y + 0.2 * s, cx, y + 0.8 * s), line(cx - 0.3 * s, y + s / 2, cx + 0.3 * s, y + s / 2)].join(' '),
  )
}
/**
 * The offset is six pixels at most and shrinks with the box. On a 130 x 80 task the marker covers
 * 6 to 22 both ways, and 22 is also where the label starts, since task() insets the top by
 * markerSize + 6.
 */
const inCorner = (mark: Mark) => (box: Box) => mark(Math.min(6, 0.06 * box.w), Math.min(6, 0.08 * box.h), markerSize(box))

const taskBody = (box: Box) => fill(rect(0, 0, box.w, box.h, corner(box)))
/**
 * Builds one row for an activity. Without a marker the body is returned alone and the label's top
 * inset drops to 4. The extra argument is spread last, so a caller can replace the default label
 * or ports, as the call activity does with its label.
 */
const task = (id: string, label: string, marker: ((box: Box) => ShapePart) | undefined, keywords: string, extra: Extra = {}): Row => [
  id,
  label,
  TASK_W,
  TASK_H,
  (box) => (marker ? [taskBody(box), marker(box)] : taskBody(box)),
  insetBy((box) => [6, marker ? markerSize(box) + 6 : 4, 6, 4]),
  `activity, task, ${keywords}`,
  { defaultLabel: 'Task', ports: PORTS_THIRDS, ...extra },
]
/**
 * A title strip for activities that hold other shapes, given as x, y, width and height. At 360 x
 * 220 it is 10, 4, 340, 26; below about 87 pixels of height the 0.3 share takes over.
 */
const titled = at((box) => [10, 4, box.w - 20, Math.min(26, 0.3 * box.h)])
const transaction: Draw = (box) => {
  // The transaction row repeats this formula in its label inset, so a change here must be made
  // there too or the label no longer keeps its distance from the inner line.
  const k = Math.min(4, 0.05 * box.w, 0.06 * box.h)
  // Taking k off the radius keeps the two outlines parallel round the corners: 10 - 4 = 6 at full
  // size.
  return [taskBody(box), stroke(rect(k, k, box.w - 2 * k, box.h - 2 * k, Math.max(0, corner(box) - k)))]
}

/**
 * Unlike a Mark, which is told its position and side, a Marker gets the whole box and places
 * itself by fractions of it. It returns a list, which event() and gateway() spread after the body
 * so that it is painted on top.
 */
type Marker = (w: number, h: number) => ShapePart[]

/**
 * Paints the body, then the inner ring for intermediate events, then the marker. At 40 x 40 the
 * ring has a radius of 16.8 inside the outer 20, and markers have to fit within it.
 */
const event = (id: string, label: string, kind: keyof typeof COLORS, marker: Marker | undefined, keywords: string): Row => {
  const draw: Draw = ({ w, h }) => [
    fill(ellipse(w / 2, h / 2, w / 2, h / 2)),
    ...(kind === 'intermediate' ? [stroke(ellipse(w / 2, h / 2, 0.42 * w, 0.42 * h))] : []),
    ...(marker?.(w, h) ?? []),
  ]
  // Intermediate events have no width of their own: the undefined entry makes the spread below add
  // nothing, so their row carries no defaultStyle key at all.
  const width = { start: { strokeWidth: 1.5 }, intermediate: undefined, end: { strokeWidth: 4 } }[kind]
  const extra: Extra = { aspectLocked: true, color: COLORS[kind], ...(width && { defaultStyle: width }) }
  return [id, label, 40, 40, draw, frac(0.2), `event, circle, ${kind}, ${keywords}`, extra]
}
/**
 * Centred in the box: 0.28 + 0.44 / 2 and 0.34 + 0.32 / 2 both give 0.5. The filled version below
 * uses the same four fractions.
 */
const message: Marker = (w, h) => [stroke(envelope(0.28 * w, 0.34 * h, 0.44 * w, 0.32 * h))]
const messageSent: Marker = (w, h) => [solid(rect(0.28 * w, 0.34 * h, 0.44 * w, 0.32 * h))]
/**
 * Both hands are one open line that bends at the centre, one pointing straight up and the other
 * right and slightly down.
 */
const clock: Marker = (w, h) => [
  stroke(
    `${ellipse(w / 2, h / 2, 0.3 * w, 0.3 * h)} ${open([
      [0.5 * w, 0.28 * h],
      [0.5 * w, 0.5 * h],
      [0.66 * w, 0.58 * h],
    ])}`,
  ),
]
const condition: Marker = (w, h) => {
  // The fractions count within the page, which runs from 0.28 to 0.72 of the height, so the lines
  // fall at 0.39, 0.5 and 0.61.
  const text = [0.25, 0.5, 0.75].map((f) => line(0.36 * w, (0.28 + 0.44 * f) * h, 0.64 * w, (0.28 + 0.44 * f) * h))
  return [stroke([rect(0.3 * w, 0.28 * h, 0.4 * w, 0.44 * h), ...text].join(' '))]
}
/** A polygon of unit points, moved and scaled by fractions of the box. */
const mark = (paint: typeof stroke, points: string, x: number, y: number, sw: number, sh = sw): Marker => {
  // Parsed once when the marker is made; each draw only places the points for the current size.
  const unitPoints = ports(points)
  return (w, h) => [paint(poly(place(unitPoints, x * w, y * h, sw * w, sh * h)))]
}
/**
 * A height of 0.86 for a width of 1 is close to an equilateral triangle. Placed at 0.26 with scale
 * 0.44, its centre of gravity lands at about 0.51 of the height, near the middle of the circle.
 */
const triangle = '.5 0 1 .86 0 .86'
const disc: Marker = (w, h) => [solid(ellipse(w / 2, h / 2, 0.3 * w, 0.3 * h))]

const gateway = (id: string, label: string, marker: Marker | undefined, keywords: string): Row => [
  id,
  label,
  50,
  50,
  ({ w, h }) => [fill(fpoly(w, h, ports('.5 0 1 .5 .5 1 0 .5'))), ...(marker?.(w, h) ?? [])],
  frac(0.3),
  `gateway, diamond, split, merge, ${keywords}`,
  { aspectLocked: true, color: COLORS.intermediate },
]
/**
 * The outline of a plus as twelve unit points, where t is half the thickness of an arm. With t =
 * 0.07 the arms run between 0.43 and 0.57. Keep t between 0 and 0.5, or the corners change places.
 */
const plus = (t: number) => {
  const [a, b] = [0.5 - t, 0.5 + t]
  return `${a} 0 ${b} 0 ${b} ${a} 1 ${a} 1 ${b} ${b} ${b} ${b} 1 ${a} 1 ${a} ${b} 0 ${b} 0 ${a} ${a} ${a}`
}
/**
 * The same idea turned onto the diagonals. With t = 0.1 the tips are cut at 0.1 and 0.9 and the
 * notches lie at 0.4 and 0.6. A single polygon lets the cross be filled like the plus.
 */
const cross = (t: number) => {
  const [a, b, c] = [0.5 - t, 0.5 + t, 1 - t]
  return `${t} 0 .5 ${a} ${c} 0 1 ${t} ${b} .5 1 ${c} ${c} 1 .5 ${b} ${t} 1 0 ${c} ${a} .5 0 ${t}`
}
/**
 * The inner ellipse is the reversed one, so under the nonzero fill rule it cuts a hole instead of
 * being painted over. At 50 x 50 that leaves a band from radius 8 to radius 11.
 */
const ring: Marker = (w, h) => [solid(`${ellipse(w / 2, h / 2, 0.22 * w, 0.22 * h)} ${ellipseRev(w / 2, h / 2, 0.16 * w, 0.16 * h)}`)]
const pentagon = ports('.5 0 1 .38 .81 1 .19 1 0 .38')
const race: Marker = (w, h) => {
  const rings = [0.26, 0.21].map((r) => ellipse(w / 2, h / 2, r * w, r * h))
  return [stroke([...rings, poly(place(pentagon, 0.4 * w, 0.39 * h, 0.2 * w, 0.2 * h))].join(' '))]
}
/**
 * A plus and a cross over each other make an asterisk of eight arms. Both are centred on 0.5, and
 * although the cross has the smaller square, its diagonal arms come out about as long as the
 * upright ones, 0.23 of the width.
 */
const complex: Marker = (w, h) =>
  [mark(solid, plus(0.06), 0.27, 0.27, 0.46), mark(solid, cross(0.085), 0.32, 0.32, 0.36)].flatMap((draw) => draw(w, h))

const arrow = ports('0 .3 .5 .3 .5 0 1 .5 .5 1 .5 .7 0 .7')
/**
 * One sheet serves three shapes: no paint gives the bare data object, stroke an outlined arrow for
 * input, solid a filled one for output. The arrow's place follows w and h, but its size follows m
 * alone, so stretching the sheet in one direction does not distort it.
 */
const data =
  (paint?: typeof stroke): Draw =>
  ({ w, h, m }) => {
    const { body, fold } = folded(w, h, 0.3 * m)
    return [fill(body), shade(fold), ...(paint ? [paint(poly(place(arrow, 0.08 * w, 0.06 * h, 0.3 * m, 0.24 * m)))] : [])]
  }
/**
 * The vertical radius of the cylinder's ends, also used by the label inset. At 64 x 60 it is
 * min(8.4, 16) = 8.4.
 */
const rim = ({ w, h }: Box) => Math.min(0.14 * h, 0.25 * w)
const store: Draw = (box) => {
  const [{ w, h }, ry] = [box, rim(box)]
  // Each arc starts at f * ry and sags one more ry in the middle. The lowest therefore reaches 3.2
  // * ry, which is the top inset of the label in the data store row; moving the last rim means
  // changing that number.
  const rims = [1, 1.6, 2.2].map((f) => path`M0,${f * ry} A${w / 2},${ry} 0 0 0 ${w},${f * ry}`)
  return [fill`M0,${ry} A${w / 2},${ry} 0 0 1 ${w},${ry} V${h - ry} A${w / 2},${ry} 0 0 1 0,${h - ry} Z`, stroke(rims.join(' '))]
}

const band = (most: number) => (box: Box) => Math.min(most, 0.3 * box.w)
/**
 * The row label boxes use these too, so text stays within its band. The default sizes fit
 * together: a lane's 728 is the pool's 760 less its 32 pixel band, and two lanes of 125 fill its
 * 250.
 */
const [poolBand, laneBand] = [band(32), band(28)]
const lane: Draw = (box) => [fill(bounds(box.w, box.h)), stroke(line(laneBand(box), 0, laneBand(box), box.h))]
const pool: Draw = (box) => {
  const [{ w, h }, b] = [box, poolBand(box)]
  // The line comes last so that the shading does not cover its inner half.
  return [fill(bounds(w, h)), shade(rect(0, 0, b, h)), stroke(line(b, 0, b, h))]
}
/**
 * The const assertion keeps the literal type; without it textAlign would widen to string.
 */
const left = { textAlign: 'left' } as const
/**
 * Spread first in the rows of shapes that hold others, so a row's own keys are added after it and
 * would win over it.
 */
const holder: Extra = { container: true, ports: PORTS_THIRDS }

// biome-ignore format: one shape a row
export const BPMN_SHAPES: ShapeDefinition[] = shapes('BPMN', [
  task('bpmn-task', 'Task', undefined, 'step, work'),
  task('bpmn-user-task', 'User task', inCorner(person), 'user, human, person'),
  task('bpmn-service-task', 'Service task', inCorner(gear), 'service, automated, system, api, gear'),
  task('bpmn-script-task', 'Script task', inCorner(script), 'script, code, automation'),
  task('bpmn-manual-task', 'Manual task', inCorner(hand), 'manual, hand, offline, physical'),
  task('bpmn-send-task', 'Send task', inCorner(sent), 'send, message, email, notify, envelope'),
  task('bpmn-receive-task', 'Receive task', inCorner(received), 'receive, message, wait, inbox, envelope'),
  task('bpmn-business-rule-task', 'Business rule task', inCorner(sheet), 'business rule, decision table, dmn, rule'),
  task('bpmn-subprocess', 'Subprocess', plusBox((h) => h - Math.min(4, 0.05 * h)), 'subprocess, sub-process, collapsed, plus', { defaultLabel: 'Subprocess' }),
  ['bpmn-subprocess-expanded', 'Expanded subprocess', 360, 220, taskBody, titled, 'subprocess, expanded, container, sub-process', { ...holder, defaultLabel: 'Subprocess', defaultStyle: left, minW: 60, minH: 40 }],
  task('bpmn-call-activity', 'Call activity', plusBox((h) => h - Math.min(5, 0.06 * h)), 'call activity, reusable, global process, thick border', { defaultLabel: 'Call activity', defaultStyle: { strokeWidth: 4 } }),
  ['bpmn-transaction', 'Transaction', TASK_W, TASK_H, transaction, insetBy(({ w, h }) => [Math.min(4, 0.05 * w, 0.06 * h) + 6, Math.min(4, 0.05 * w, 0.06 * h) + 4]), 'transaction, double border, atomic, compensation', { defaultLabel: 'Transaction', ports: PORTS_THIRDS }],
  ['bpmn-event-subprocess', 'Event subprocess', 300, 180, taskBody, titled, 'event subprocess, dotted, triggered, interrupting', { ...holder, defaultLabel: 'Event subprocess', defaultStyle: { strokeDash: 'dotted', ...left }, minW: 60, minH: 40 }],
  event('bpmn-start-event', 'Start event', 'start', undefined, 'begin, trigger'),
  event('bpmn-start-message', 'Message start event', 'start', message, 'message, email, envelope'),
  event('bpmn-start-timer', 'Timer start event', 'start', clock, 'timer, clock, schedule, time, cron'),
  event('bpmn-start-signal', 'Signal start event', 'start', mark(stroke, triangle, 0.28, 0.26, 0.44), 'signal, broadcast, triangle'),
  event('bpmn-start-conditional', 'Conditional start event', 'start', condition, 'conditional, condition, rule'),
  event('bpmn-intermediate-event', 'Intermediate event', 'intermediate', undefined, 'double ring, catch, throw'),
  event('bpmn-intermediate-message', 'Message intermediate event', 'intermediate', message, 'message, catch, envelope'),
  event('bpmn-intermediate-timer', 'Timer intermediate event', 'intermediate', clock, 'timer, wait, delay, clock'),
  event('bpmn-intermediate-signal', 'Signal intermediate event', 'intermediate', mark(solid, triangle, 0.28, 0.26, 0.44), 'signal, throw, broadcast'),
  event('bpmn-intermediate-escalation', 'Escalation event', 'intermediate', mark(stroke, '.5 0 .9 1 .5 .6 .1 1', 0.28, 0.24, 0.44, 0.5), 'escalation, escalate'),
  event('bpmn-end-event', 'End event', 'end', undefined, 'stop, finish, thick ring'),
  event('bpmn-end-error', 'Error end event', 'end', mark(solid, '0 1 .3 .1 .62 .55 1 0 .7 .9 .38 .45', 0.26, 0.26, 0.48), 'error, exception, failure, lightning'),
  event('bpmn-end-message', 'Message end event', 'end', messageSent, 'message, send, envelope, notify'),
  event('bpmn-end-terminate', 'Terminate end event', 'end', disc, 'terminate, kill, abort, stop all'),
  gateway('bpmn-gateway-exclusive', 'Exclusive gateway', mark(solid, cross(0.1), 0.31, 0.31, 0.38), 'exclusive, xor, decision, x, either'),
  gateway('bpmn-gateway-parallel', 'Parallel gateway', mark(solid, plus(0.07), 0.27, 0.27, 0.46), 'parallel, and, fork, join, plus'),
  gateway('bpmn-gateway-inclusive', 'Inclusive gateway', ring, 'inclusive, or, circle, any'),
  gateway('bpmn-gateway-event', 'Event-based gateway', race, 'event based, event-based, race, pentagon'),
  gateway('bpmn-gateway-complex', 'Complex gateway', complex, 'complex, asterisk, custom'),
  gateway('bpmn-gateway', 'Gateway', undefined, 'plain, unspecified'),
  ['bpmn-data-object', 'Data object', 48, 64, data(), frac(0, 0.35, 0, 0.15), 'data object, document, file, data, artifact'],
  ['bpmn-data-input', 'Data input', 48, 64, data(stroke), frac(0, 0.4, 0, 0.1), 'data input, input, parameter, data object'],
  ['bpmn-data-output', 'Data output', 48, 64, data(solid), frac(0, 0.4, 0, 0.1), 'data output, output, result, data object'],
  ['bpmn-data-store', 'Data store', 64, 60, store, insetBy((box) => [4, 3.2 * rim(box), 4, rim(box) + 2]), 'data store, database, storage, persistence, cylinder'],
  ['bpmn-message', 'Message', 50, 34, ({ w, h }) => [fill(bounds(w, h)), stroke(open([[0, 0], [w / 2, 0.55 * h], [w, 0]]))], noText, 'message, envelope, mail, letter'],
  ['bpmn-group', 'Group', 300, 200, boxed(({ w, h }) => Math.min(10, 0.05 * w, 0.05 * h)), at((box) => [10, 4, box.w - 20, Math.min(24, 0.3 * box.h)]), 'group, category, dashed, cluster', { ...holder, defaultLabel: 'Group', defaultStyle: { strokeDash: 'dashdot', fill: 'none', ...left }, minW: 40, minH: 30 }],
  ['bpmn-text-annotation', 'Text annotation', 140, 56, annotation, inset(6, 2, 2), 'annotation, comment, note, text', { outline: bounds, defaultLabel: 'Annotation', defaultStyle: left }],
  ['bpmn-pool', 'Pool', 760, 250, pool, at((box) => [0, 4, poolBand(box), box.h - 8]), 'pool, participant, swimlane, organisation, organization', { ...holder, special: 'lane', defaultLabel: 'Pool', minW: 160, minH: 60 }],
  ['bpmn-lane', 'Lane', 728, 125, lane, at((box) => [0, 4, laneBand(box), box.h - 8]), 'lane, swimlane, role, department', { ...holder, special: 'lane', defaultLabel: 'Lane', minW: 120, minH: 40 }],
  ['bpmn-conversation', 'Conversation', 50, 44, unit('.25 0 .75 0 1 .5 .75 1 .25 1 0 .5'), frac(0.25, 0.2), 'conversation, hexagon, collaboration, exchange', { aspectLocked: true }],
], 'bpmn')
