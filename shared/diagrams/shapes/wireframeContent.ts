// What a mock-up is filled with: content, navigation, media and data. Most have no room for a label.
import { path } from '../numbers.ts'
import {
  at,
  type Box,
  bounds,
  circle,
  type Draw,
  type Extra,
  ellipse,
  ellipseRev,
  fill,
  fitInto,
  frac,
  inset,
  insetBy,
  line,
  lines,
  noText,
  open,
  PORTS_THIRDS,
  type Point,
  place,
  poly,
  type Row,
  rect,
  shade,
  solid,
  star,
  stroke,
  wedge,
} from './kit.ts'
import { ACCENT, chevronDown, chevronRight, small, textLines } from './wireframeParts.ts'

const range = (count: number) => Array.from({ length: count }, (_, i) => i)
const each = (count: number, draw: (i: number) => string) => range(count).map(draw).join(' ')
const across = (w: number, y: number) => line(0, y, w, y)
/**
 * Takes width and height, not a box, because the circular progress shape also passes it as its
 * `outline`, in the same form as `bounds`.
 */
const whole = (w: number, h: number) => ellipse(w / 2, h / 2, w / 2, h / 2)

const image: Draw = ({ w, h }) => [fill(bounds(w, h)), stroke(`${line(0, 0, w, h)} ${line(w, 0, 0, h)}`)]
/**
 * The shoulders are two curves between the same end points. A quadratic curve like these reaches
 * only half way to its control point, so the upper one peaks at 0.67 of the height, clear of the
 * head that ends at 0.55, and the lower one reaches 0.92, still inside the disc.
 */
const avatar: Draw = ({ w, h }) => [
  fill(whole(w, h)),
  shade`${ellipse(w / 2, 0.38 * h, 0.17 * w, 0.17 * h)} M${0.2 * w},${0.84 * h} Q${0.5 * w},${0.5 * h} ${0.8 * w},${0.84 * h} Q${0.5 * w},${h} ${0.2 * w},${0.84 * h} Z`,
]
const card: Draw = (box) => {
  // The picture takes the upper 0.45 of the height. The row's label inset repeats that factor and
  // adds 8: at a height of 260 the picture ends at 117 and the title starts at 125. Change both
  // together.
  const [{ w, h }, ih] = [box, 0.45 * box.h]
  return [fill(rect(0, 0, w, h, small(box, 8, 0.05))), stroke(`${across(w, ih)} ${line(0, 0, w, ih)} ${line(w, 0, 0, ih)}`)]
}
/**
 * The drawing and the label's left inset both call this, so they move together. At 360 by 52 the
 * bar is 5 and the radius 11.44, so the centre is 5 + 8 + 11.44 = 24.44 and the text starts 8 past
 * the rim, at 43.88.
 */
const alertIcon = ({ w, h }: Box): [cx: number, r: number, bar: number] => {
  const [bar, r] = [Math.min(5, 0.03 * w), Math.min(0.22 * h, 0.05 * w)]
  return [bar + Math.min(8, 0.04 * w) + r, r, bar]
}
const alert: Draw = (box) => {
  const [{ w, h }, [cx, r, bar]] = [box, alertIcon(box)]
  const cy = h / 2
  const icon = [circle(cx, cy, r), line(cx, cy - 0.1 * r, cx, cy + 0.5 * r), line(cx, cy - 0.5 * r, cx, cy - 0.35 * r)]
  return [fill(rect(0, 0, w, h, Math.min(6, 0.2 * h))), shade(rect(0, 0, bar, h)), stroke(icon.join(' '))]
}
const tooltip: Draw = ({ w, h }) => {
  const [b, t] = [0.78 * h, Math.min(8, 0.08 * w)]
  // The corner radius may not exceed half the body's height or a quarter of the width. As the
  // tail's half width `t` is at most 0.08 of the width, the lower edge keeps a straight piece on
  // both sides of the tail: on the right it spans at least 0.58 to 0.75 of the width.
  const k = Math.min(6, b / 2, w / 4)
  const turn = path`A${k},${k} 0 0 1`
  return fill`M${k},0 H${w - k} ${turn} ${w},${k} V${b - k} ${turn} ${w - k},${b} H${w / 2 + t} L${w / 2},${h} L${w / 2 - t},${b} H${k} ${turn} 0,${b - k} V${k} ${turn} ${k},0 Z`
}
const list: Draw = (box) => {
  const { w, h } = box
  const rh = h / 4
  const r = Math.min(0.12 * rh, 0.03 * w)
  // At 240 by 160 the rows are 40 high and `r` is 4.8, so bullets are centred at 14.4 and these
  // lines run from 28.8 to 224. Measuring the left side in `r` keeps bullet and text apart when
  // the shape is scaled.
  const texts = each(4, (i) => line(6 * r, rh * (i + 0.5), w - Math.min(16, 0.1 * w), rh * (i + 0.5)))
  return [
    fill(rect(0, 0, w, h, small(box, 6, 0.03))),
    solid(each(4, (i) => circle(3 * r, rh * (i + 0.5), r))),
    stroke(`${texts} ${each(3, (i) => across(w, rh * (i + 1)))}`),
  ]
}
const table: Draw = ({ w, h }) => [
  fill(bounds(w, h)),
  shade(rect(0, 0, w, h / 5)),
  stroke(`${each(4, (i) => across(w, (h * (i + 1)) / 5))} ${each(2, (c) => line((w * (c + 1)) / 3, 0, (w * (c + 1)) / 3, h))}`),
]
const accordion: Draw = (box) => {
  const { w, h } = box
  const rh = h / 3
  const arrows = each(3, (i) => chevronDown(w - Math.min(rh, w) / 2, rh * (i + 0.5), Math.min(0.12 * rh, 0.03 * w)))
  return [fill(rect(0, 0, w, h, small(box, 6, 0.03))), stroke(`${across(w, rh)} ${across(w, 2 * rh)} ${arrows}`)]
}

const logo = ({ w, h }: Box): [x: number, r: number] => [Math.min(16, 0.03 * w), Math.min(0.25 * h, 0.04 * w)]
const navbar: Draw = (box) => {
  const [{ w, h }, [x, r]] = [box, logo(box)]
  const item = Math.min(56, 0.1 * w)
  // Items are laid from the right edge inwards with a step of 1.3 items. At 640 wide an item is
  // 56, the first runs from 568 to 624 and the fourth starts at 349.6, while the label's place
  // ends at 52 + 192 = 244.
  const items = each(4, (i) => line(w - x - 1.3 * item * i - item, h / 2, w - x - 1.3 * item * i, h / 2))
  return [fill(bounds(w, h)), shade(circle(x + r, h / 2, r)), stroke(items)]
}
const tabLine = ({ h }: Box) => Math.min(3, 0.1 * h)
const tabs: Draw = (box) => {
  const [{ w, h }, ul] = [box, tabLine(box)]
  return [
    fill(bounds(w, h)),
    stroke(each(2, (i) => line((w * (i + 1)) / 3, 0.25 * h, (w * (i + 1)) / 3, 0.75 * h))),
    solid(rect(0, h - ul, w / 3, ul)),
  ]
}
const breadcrumb: Draw = ({ w, h }) => {
  const [seg, y] = [w / 3, h / 2]
  const s = Math.min(0.2 * h, 0.05 * seg)
  // Start and end of the lines, in thirds of the width. The first starts at 0.62 to leave room for
  // the label, and the gaps from 0.94 to 1.08 and from 1.86 to 2.08 hold the two arrows, at 0.98
  // and 1.96.
  const crumbs = [
    [0.62, 0.94],
    [1.08, 1.86],
    [2.08, 2.8],
  ].map(([from = 0, to = 0]) => line(from * seg, y, to * seg, y))
  return stroke([...crumbs, chevronRight(0.98 * seg, y, s), chevronRight(1.96 * seg, y, s)].join(' '))
}
const pagination: Draw = ({ w, h }) => {
  // Five squares of at most 0.16 of the width take up no more than 0.8 of it, so gaps remain in a
  // narrow box. At 220 by 32 the side is 32 and the squares start 47 apart, the last one at 188,
  // ending right at the edge.
  const s = Math.min(h, 0.16 * w)
  const page = (i: number) => rect((i * (w - s)) / 4, (h - s) / 2, s, s, 0.15 * s)
  return [solid(page(0)), stroke(each(4, (i) => page(i + 1)))]
}
const stepper: Draw = ({ w, h }) => {
  // With `r` at most a twelfth of the width, the four circles cover no more than two thirds of it
  // and the connecting lines keep a positive length. At 300 by 32 the centres are 16, 105.33,
  // 194.67 and 284, and a line is 57.33 long.
  const r = Math.min(h / 2, w / 12)
  const cx = (i: number) => r + (i * (w - 2 * r)) / 3
  return [
    solid(circle(cx(0), h / 2, r)),
    stroke(`${each(3, (i) => circle(cx(i + 1), h / 2, r))} ${each(3, (i) => line(cx(i) + r, h / 2, cx(i + 1) - r, h / 2))}`),
  ]
}
const sidebarTop = ({ h }: Box) => Math.min(56, 0.12 * h)
const sidebar: Draw = (box) => {
  const [{ w, h }, top] = [box, sidebarTop(box)]
  const item = Math.min(36, 0.08 * h)
  const heights = range(6).map((i) => top + item * (i + 0.5))
  const items = heights.filter((cy) => cy < h - 4).map((cy) => line(Math.min(20, 0.1 * w), cy, 0.7 * w, cy))
  return [fill(bounds(w, h)), shade(rect(0, top, w, Math.min(item, Math.max(0, h - top)))), stroke([across(w, top), ...items].join(' '))]
}
const hamburger: Draw = ({ w, h }) => stroke([0.28, 0.5, 0.72].map((f) => line(0.15 * w, f * h, 0.85 * w, f * h)).join(' '))
const footer: Draw = ({ w, h }) => [
  fill(bounds(w, h)),
  stroke(each(3, (c) => textLines((w / 4) * (c + 0.7), 0.2 * h, 0.15 * w, 0.6 * h, 4, 0.7))),
]

const video: Draw = (box) => {
  const { w, h, m } = box
  const [s, bar, edge] = [0.14 * m, h - Math.min(14, 0.1 * h), Math.min(12, 0.04 * w)]
  return [
    fill(rect(0, 0, w, h, small(box, 6, 0.03))),
    solid(
      poly([
        [w / 2 - 0.6 * s, 0.45 * h - s],
        [w / 2 + s, 0.45 * h],
        [w / 2 - 0.6 * s, 0.45 * h + s],
      ]),
    ),
    stroke(line(edge, bar, w - edge, bar)),
    solid(circle(0.35 * w, bar, Math.min(4, 0.03 * h))),
  ]
}
/**
 * The pin goes from its tip up the left side, over the top and back. Its large-arc flag is 1
 * because the two side points are 1.4 `p` apart on a circle of radius 0.8 `p`; with 0 the head
 * would be a shallow cap, not a round one.
 */
const map: Draw = ({ w, h, m }) => {
  const [p, x, y] = [0.12 * m, 0.6 * w, 0.42 * h]
  return [
    fill(bounds(w, h)),
    stroke`M0,${0.7 * h} Q${0.4 * w},${0.5 * h} ${w},${0.8 * h} M${0.3 * w},0 Q${0.45 * w},${0.5 * h} ${0.25 * w},${h} ${line(0.7 * w, 0, 0.85 * w, h)}`,
    solid`M${x},${y + 1.4 * p} L${x - 0.7 * p},${y + 0.3 * p} A${0.8 * p},${0.8 * p} 0 1 1 ${x + 0.7 * p},${y + 0.3 * p} Z`,
  ]
}
const monthTop = ({ h }: Box) => Math.min(36, 0.18 * h)
const calendar: Draw = (box) => {
  const [{ w, h }, top] = [box, monthTop(box)]
  const days = each(6, (c) => line((w * (c + 1)) / 7, top, (w * (c + 1)) / 7, h))
  const weeks = each(4, (i) => across(w, top + ((h - top) * (i + 1)) / 5))
  return [fill(rect(0, 0, w, h, small(box, 6, 0.03))), shade(rect(0, 0, w, top)), stroke(`${across(w, top)} ${days} ${weeks}`)]
}
const chartMargin = ({ w, h }: Box) => Math.min(16, 0.08 * w, 0.1 * h)
const axes = ({ w, h }: Box, m: number) =>
  open([
    [m, m],
    [m, h - m],
    [w - m, h - m],
  ])
const barChart: Draw = (box) => {
  const [{ w, h }, m] = [box, chartMargin(box)]
  // The plot's width is cut into eighths: a lead of 0.4, five bars of one part and a step of 1.6
  // end at 7.8. At 280 by 180 the margin is 16 and a bar is 31 wide; the 0.9 bar is 133.2 high. A
  // bar's y is counted up from the lower axis, as y grows downwards.
  const bw = (w - 2 * m) / 8
  const bars = [0.45, 0.75, 0.55, 0.9, 0.65].map((f, i) => rect(m + 0.4 * bw + 1.6 * bw * i, h - m - f * (h - 2 * m), bw, f * (h - 2 * m)))
  return [fill(bounds(w, h)), shade(bars.join(' ')), stroke(axes(box, m))]
}
const lineChart: Draw = (box) => {
  const [{ w, h }, m] = [box, chartMargin(box)]
  // Here the fractions count from the top, the reverse of the bars, so going from 0.7 to 0.1 is a
  // rising line: from (16, 119.6) to (264, 30.8) at 280 by 180. Six points make five steps, hence
  // the division by 5.
  const points = [0.7, 0.45, 0.55, 0.25, 0.35, 0.1].map((f, i): Point => [m + ((w - 2 * m) * i) / 5, m + (h - 2 * m) * f])
  return [fill(bounds(w, h)), stroke(`${axes(box, m)} ${open(points)}`)]
}
const pieChart: Draw = ({ w, h }) => [
  fill(whole(w, h)),
  shade(wedge(w / 2, h / 2, w / 2, h / 2, -90, 40)),
  stroke(line(w / 2, h / 2, w / 2, 0)),
]
const unitStar = fitInto(1, 1, star(1, 1, 5, 0.45))
const rating: Draw = ({ w, h }) => {
  // Five stars of at most `w / 5.5` leave a little room between them. At 130 by 24 a star is about
  // 23.6 wide and the step about 26.6. `unitStar` is made once on load and placed anew for each
  // star.
  const s = Math.min(h, w / 5.5)
  const stars = range(5).map((i) => poly(place(unitStar, (i * (w - s)) / 4, (h - s) / 2, s)))
  return [solid(stars.slice(0, 3).join(' ')), stroke(stars.slice(3).join(' '))]
}
const dropZone: Draw = (box) => {
  const [{ w, h }, s, cx, cy] = [box, 0.12 * box.m, box.w / 2, 0.38 * box.h]
  return [
    fill(rect(0, 0, w, h, small(box, 8, 0.04))),
    stroke(
      `${open([
        [cx - s, cy],
        [cx, cy - s],
        [cx + s, cy],
      ])} ${line(cx, cy - s, cx, cy + s)}`,
    ),
  ]
}
/**
 * The inner ellipse runs against the outer one, so the nonzero fill rule leaves a hole; with both
 * the same way the disc would be full. The solid arc covers three quarters, clockwise from the top
 * to the left, which fits the default label of 75%. It is fixed: another label does not move it.
 */
const ring: Draw = ({ w, h }) => [
  fill(`${whole(w, h)} ${ellipseRev(w / 2, h / 2, 0.36 * w, 0.36 * h)}`),
  solid`M${w / 2},0 A${w / 2},${h / 2} 0 1 1 0,${h / 2} L${0.14 * w},${h / 2} A${0.36 * w},${0.36 * h} 0 1 0 ${w / 2},${0.14 * h} Z`,
]

const left = { textAlign: 'left' } as const
const outline = bounds
const third: Extra = { ports: PORTS_THIRDS }
const locked: Extra = { aspectLocked: true }
/** Only the label shows. */
const nothing = lines(() => [])

// biome-ignore format: one shape a row
export const WIREFRAME_CONTENT: Row[] = [
  ['wf-image', 'Image placeholder', 200, 140, image, noText, 'image, picture, photo, placeholder, media, graphic'],
  ['wf-avatar', 'Avatar', 48, 48, avatar, noText, 'avatar, profile, user, photo, account, person', locked],
  ['wf-card', 'Card', 240, 260, card, insetBy(({ h }) => [12, 0.45 * h + 8, 12, 8]), 'card, tile, product card, article, panel', { ...third, container: true, minW: 40, minH: 40, defaultLabel: 'Card title', defaultStyle: { ...left, vAlign: 'top', bold: true } }],
  ['wf-alert', 'Alert banner', 360, 52, alert, insetBy((box) => [alertIcon(box)[0] + alertIcon(box)[1] + 8, 2, 8]), 'alert, banner, notice, warning, info, toast, message', { defaultLabel: 'Heads up: something happened.', color: '#D97706', defaultStyle: { ...left, fill: '#FEF3C7', textColor: '#1c1917' } }],
  ['wf-tooltip', 'Tooltip', 150, 48, tooltip, insetBy(({ h }) => [8, 2, 8, 0.22 * h + 2]), 'tooltip, hint, popover, help, hover', { defaultLabel: 'Tooltip', defaultStyle: { fill: '#111827', stroke: '#111827', textColor: '#FFFFFF', fontSize: 11 } }],
  ['wf-heading', 'Heading', 240, 40, nothing, inset(0), 'heading, title, h1, headline, text', { special: 'text', outline, defaultLabel: 'Heading', defaultStyle: { bold: true, fontSize: 24, ...left } }],
  ['wf-paragraph', 'Paragraph lines', 240, 90, lines(({ w, h }) => stroke(textLines(0, 0, w, h, 5, 0.55))), noText, 'paragraph, text, lorem ipsum, body copy, lines, placeholder text', { outline }],
  ['wf-link', 'Link', 120, 24, nothing, inset(0), 'link, hyperlink, anchor, url, text', { special: 'text', outline, defaultLabel: 'Link text', defaultStyle: { underline: true, textColor: ACCENT, ...left } }],
  ['wf-list', 'List', 240, 160, list, noText, 'list, items, rows, bullets, feed, list view', third],
  ['wf-table', 'Table placeholder', 360, 180, table, noText, 'table, data grid, grid, rows, spreadsheet', third],
  ['wf-accordion', 'Accordion', 280, 150, accordion, insetBy(({ h }) => [12, 0, h / 3, (2 * h) / 3]), 'accordion, collapse, expand, faq, disclosure', { defaultLabel: 'Section', defaultStyle: left }],
  ['wf-navbar', 'Navigation bar', 640, 56, navbar, at((box) => [logo(box)[0] + 2 * logo(box)[1] + 8, 0, 0.3 * box.w, box.h]), 'navbar, navigation, header, top bar, menu bar, app bar', { ...third, defaultLabel: 'Brand', defaultStyle: { ...left, bold: true } }],
  ['wf-tabs', 'Tabs', 360, 40, tabs, at((box) => [0, 0, box.w / 3, box.h - tabLine(box)]), 'tabs, tab bar, segmented, navigation, sections', { defaultLabel: 'Tab one' }],
  ['wf-breadcrumb', 'Breadcrumb', 280, 24, lines(breadcrumb), frac(0, 0, 0.8, 0), 'breadcrumb, path, trail, navigation, hierarchy', { outline, defaultLabel: 'Home', defaultStyle: left }],
  ['wf-pagination', 'Pagination', 220, 32, lines(pagination), noText, 'pagination, pager, pages, next, previous', { outline }],
  ['wf-stepper', 'Stepper', 300, 32, lines(stepper), noText, 'stepper, steps, wizard, progress, onboarding', { outline }],
  ['wf-sidebar', 'Sidebar', 220, 480, sidebar, at((box) => [12, 0, box.w - 24, sidebarTop(box)]), 'sidebar, side nav, drawer, navigation, menu, rail', { ...third, container: true, minW: 30, minH: 60, defaultLabel: 'App', defaultStyle: { ...left, bold: true } }],
  ['wf-hamburger', 'Hamburger menu', 32, 32, lines(hamburger), noText, 'hamburger, menu, three lines, nav toggle, drawer', { ...locked, outline }],
  ['wf-footer', 'Footer', 640, 120, footer, at(({ w, h }) => [Math.min(16, 0.03 * w), 0, 0.15 * w, h]), 'footer, site footer, bottom, links, copyright', { ...third, defaultLabel: '© Company', defaultStyle: left }],
  ['wf-divider', 'Divider', 240, 12, lines(({ w, h }) => stroke(across(w, h / 2))), noText, 'divider, separator, rule, hr, line', { outline, minH: 4 }],
  ['wf-video', 'Video player', 320, 190, video, noText, 'video, player, media, play, movie, embed'],
  ['wf-map', 'Map placeholder', 300, 200, map, noText, 'map, location, pin, geography, directions, embed'],
  ['wf-calendar', 'Calendar', 280, 240, calendar, at((box) => [8, 0, box.w - 16, monthTop(box)]), 'calendar, date picker, month, schedule, dates', { ...third, defaultLabel: 'October' }],
  ['wf-chart-bar', 'Bar chart placeholder', 280, 180, barChart, noText, 'chart, bar chart, graph, analytics, dashboard, columns'],
  ['wf-chart-line', 'Line chart placeholder', 280, 180, lineChart, noText, 'chart, line chart, trend, graph, analytics, time series'],
  ['wf-chart-pie', 'Pie chart placeholder', 160, 160, pieChart, noText, 'chart, pie chart, donut, share, breakdown, analytics', locked],
  ['wf-rating', 'Star rating', 130, 24, lines(rating), noText, 'rating, stars, review, score, feedback', { outline, minH: 8 }],
  ['wf-file-upload', 'File drop zone', 280, 140, dropZone, at(({ w, h }) => [8, 0.58 * h, w - 16, 0.34 * h]), 'upload, file, drop zone, drag and drop, attachment', { defaultLabel: 'Drop files here', defaultStyle: { strokeDash: 'dashed' } }],
  ['wf-scrollbar', 'Scrollbar', 14, 200, ({ w, h }) => [fill(rect(0, 0, w, h, w / 2)), solid(rect(0.2 * w, 0.1 * h, 0.6 * w, 0.3 * h, 0.3 * w))], noText, 'scrollbar, scroll, overflow', { minW: 4 }],
  ['wf-donut-progress', 'Circular progress', 64, 64, ring, frac(0.2, 0.3), 'progress, ring, gauge, circular, percent, kpi', { ...locked, outline: whole, defaultLabel: '75%' }],
]
