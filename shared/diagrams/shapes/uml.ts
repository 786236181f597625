// Classes, use cases, components, sequences, states and activities. Class
// shapes draw only their frames: the renderers write the label as compartments.
import { path } from '../numbers.ts'
import { crossing } from './flowchart.ts'
import {
  arc,
  at,
  type Box,
  bounds,
  boxed,
  circle,
  type Draw,
  type Extra,
  ellipse,
  fill,
  frac,
  inset,
  insetBy,
  line,
  lines,
  noText,
  open,
  PORTS_THIRDS,
  page,
  poly,
  ports,
  type Row,
  rect,
  round,
  type ShapeDefinition,
  shade,
  shapes,
  solid,
  stroke,
  type TextArea,
  unit,
} from './kit.ts'

/**
 * Dividers are fractions of the height, from the top down. The text area ends at the first one, or
 * at the bottom if there is none: for a class 140 high the lines are at 36.4 and 84, and the area
 * is 36.4 high. Values in extra are spread last and override the defaults.
 */
const classifier = (id: string, label: string, dividers: number[], keywords: string, extra: Extra, w = 180, h = 140): Row => [
  id,
  label,
  w,
  h,
  (box) => [fill(bounds(box.w, box.h)), stroke(dividers.map((f) => line(0, f * box.h, box.w, f * box.h)).join(' '))],
  at((box) => [4, 0, box.w - 8, box.h * (dividers[0] ?? 1)]),
  keywords,
  { special: 'umlClass', ports: PORTS_THIRDS, minW: 40, minH: 30, ...extra },
]

/** Dashes of a line as segments of their own; a very long line gets fewer, not thousands. */
function dashes(from: number, to: number, segment: (a: number, b: number) => string, dash = 6, gap = 4): string {
  // Without any length there is still one segment, of zero length, so the caller gets a valid path
  // and not an empty string.
  if (to <= from) return segment(from, from)
  // The step is 10 up to a length of 2000 and grows beyond that, which caps the count at about
  // 200. At 4000 it is 20: dashes stay 6 long and the gaps widen to 14.
  const step = Math.max(dash + gap, (to - from) / 200)
  const count = Math.ceil((to - from) / step)
  // The last dash is cut off at the end of the line: from 0 to 25 the segments are 0 to 6, 10 to
  // 16 and 20 to 25.
  return Array.from({ length: count }, (_, i) => segment(from + i * step, Math.min(from + i * step + dash, to))).join(' ')
}

/** What an icon-like shape leaves for its figure; the label takes the rest. */
const FIGURE = 0.72
/**
 * Serves as the outline of shapes with a caption, so that it encloses the figure and not the text
 * below.
 */
const figure = (w: number, h: number) => rect(0, 0, w, FIGURE * h)
/**
 * The start must lie below FIGURE, or the label would overlap the drawing. At a height of 80 the
 * figure ends at 57.6 and a caption from 0.74 starts at 59.2.
 */
const caption = (from: number): TextArea => frac(0, from, 0, 0)
const whole = (w: number, h: number) => ellipse(w / 2, h / 2, w / 2, h / 2)
const crossed: Draw = ({ w, h }) => [fill(whole(w, h)), stroke(crossing(w, h))]

/**
 * Size of the name tag in the upper left corner, shared by its path and by the text areas of the
 * frames. At 420 by 300 both caps apply and it is 70 by 22.
 */
const tag = ({ w, h }: Box): [width: number, height: number] => [Math.min(0.35 * w, 70), Math.min(0.25 * h, 22)]
const tagPath = (box: Box) => {
  const [tw, th] = tag(box)
  // Size of the cut corner, limited by both sides so that it fits a very flat or narrow tag. For a
  // tag of 70 by 22 it is 8.8.
  const s = Math.min(0.4 * th, 0.2 * tw)
  // Left open on purpose of shape: the path draws the right and lower edges, and the frame itself
  // supplies the top and the left.
  return path`M${tw},0 V${th - s} L${tw - s},${th} H0`
}
const framed: Draw = (box) => [fill(bounds(box.w, box.h)), stroke(tagPath(box))]
/**
 * The dashed line separates two operands at 55% of the height, which is 110 for the default 200.
 */
const fragment: Draw = (box) => [...[framed(box)].flat(), stroke(dashes(0, box.w, (a, b) => line(a, 0.55 * box.h, b, 0.55 * box.h)))]
const tagText = at((box) => [4, 0, tag(box)[0] - 8, tag(box)[1]])

/**
 * The head touches the top edge, the spine runs from below it to the hip, and the feet end at the
 * bottom of the figure. Ports in the row repeat these proportions: 0.72 is the feet and 0.36 half
 * the figure's height, so a change of FIGURE must reach them too.
 */
const actor: Draw = ({ w, h }) => {
  const ih = FIGURE * h
  // The head is limited by width and height, so it stays round in any box. At 56 by 100 the figure
  // is 72 high, the radius 9.36, the hip at 44.64 and the arms at 25.92.
  const [r, hip, arms] = [Math.min(0.18 * w, 0.13 * ih), 0.62 * ih, 0.36 * ih]
  const body = [
    line(w / 2, 2 * r, w / 2, hip),
    line(0.08 * w, arms, 0.92 * w, arms),
    open([
      [0.14 * w, ih],
      [w / 2, hip],
      [0.86 * w, ih],
    ]),
  ]
  return [fill(circle(w / 2, r, r)), stroke(body.join(' '))]
}

/**
 * Size of the two small rectangles on the left edge. The text inset adds 6 to the width, so the
 * label starts to the right of them.
 */
const plug = ({ w, h }: Box): [width: number, height: number] => [Math.min(0.14 * w, 20), Math.min(0.14 * h, 12)]
const component: Draw = (box) => {
  const [{ w, h }, [tw, th]] = [box, plug(box)]
  // The body starts at half a plug's width, so each plug sticks out by one half and covers the
  // body with the other. At 160 by 90 plugs are 20 by 12, the body starts at 10, and the plugs'
  // tops are at 19.8 and 39. Even without the cap of 12 the lower one ends at 0.584 of the height,
  // well inside the body.
  const [x, upper] = [tw / 2, 0.22 * h]
  const lower = upper + 1.6 * th
  // The body leaves out what the plugs cover, so that translucent fills do not add up.
  const body = path`M${x},0 H${w} V${h} H${x} V${lower + th} H${tw} V${lower} H${x} V${upper + th} H${tw} V${upper} H${x} Z`
  return [fill(body), fill(rect(0, upper, tw, th)), fill(rect(0, lower, tw, th))]
}
/**
 * The label's top inset is this plus 4, which places the text in the body and not in the tab.
 */
const packageTab = ({ h }: Box) => Math.min(0.18 * h, 20)
const packaged: Draw = (box) => {
  const [{ w, h }, th] = [box, packageTab(box)]
  // Tab and body form one polygon, so the edge between them is missing from the outline and is
  // stroked separately.
  const tw = 0.4 * w
  return [
    fill(
      poly([
        [0, 0],
        [tw, 0],
        [tw, th],
        [w, th],
        [w, h],
        [0, h],
      ]),
    ),
    stroke(line(0, th, tw, th)),
  ]
}
/**
 * A box seen at an angle: the first polygon is the whole silhouette, the second shades the right
 * side, and the strokes add the three inner edges, which meet at the front face's upper right
 * corner.
 */
const device: Draw = ({ w, h, m }) => {
  // The row's text insets repeat this factor for the top and the right, so that the label stays on
  // the front face; change them together.
  const d = 0.14 * m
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
    shade(
      poly([
        [w - d, d],
        [w, 0],
        [w, h - d],
        [w - d, h],
      ]),
    ),
    stroke(
      `${open([
        [0, d],
        [w - d, d],
        [w, 0],
      ])} ${line(w - d, d, w - d, h)}`,
    ),
  ]
}

/**
 * Besides the drawing, both the outline and the text area depend on this. The label's bottom inset
 * is the height minus the head plus 2, which holds the text in the head however long the line
 * grows. At 320 the head is 40.
 */
const lifelineHead = (h: number) => Math.min(0.18 * h, 40)
const lifeline: Draw = ({ w, h }) => {
  const head = lifelineHead(h)
  return [fill(rect(0, 0, w, head)), stroke(dashes(head, h, (a, b) => line(w / 2, a, w / 2, b)))]
}
/**
 * Follows the head and then a narrow band around the dashed line, not the full box, so the empty
 * space beside the line is outside the shape. The band reaches 4 to either side, from 56 to 64 at
 * a width of 120, and less on a box narrower than 16, where a quarter of the width is the limit.
 */
const lifelineOutline = (w: number, h: number) => {
  const [hh, s] = [lifelineHead(h), Math.min(4, w / 4)]
  return poly([
    [0, 0],
    [w, 0],
    [w, hh],
    [w / 2 + s, hh],
    [w / 2 + s, h],
    [w / 2 - s, h],
    [w / 2 - s, hh],
    [0, hh],
  ])
}

/**
 * The name stays in this top strip, 28 high at the default 180, and the region below is left to
 * nested states.
 */
const stateTop = ({ h }: Box) => Math.min(0.25 * h, 28)
const composite: Draw = (box) => [fill(rect(0, 0, box.w, box.h, 0.12 * box.m)), stroke(line(0, stateTop(box), box.w, stateTop(box)))]
/**
 * Depth of the point or notch. When the height decides, the slanted edges run at 45 degrees: at
 * 140 by 56 it is min(35, 28) = 28. The limit of a quarter of the width keeps a narrow box from
 * becoming all point.
 */
const signal = ({ w, h }: Box) => Math.min(0.25 * w, 0.5 * h)
/**
 * The label's right inset is only 0.6 of the depth, so text may run a little way into the point,
 * where there is still room around the middle: 16.8 of 28 at the default size.
 */
const send: Draw = (box) => {
  const [{ w, h }, k] = [box, signal(box)]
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
/**
 * The notch cuts in from the left at mid-height, so the text inset covers its full depth plus 4.
 */
const receive: Draw = (box) => {
  const [{ w, h }, k] = [box, signal(box)]
  return fill(
    poly([
      [0, 0],
      [w, 0],
      [w, h],
      [0, h],
      [k, h / 2],
    ]),
  )
}

/**
 * A circle at the right, joined by a short line to an upright bar at the left. At 80 by 80 the
 * radius is 24, the centre is at (55, 28.8), and the connector runs from 6.4 to 31.
 */
const boundary: Draw = ({ w, h }) => {
  const ih = FIGURE * h
  const r = Math.min(0.3 * w, 0.45 * ih)
  const [cx, cy] = [w - r - 1, ih / 2]
  // In a narrow box the bar is held at the circle's left edge, so the connector never runs
  // backwards.
  const bar = Math.min(0.08 * w, cx - r)
  return [fill(circle(cx, cy, r)), stroke(`${line(bar, cy - r, bar, cy + r)} ${line(bar, cy, cx - r, cy)}`)]
}
/**
 * A circle with an open arrowhead at its top.
 */
const control: Draw = ({ w, h }) => {
  const ih = FIGURE * h
  const r = Math.min(0.4 * w, 0.4 * ih)
  // The factors depend on each other. If the height sets the radius, the arrowhead rises 0.35 *
  // 0.4 = 0.14 of the figure above the circle, and 0.54 - 0.4 - 0.14 = 0 puts its tip exactly on
  // the top edge. A larger radius or arrowhead needs a lower centre, or the tip leaves the box.
  const [cx, cy, a] = [w / 2, 0.54 * ih, 0.35 * r]
  return [
    fill(circle(cx, cy, r)),
    stroke(
      open([
        [cx + 0.6 * a, cy - r - a],
        [cx - 0.6 * a, cy - r],
        [cx + 0.6 * a, cy - r + a],
      ]),
    ),
  ]
}
/**
 * The base line touches the circle from below and is as wide as the circle. At 80 by 80 the radius
 * is 25.34 and the line lies at 51.84, above the caption.
 */
const entity: Draw = ({ w, h }) => {
  const ih = FIGURE * h
  const r = Math.min(0.4 * w, 0.44 * ih)
  const [cx, cy] = [w / 2, 0.46 * ih]
  return [fill(circle(cx, cy, r)), stroke(line(cx - r, cy + r, cx + r, cy + r))]
}

/**
 * Ball and socket use the same radius, 12 at 60 by 24, so the two symbols match in size when their
 * boxes do.
 */
const ball = ({ w, h }: Box) => Math.min(h / 2, 0.25 * w)
/**
 * The ball touches the right edge and the line stops where it begins, at 36 for a width of 60, so
 * it does not show through a translucent fill.
 */
const provided: Draw = (box) => {
  const [{ w, h }, r] = [box, ball(box)]
  return [fill(circle(w - r, h / 2, r)), stroke(line(0, h / 2, w - 2 * r, h / 2))]
}
/**
 * The arc is centred on the right edge, so only the left half of the circle is drawn and the
 * socket opens to the right. The line meets its leftmost point, at 48 for a width of 60.
 */
const required: Draw = (box) => {
  const [{ w, h }, r] = [box, ball(box)]
  return stroke(`${arc(w, h / 2, r, r, 90, 270)} ${line(0, h / 2, w - r, h / 2)}`)
}
/**
 * A tenth of each side at most, so the inner rectangle keeps at least 80% of the width and height
 * and cannot turn inside out. The text area is measured from it as well.
 */
const partInset = ({ w, h }: Box): [x: number, y: number] => [Math.min(8, 0.1 * w), Math.min(8, 0.1 * h)]
const part: Draw = (box) => {
  const [{ w, h }, [i, j]] = [box, partInset(box)]
  return [fill(bounds(w, h)), stroke(rect(i, j, w - 2 * i, h - 2 * j))]
}
/**
 * The path passes through the centre twice, which makes two triangles that meet in one point.
 */
const hourglass: Draw = ({ w, h }) => {
  const ih = FIGURE * h
  return fill(
    poly([
      [0, 0],
      [w, 0],
      [w / 2, ih / 2],
      [w, ih],
      [0, ih],
      [w / 2, ih / 2],
    ]),
  )
}
/**
 * Both fork shapes use this; only their sizes and ports tell the horizontal from the vertical one.
 */
const bar: Draw = ({ w, h }) => solid(bounds(w, h))
const dot: Draw = ({ w, h }) => solid(whole(w, h))

/**
 * Keeps the proportions on resizing, so that circles do not become ellipses.
 */
const locked = { aspectLocked: true }
const small = { ...locked, minW: 8, minH: 8 }
const left = { textAlign: 'left' } as const
/**
 * Shared by the shapes that can hold others; the rows spread it first and add their own label.
 */
const holder: Extra = { container: true, ports: PORTS_THIRDS }
/**
 * The outline takes in the figure alone, because the label of these three shapes stands below it
 * as a caption.
 */
const robust = (defaultLabel: string): Extra => ({ ...locked, defaultLabel, outline: figure })

// biome-ignore format: one shape a row
export const UML_SHAPES: ShapeDefinition[] = shapes('UML', [
  classifier('uml-class', 'Class', [0.26, 0.6], 'class, attributes, methods, operations, oop, object oriented', { defaultLabel: 'ClassName' }),
  classifier('uml-interface', 'Interface', [0.34], 'interface, contract, protocol, stereotype', { defaultLabel: '«interface»\nName' }),
  classifier('uml-abstract-class', 'Abstract class', [0.26, 0.6], 'abstract, class, base class, italic', { defaultLabel: 'AbstractClass', defaultStyle: { italic: true } }),
  classifier('uml-enumeration', 'Enumeration', [0.34], 'enum, enumeration, values, literals', { defaultLabel: '«enumeration»\nName' }),
  classifier('uml-object', 'Object', [0.36], 'object, instance, object diagram', { defaultLabel: 'obj : Class', defaultStyle: { underline: true } }, 160, 90),
  ['uml-actor', 'Actor', 56, 100, lines(actor), caption(0.76), 'actor, user, person, stick figure, role, stakeholder', { ports: ports('.5 0 1 .36 .5 .72 0 .36'), defaultLabel: 'Actor', outline: figure }],
  ['uml-use-case', 'Use case', 150, 70, round, frac(0.14), 'use case, usecase, goal, feature, ellipse, scenario', { defaultLabel: 'Use case' }],
  ['uml-component', 'Component', 160, 90, component, insetBy((box) => [plug(box)[0] + 6, 4]), 'component, module, service, library, package', { ports: PORTS_THIRDS, defaultLabel: 'Component', outline: bounds }],
  ['uml-package', 'Package', 170, 110, packaged, insetBy((box) => [6, packageTab(box) + 4, 6, 4]), 'package, namespace, folder, module, group', { ...holder, defaultLabel: 'package' }],
  ['uml-node', 'Node', 150, 100, device, insetBy(({ m }) => [6, 0.14 * m + 4, 0.14 * m + 6, 4]), 'node, device, execution environment, deployment, server, 3d box', { container: true, defaultLabel: 'Node' }],
  ['uml-artifact', 'Artifact', 130, 80, page(0.2), insetBy(({ m }) => [6, 0.2 * m + 2, 6, 4]), 'artifact, file, jar, executable, build, deployment', { defaultLabel: '«artifact»\nfile' }],
  ['uml-note', 'Note', 140, 80, page(0.2), insetBy(({ m }) => [8, 6, 0.2 * m + 4]), 'note, comment, annotation, remark', { defaultLabel: 'Note', defaultStyle: left }],
  ['uml-lifeline', 'Lifeline', 120, 320, lifeline, insetBy(({ h }) => [4, 2, 4, h - lifelineHead(h) + 2]), 'lifeline, sequence, participant, object, timeline', { minH: 40, ports: ports('.5 0 .5 1 0 .06 1 .06 .5 .25 .5 .4 .5 .55 .5 .7 .5 .85'), defaultLabel: 'Participant', outline: lifelineOutline }],
  ['uml-activation', 'Activation bar', 16, 90, boxed(), noText, 'activation, execution, focus of control, sequence', { minW: 8, minH: 16, ports: ports('.5 0 1 .25 1 .5 1 .75 .5 1 0 .75 0 .5 0 .25') }],
  ['uml-state', 'State', 130, 60, boxed(({ m }) => 0.3 * m), inset(10, 4), 'state, status, state machine, mode', { defaultLabel: 'State' }],
  ['uml-state-composite', 'Composite state', 260, 180, composite, insetBy((box) => [10, 2, 10, box.h - stateTop(box) + 2]), 'composite state, superstate, nested, region', { ...holder, defaultLabel: 'State' }],
  ['uml-initial', 'Initial state', 28, 28, dot, noText, 'initial, start, begin, initial node, pseudostate, black circle', { ...locked, outline: whole }],
  ['uml-final', 'Final state', 32, 32, ({ w, h }) => [fill(whole(w, h)), solid(ellipse(w / 2, h / 2, 0.3 * w, 0.3 * h))], noText, 'final, end, stop, final node, bullseye, activity final', locked],
  ['uml-flow-final', 'Flow final', 32, 32, crossed, noText, 'flow final, end flow, x circle, terminate flow', locked],
  ['uml-fork', 'Fork / join bar', 140, 8, bar, noText, 'fork, join, synchronisation, synchronization, bar, parallel', { minH: 4, ports: ports('.5 0 .25 0 .75 0 .5 1 .25 1 .75 1 0 .5 1 .5'), outline: bounds }],
  ['uml-fork-vertical', 'Fork / join bar (vertical)', 8, 140, bar, noText, 'fork, join, synchronisation, synchronization, bar, vertical', { minW: 4, ports: ports('0 .5 0 .25 0 .75 1 .5 1 .25 1 .75 .5 0 .5 1'), outline: bounds }],
  ['uml-decision', 'Decision / merge', 40, 40, unit('.5 0 1 .5 .5 1 0 .5'), noText, 'decision, merge, branch, diamond, choice, guard', locked],
  ['uml-action', 'Action', 130, 56, boxed(({ m }) => 0.25 * m), inset(8, 4), 'action, activity, step, task', { defaultLabel: 'Action' }],
  ['uml-send-signal', 'Send signal', 140, 56, send, insetBy((box) => [6, 4, 0.6 * signal(box)]), 'send, signal, emit, event, message out', { defaultLabel: 'Send' }],
  ['uml-receive-signal', 'Receive signal', 140, 56, receive, insetBy((box) => [signal(box) + 4, 4, 6]), 'receive, accept event, signal, message in, wait', { defaultLabel: 'Receive' }],
  ['uml-time-event', 'Time event', 40, 56, lines(hourglass), caption(0.76), 'time, timer, wait, hourglass, accept time event', { outline: bounds }],
  ['uml-boundary', 'Boundary', 80, 80, lines(boundary), caption(0.74), 'boundary, robustness, interface, ui, screen, ecb', robust('Boundary')],
  ['uml-control', 'Control', 80, 80, lines(control), caption(0.74), 'control, controller, robustness, logic, ecb', robust('Control')],
  ['uml-entity', 'Entity', 80, 80, lines(entity), caption(0.74), 'entity, robustness, data, model, domain object, ecb', robust('Entity')],
  ['uml-frame', 'Sequence frame', 420, 300, framed, tagText, 'frame, sd, sequence diagram, interaction, diagram frame', { ...holder, defaultLabel: 'sd Name', defaultStyle: { fill: 'none', ...left } }],
  ['uml-fragment', 'Combined fragment', 360, 200, fragment, tagText, 'fragment, alt, opt, loop, par, break, combined fragment, interaction operand', { ...holder, defaultLabel: 'alt', defaultStyle: { fill: 'none', ...left } }],
  ['uml-ref', 'Interaction use (ref)', 300, 80, framed, insetBy((box) => [8, tag(box)[1] + 2, 8, 4]), 'ref, reference, interaction use, sub sequence', { defaultLabel: 'ref Name' }],
  ['uml-provided-interface', 'Provided interface', 60, 24, lines(provided), noText, 'lollipop, provided interface, ball, realisation, realization', { outline: bounds }],
  ['uml-required-interface', 'Required interface', 60, 24, lines(required), noText, 'socket, required interface, dependency, usage', { outline: bounds }],
  ['uml-port', 'Port', 16, 16, boxed(), noText, 'port, interaction point, square', small],
  ['uml-history', 'History state', 32, 32, round, frac(0.15), 'history, shallow history, pseudostate, H', { ...locked, defaultLabel: 'H' }],
  ['uml-junction', 'Junction', 16, 16, dot, noText, 'junction, pseudostate, dot, merge point', { ...small, outline: whole }],
  ['uml-terminate', 'Terminate', 28, 28, lines(({ w, h }) => stroke(`${line(0, 0, w, h)} ${line(w, 0, 0, h)}`)), noText, 'terminate, destroy, x, destruction, kill', { ...locked, outline: bounds }],
  ['uml-part', 'Composite structure part', 160, 90, part, insetBy((box) => [partInset(box)[0] + 4, partInset(box)[1] + 2]), 'part, composite structure, property, role', { defaultLabel: 'part : Type' }],
  ['uml-entry-point', 'Entry point', 20, 20, round, noText, 'entry point, connection point, pseudostate', small],
  ['uml-exit-point', 'Exit point', 20, 20, crossed, noText, 'exit point, connection point, pseudostate', small],
])
