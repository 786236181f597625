// Frames and controls of user interface mock-ups; what is put into them stands in `wireframeContent.ts`.
import {
  at,
  type Box,
  bounds,
  boxed,
  circle,
  type Draw,
  type Extra,
  ellipse,
  fill,
  inset,
  insetBy,
  line,
  lines,
  noText,
  open,
  PORTS_THIRDS,
  type Row,
  rect,
  type ShapeDefinition,
  type ShapePart,
  shade,
  shapes,
  solid,
  stroke,
} from './kit.ts'
import { WIREFRAME_CONTENT } from './wireframeContent.ts'
import { ACCENT, chevronDown, small } from './wireframeParts.ts'

const xMark = (cx: number, cy: number, s: number) => `${line(cx - s, cy - s, cx + s, cy + s)} ${line(cx + s, cy - s, cx - s, cy + s)}`

/**
 * The drawing and the label's place both take these sizes, so the text stays in the address field.
 * At 640 by 420 the bar is 32 high, the dots have radius 5.12 and the field starts at 61.44. As
 * `dot` is at most 0.02 of the width, the third dot, which ends at 10 times `dot`, never passes
 * the start of the field.
 */
const browserBar = ({ w, h }: Box) => {
  const bar = Math.min(32, 0.2 * h)
  const dot = Math.min(0.16 * bar, 0.02 * w)
  return { bar, dot, address: Math.min(0.2 * w, 12 * dot) }
}
const browser: Draw = (box) => {
  const [{ w, h }, { bar, dot, address }] = [box, browserBar(box)]
  return [
    fill(rect(0, 0, w, h, small(box, 8, 0.04))),
    stroke(line(0, bar, w, bar)),
    shade([3, 6, 9].map((i) => circle(i * dot, bar / 2, dot)).join(' ')),
    stroke(rect(address, 0.22 * bar, Math.max(0, w - address - Math.min(16, 0.04 * w)), 0.56 * bar, 0.28 * bar)),
  ]
}
/**
 * The text starts 6 inside the field and ends at `w - 18`, since `address` is both added at the
 * left and taken from the width. From a width of 400 on the field itself ends at `w - 16`, so a
 * change of its right margin means changing the 24 here too.
 */
const browserText = at((box) => {
  const { bar, address } = browserBar(box)
  return [address + 6, 0.22 * bar, box.w - address - 24, 0.56 * bar]
})

/**
 * Gives x, y, width and height, the order that `rect` takes. The shape's row hands this same
 * function to `at`, so the label's place and the drawn screen agree. Twice `top` is taken from the
 * height, which leaves equal bands above and below.
 */
const phoneScreen = ({ w, h, m }: Box): [x: number, y: number, w: number, h: number] => {
  const top = Math.max(0.05 * m, 0.07 * h)
  return [0.05 * m, top, w - 0.1 * m, h - 2 * top]
}
const phone: Draw = (box) => {
  const [{ w, h, m }, screen] = [box, phoneScreen(box)]
  // Half of the upper band, so the short line at the top and the one at `h - edge` each run along
  // the middle of their band.
  const edge = screen[1] / 2
  return [
    fill(rect(0, 0, w, h, 0.12 * m)),
    stroke(rect(...screen, 0.07 * m)),
    stroke(`${line(0.4 * w, edge, 0.6 * w, edge)} ${line(0.38 * w, h - edge, 0.62 * w, h - edge)}`),
  ]
}
const tabletScreen = ({ w, h, m }: Box): [x: number, y: number, w: number, h: number] => [0.06 * m, 0.06 * m, w - 0.12 * m, h - 0.12 * m]
const tablet: Draw = (box) => {
  const { w, h, m } = box
  return [fill(rect(0, 0, w, h, 0.07 * m)), stroke(rect(...tabletScreen(box), 0.01 * m)), stroke(circle(w - 0.03 * m, h / 2, 0.012 * m))]
}

const titleBar = ({ h }: Box) => Math.min(28, 0.2 * h)
const desktopWindow: Draw = (box) => {
  const [{ w, h }, bar] = [box, titleBar(box)]
  const s = 0.18 * bar
  // Centres of the three buttons, counted from the right edge in bar heights: 0.6, 1.4 and 2.2. At
  // 520 wide with a bar of 28 they are 503.2, 480.8 and 458.4. The label's width in the shape's
  // row is cut by 2.6 bars to end left of the last one, so a fourth button needs a larger cut
  // there.
  const [close = 0, most = 0, least = 0] = [0, 1, 2].map((i) => w - bar * (0.6 + 0.8 * i))
  const buttons = [
    xMark(close, bar / 2, s),
    rect(most - s, bar / 2 - s, 2 * s, 2 * s),
    line(least - s, bar / 2 + s, least + s, bar / 2 + s),
  ]
  return [fill(rect(0, 0, w, h, small(box, 6, 0.03))), stroke(line(0, bar, w, bar)), stroke(buttons.join(' '))]
}
const dialogTop = ({ h }: Box) => Math.min(40, 0.22 * h)
const dialog: Draw = (box) => {
  const [{ w, h }, top] = [box, dialogTop(box)]
  // One button and one gap take at most a quarter of the width (0.22 + 0.03), so the pair stays in
  // the right half. At 380 by 240 the sizes are 80, 30 and 10, which puts the outlined button at x
  // 200 and the solid one at x 290, both at y 200.
  const [bw, bh, gap] = [Math.min(80, 0.22 * w), Math.min(30, 0.16 * h), Math.min(10, 0.03 * w)]
  return [
    fill(rect(0, 0, w, h, small(box, 10, 0.04))),
    stroke(`${line(0, top, w, top)} ${xMark(w - top / 2, top / 2, 0.15 * top)}`),
    stroke(rect(w - 2 * bw - 2 * gap, h - bh - gap, bw, bh, 4)),
    solid(rect(w - bw - gap, h - bh - gap, bw, bh, 4)),
  ]
}

const iconButton: Draw = ({ w, h, m }) => {
  const s = 0.22 * m
  return [
    fill(ellipse(w / 2, h / 2, w / 2, h / 2)),
    stroke(`${line(w / 2 - s, h / 2, w / 2 + s, h / 2)} ${line(w / 2, h / 2 - s, w / 2, h / 2 + s)}`),
  ]
}
const glass = ({ w, h }: Box) => Math.min(0.22 * h, 0.06 * w)
/**
 * The handle starts 0.7 `s` right of and 0.7 `s` below the lens centre, which is itself raised by
 * 0.2 `s`; that is about 0.99 `s` away, right at the rim. The row's label inset reuses `glass`: at
 * 240 by 36 the handle ends near 29.9 and the text starts near 37.8.
 */
const search: Draw = (box) => {
  const [{ w, h }, s] = [box, glass(box)]
  const [cx, cy] = [Math.min(h, w) / 2, h / 2]
  return [
    fill(rect(0, 0, w, h, h / 2)),
    stroke(`${circle(cx, cy - 0.2 * s, s)} ${line(cx + 0.7 * s, cy + 0.5 * s, cx + 1.5 * s, cy + 1.3 * s)}`),
  ]
}
const grip = ({ w, h }: Box) => Math.min(12, 0.1 * w, 0.2 * h)
const textarea: Draw = (box) => {
  const [{ w, h }, g] = [box, grip(box)]
  return [
    fill(rect(0, 0, w, h, Math.min(4, h / 4))),
    stroke(`${line(w - g, h - 2, w - 2, h - g)} ${line(w - 0.55 * g, h - 2, w - 2, h - 0.55 * g)}`),
  ]
}

/** A small widget at the left with the label beside it; `width` is the widget's in sizes of its side. */
function labelled(
  id: string,
  label: string,
  widget: (s: number, h: number) => ShapePart[],
  width: number,
  words: string,
  defaultLabel: string,
  w = 140,
  h = 24,
): Row {
  // Side of the square the widget is built on: the height, unless 0.3 of the width is less. That
  // cap keeps room for the label in a narrow box. A toggle of 150 by 28 has a side of 28, so its
  // label starts at 1.8 * 28 + 6 = 56.4.
  const side = (box: Box) => Math.min(box.h, 0.3 * box.w)
  const extra: Extra = { outline: bounds, defaultLabel, defaultStyle: { textAlign: 'left' }, minH: 12 }
  return [
    id,
    label,
    w,
    h,
    lines((box) => widget(side(box), box.h)),
    insetBy((box) => [width * side(box) + 6, 0, 0]),
    `form, control, ${words}`,
    extra,
  ]
}
const checkbox = (s: number, h: number) => {
  const y = (h - s) / 2
  return [
    fill(rect(0, y, s, s, 0.15 * s)),
    stroke(
      open([
        [0.22 * s, y + 0.52 * s],
        [0.42 * s, y + 0.72 * s],
        [0.78 * s, y + 0.3 * s],
      ]),
    ),
  ]
}
const radio = (s: number, h: number) => [fill(circle(s / 2, h / 2, s / 2)), solid(circle(s / 2, h / 2, 0.22 * s))]
/**
 * The track is 1.8 `s` long with ends of radius `s / 2`, so 1.3 `s` is the centre of the right
 * end, and the knob stands there with an even rim of 0.14 `s`. The 1.8 has to match the `width`
 * given to `labelled`, or the label's inset no longer fits the track.
 */
const toggle = (s: number, h: number) => [fill(rect(0, (h - s) / 2, 1.8 * s, s, s / 2)), solid(circle(1.3 * s, h / 2, 0.36 * s))]

const arrowWidth = ({ w, h }: Box) => Math.min(h, 0.3 * w)
const select: Draw = (box) => {
  const [{ w, h }, b] = [box, arrowWidth(box)]
  return [fill(rect(0, 0, w, h, Math.min(4, h / 2))), stroke(`${line(w - b, 0, w - b, h)} ${chevronDown(w - b / 2, h / 2, 0.18 * b)}`)]
}
const menu: Draw = (box) => {
  const { w, h } = box
  return [
    fill(rect(0, 0, w, h, small(box, 6, 0.04))),
    shade(rect(0, h / 5, w, h / 5)),
    stroke([1, 2, 3, 4].map((i) => line(0, (h * i) / 5, w, (h * i) / 5)).join(' ')),
  ]
}
const slider: Draw = ({ w, h }) => {
  const r = Math.min(0.4 * h, 0.1 * w)
  const knob = Math.max(r, Math.min(w - r, 0.6 * w))
  return [
    stroke(line(0, h / 2, w, h / 2)),
    solid(rect(0, h / 2 - Math.min(2, 0.1 * h), knob, Math.min(4, 0.2 * h))),
    fill(circle(knob, h / 2, r)),
  ]
}
/**
 * The solid part is a quarter turn from the top to the right, with outer radii of 0.44 and inner
 * ones of 0.36 of the sides, so it straddles the thin ring at 0.4. The outer arc runs clockwise
 * and the inner one back, which is why their sweep flags differ.
 */
const spinner: Draw = ({ w, h }) => [
  stroke(ellipse(w / 2, h / 2, 0.4 * w, 0.4 * h)),
  solid`M${0.5 * w},${0.06 * h} A${0.44 * w},${0.44 * h} 0 0 1 ${0.94 * w},${0.5 * h} L${0.86 * w},${0.5 * h} A${0.36 * w},${0.36 * h} 0 0 0 ${0.5 * w},${0.14 * h} Z`,
]
const chip: Draw = ({ w, h }) => [fill(rect(0, 0, w, h, h / 2)), stroke(xMark(w - Math.min(h, w) / 2, h / 2, Math.min(0.16 * h, 0.06 * w)))]
const rounded = boxed(({ h }) => Math.min(6, h / 2))

const left = { textAlign: 'left' } as const
const hint = { ...left, textColor: '#9CA3AF' }
const frame = (minW: number, minH: number, extra: Extra = {}): Extra => ({ container: true, ports: PORTS_THIRDS, minW, minH, ...extra })
/**
 * A `fontSize` that is left out spreads nothing, so the key is absent instead of set to undefined.
 * A row must not give its own `defaultStyle` after spreading this, as the later object would
 * replace this one as a whole.
 */
const filled = (color: string, fontSize?: number): Extra => ({
  color,
  defaultStyle: { fill: color, stroke: color, textColor: '#FFFFFF', bold: true, ...(fontSize && { fontSize }) },
})

// biome-ignore format: one shape a row
export const WIREFRAME_SHAPES: ShapeDefinition[] = shapes('Wireframe', [
  ['wf-browser', 'Browser window', 640, 420, browser, browserText, 'browser, web page, website, chrome, window, url bar, address bar', frame(60, 40, { defaultLabel: 'https://www.example.com', defaultStyle: { ...left, fontSize: 11 } })],
  ['wf-phone', 'Mobile phone', 200, 400, phone, at(phoneScreen), 'phone, mobile, smartphone, app, device, screen', frame(30, 50)],
  ['wf-tablet', 'Tablet', 420, 320, tablet, at(tabletScreen), 'tablet, ipad, device, screen, landscape', frame(40, 30)],
  ['wf-window', 'Desktop window', 520, 340, desktopWindow, at((box) => [8, 0, box.w - 2.6 * titleBar(box) - 8, titleBar(box)]), 'window, desktop, app, dialog, title bar', frame(60, 30, { defaultLabel: 'Window', defaultStyle: left })],
  ['wf-modal', 'Modal dialog', 380, 240, dialog, at((box) => [12, 0, box.w - dialogTop(box) - 12, dialogTop(box)]), 'modal, dialog, popup, lightbox, confirm, overlay', frame(60, 40, { defaultLabel: 'Dialog title', defaultStyle: { ...left, bold: true } })],
  ['wf-button', 'Button', 120, 40, rounded, inset(6, 2), 'button, cta, action, secondary, click', { defaultLabel: 'Button' }],
  ['wf-button-primary', 'Primary button', 120, 40, rounded, inset(6, 2), 'button, primary, cta, submit, call to action', { defaultLabel: 'Submit', ...filled(ACCENT) }],
  ['wf-icon-button', 'Icon button', 40, 40, iconButton, noText, 'icon button, fab, floating action, round button, add', { aspectLocked: true }],
  ['wf-input', 'Text input', 220, 36, boxed(({ h }) => Math.min(4, h / 2)), inset(10, 2), 'input, text field, textbox, form, field, entry', { defaultLabel: 'Placeholder', defaultStyle: hint }],
  ['wf-search', 'Search box', 240, 36, search, insetBy((box) => [box.h / 2 + 2 * glass(box) + 4, 2, box.h / 2]), 'search, find, query, magnifier, lookup, input', { defaultLabel: 'Search…', defaultStyle: hint }],
  ['wf-textarea', 'Text area', 240, 110, textarea, insetBy((box) => [10, 8, 10, grip(box)]), 'textarea, text area, multiline, comment box, message', { defaultLabel: 'Write something…', defaultStyle: { ...hint, vAlign: 'top' } }],
  labelled('wf-checkbox', 'Checkbox', checkbox, 1, 'checkbox, tick, check, option, agree', 'Option'),
  labelled('wf-radio', 'Radio button', radio, 1, 'radio, option, choice, select one', 'Choice'),
  labelled('wf-toggle', 'Toggle switch', toggle, 1.8, 'toggle, switch, on off, setting, enable', 'Setting', 150, 28),
  ['wf-select', 'Dropdown', 200, 36, select, insetBy((box) => [10, 2, arrowWidth(box) + 4]), 'dropdown, select, combo box, picker, menu', { defaultLabel: 'Select…', defaultStyle: left }],
  ['wf-dropdown-menu', 'Open menu', 180, 160, menu, insetBy(({ h }) => [10, 0, 10, 0.8 * h]), 'menu, context menu, dropdown list, options, popover', { defaultLabel: 'Menu item', defaultStyle: left }],
  ['wf-slider', 'Slider', 200, 24, lines(slider), noText, 'slider, range, volume, scrubber, knob', { outline: bounds, minH: 8 }],
  ['wf-progress', 'Progress bar', 220, 14, ({ w, h }) => [fill(rect(0, 0, w, h, h / 2)), solid(rect(0, 0, 0.6 * w, h, h / 2))], noText, 'progress, loading, bar, percent, completion', { minH: 4 }],
  ['wf-spinner', 'Loading spinner', 40, 40, lines(spinner), noText, 'spinner, loading, busy, wait, loader', { outline: (w, h) => ellipse(w / 2, h / 2, w / 2, h / 2), aspectLocked: true }],
  ['wf-badge', 'Badge', 56, 24, boxed(({ h }) => h / 2), insetBy(({ w }) => [Math.min(8, 0.15 * w), 1]), 'badge, pill, tag, count, notification, label', { defaultLabel: 'New', ...filled('#DC2626', 11) }],
  ['wf-chip', 'Chip', 100, 30, chip, insetBy(({ h }) => [h / 2, 2, h]), 'chip, tag, filter, token, removable, pill', { defaultLabel: 'Filter' }],
  ...WIREFRAME_CONTENT,
], 'wireframe, ui, mockup')
