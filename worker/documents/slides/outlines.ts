// Shapes of PowerPoint that a slide here has no shape for, as paths of SVG: arrows, chevrons, stars and those drawn by hand.
import { childOf, childrenOf, numberOf, type Xml } from '../package.ts'
import { calloutOf } from './callouts.ts'

interface Size {
  w: number
  h: number
}
type Points = readonly (readonly [x: number, y: number])[]
interface Form {
  /** Where its handles stand when the file says nothing, in hundred thousandths. */
  handles?: readonly number[]
  points: (size: Size, handles: readonly number[]) => Points
}

const short = ({ w, h }: Size) => Math.min(w, h)

/** Pointing to the right: `thick` of the height, with a head as long as `head` of the shorter side. */
function arrow({ w, h }: Size, [thick = 0, head = 0]: readonly number[]): Points {
  const neck = w - Math.min(w, Math.min(w, h) * head)
  const edge = (h * (1 - thick)) / 2
  return [
    [0, edge],
    [neck, edge],
    [neck, 0],
    [w, h / 2],
    [neck, h],
    [neck, h - edge],
    [0, h - edge],
  ]
}
function doubleArrow({ w, h }: Size, [thick = 0, head = 0]: readonly number[]): Points {
  const neck = Math.min(w / 2, Math.min(w, h) * head)
  const edge = (h * (1 - thick)) / 2
  const right: Points = [
    [w - neck, edge],
    [w - neck, 0],
    [w, h / 2],
    [w - neck, h],
    [w - neck, h - edge],
  ]
  return [...right, ...right.map(([x, y]) => [w - x, h - y] as const)]
}
const mirrored =
  (form: Form['points']): Form['points'] =>
  (size, handles) =>
    form(size, handles).map(([x, y]) => [size.w - x, y])
/** What points to the right points down. */
const downwards =
  (form: Form['points']): Form['points'] =>
  ({ w, h }, handles) =>
    form({ w: h, h: w }, handles).map(([x, y]) => [y, x])
const upwards =
  (form: Form['points']): Form['points'] =>
  (size, handles) =>
    downwards(form)(size, handles).map(([x, y]) => [x, size.h - y])

const star = (count: number, inner: number): Form => ({
  handles: [inner],
  points: ({ w, h }, [depth = 0]) =>
    Array.from({ length: 2 * count }, (_, at) => {
      const angle = (Math.PI * at) / count - Math.PI / 2
      const radius = at % 2 ? Math.min(1, depth * 2) : 1
      return [(w / 2) * (1 + radius * Math.cos(angle)), (h / 2) * (1 + radius * Math.sin(angle))] as const
    }),
})
const cut =
  (corners: (inset: number, size: Size) => Points): Form['points'] =>
  (size, [depth = 0]) =>
    corners(Math.min(size.w / 2, short(size) * depth), size)

const ARROW = { handles: [0.5, 0.5] }
const FORMS: Readonly<Record<string, Form>> = {
  rightArrow: { ...ARROW, points: arrow },
  leftArrow: { ...ARROW, points: mirrored(arrow) },
  downArrow: { ...ARROW, points: downwards(arrow) },
  upArrow: { ...ARROW, points: upwards(arrow) },
  leftRightArrow: { ...ARROW, points: doubleArrow },
  upDownArrow: { ...ARROW, points: downwards(doubleArrow) },
  chevron: {
    handles: [0.5],
    points: (size, [depth = 0]) => {
      const { w, h } = size
      const inset = Math.min(w, short(size) * depth)
      return [
        [0, 0],
        [w - inset, 0],
        [w, h / 2],
        [w - inset, h],
        [0, h],
        [inset, h / 2],
      ]
    },
  },
  homePlate: {
    handles: [0.5],
    points: (size, [depth = 0]) => {
      const { w, h } = size
      const neck = w - Math.min(w, short(size) * depth)
      return [
        [0, 0],
        [neck, 0],
        [w, h / 2],
        [neck, h],
        [0, h],
      ]
    },
  },
  diamond: {
    points: ({ w, h }) => [
      [0, h / 2],
      [w / 2, 0],
      [w, h / 2],
      [w / 2, h],
    ],
  },
  parallelogram: {
    handles: [0.25],
    points: cut((inset, { w, h }) => [
      [0, h],
      [inset, 0],
      [w, 0],
      [w - inset, h],
    ]),
  },
  trapezoid: {
    handles: [0.25],
    points: cut((inset, { w, h }) => [
      [0, h],
      [inset, 0],
      [w - inset, 0],
      [w, h],
    ]),
  },
  hexagon: {
    handles: [0.25],
    points: cut((inset, { w, h }) => [
      [0, h / 2],
      [inset, 0],
      [w - inset, 0],
      [w, h / 2],
      [w - inset, h],
      [inset, h],
    ]),
  },
  octagon: {
    handles: [0.29289],
    points: cut((inset, { w, h }) => [
      [0, inset],
      [inset, 0],
      [w - inset, 0],
      [w, inset],
      [w, h - inset],
      [w - inset, h],
      [inset, h],
      [0, h - inset],
    ]),
  },
  plus: {
    handles: [0.25],
    points: cut((a, { w, h }) => [
      [0, a],
      [a, a],
      [a, 0],
      [w - a, 0],
      [w - a, a],
      [w, a],
      [w, h - a],
      [w - a, h - a],
      [w - a, h],
      [a, h],
      [a, h - a],
      [0, h - a],
    ]),
  },
  pentagon: {
    points: ({ w, h }) => [
      [w / 2, 0],
      [w, 0.382 * h],
      [0.809 * w, h],
      [0.191 * w, h],
      [0, 0.382 * h],
    ],
  },
  star4: star(4, 0.125),
  star5: star(5, 0.19098),
  star6: star(6, 0.28868),
  star7: star(7, 0.34601),
  star8: star(8, 0.375),
  star10: star(10, 0.42533),
  star12: star(12, 0.375),
  star16: star(16, 0.375),
  star24: star(24, 0.375),
  star32: star(32, 0.375),
}
/** Near enough. */
const TWINS: Readonly<Record<string, string>> = {
  notchedRightArrow: 'rightArrow',
  stripedRightArrow: 'rightArrow',
  flowChartDecision: 'diamond',
  flowChartInputOutput: 'parallelogram',
  flowChartPreparation: 'hexagon',
  mathPlus: 'plus',
  irregularSeal1: 'star10',
  irregularSeal2: 'star12',
}

const digits = (value: number) => Number(value.toFixed(1))

/** The path in the shape's own box; none for what has no form here. */
export function outlineOf(properties: Xml | undefined, size: Size): string | undefined {
  const custom = childOf(properties, 'a:custGeom')
  if (custom) return drawnOutline(custom, size)
  const preset = childOf(properties, 'a:prstGeom')
  const name = preset?.attribs.prst ?? ''
  if (name === 'cloud' || name === 'cloudCallout') return cloud(size)
  const given = childrenOf(childOf(preset, 'a:avLst')).map(({ attribs }) => Number(/^val (-?\d+)$/.exec(attribs.fmla ?? '')?.[1]) / 100_000)
  const form = FORMS[TWINS[name] ?? name]
  if (!form) return calloutOf(name, size, given)
  const handles = (form.handles ?? []).map((usual, at) => (given[at] !== undefined && Number.isFinite(given[at]) ? given[at] : usual))
  return `M${form
    .points(size, handles)
    .map(([x, y]) => `${digits(x)} ${digits(y)}`)
    .join('L')}Z`
}

/** Lengths and angles are those of the path, which is stretched to the shape afterwards. */
interface Arc {
  rx: number
  ry: number
  /** In turns of 60,000 to the degree, clockwise from the right, as a ray from the middle meets the ellipse. */
  from: number
  swing: number
}
type Point = readonly [x: number, y: number]
interface Stretch {
  across: number
  down: number
}
const THIRD = 120 * 60_000

const written = ([x, y]: Point, { across, down }: Stretch) => `${digits(x * across)} ${digits(y * down)}`

/** From the point at which the last step ended. */
function arcFrom([x, y]: Point, { rx, ry, from, swing }: Arc, stretch: Stretch): { text: string; end: Point } {
  const onEllipse = (turn: number): Point => {
    const angle = ((turn / 60_000) * Math.PI) / 180
    const own = Math.atan2(rx * Math.sin(angle), ry * Math.cos(angle))
    return [rx * Math.cos(own), ry * Math.sin(own)]
  }
  const start = onEllipse(from)
  const pieces = Math.max(1, Math.ceil(Math.abs(swing) / THIRD))
  let end: Point = [x, y]
  let text = ''
  for (let at = 1; at <= pieces; at++) {
    const to = onEllipse(from + (swing * at) / pieces)
    end = [x + to[0] - start[0], y + to[1] - start[1]]
    text += `A${written([rx, ry], stretch)} 0 0 ${swing > 0 ? 1 : 0} ${written(end, stretch)}`
  }
  return { text, end }
}

const CLOUD_EDGE = 43_200
const CLOUD_START: Point = [3900, 14_370]
/** Width and height of each bulge, where it begins and how far it goes. */
const CLOUD: readonly (readonly [rx: number, ry: number, from: number, swing: number])[] = [
  [6753, 9190, -11_429_249, 7_426_832],
  [5333, 7267, -8_646_143, 5_396_714],
  [4365, 5945, -8_748_475, 5_983_381],
  [4857, 6595, -7_859_164, 7_034_504],
  [5333, 7273, -4_722_533, 6_541_615],
  [6775, 9220, -2_776_035, 7_816_140],
  [5785, 7867, 37_501, 6_842_000],
  [6752, 9215, 1_347_096, 6_910_353],
  [7720, 10_543, 3_974_558, 4_542_661],
  [4360, 5918, -16_496_525, 8_804_134],
  [4345, 5945, -14_809_710, 9_151_131],
]
function cloud({ w, h }: Size): string {
  const stretch = { across: w / CLOUD_EDGE, down: h / CLOUD_EDGE }
  let end = CLOUD_START
  let text = `M${written(end, stretch)}`
  for (const [rx, ry, from, swing] of CLOUD) {
    const arc = arcFrom(end, { rx, ry, from, swing }, stretch)
    end = arc.end
    text += arc.text
  }
  return `${text}Z`
}

const STEPS: Readonly<Record<string, string>> = { 'a:moveTo': 'M', 'a:lnTo': 'L', 'a:cubicBezTo': 'C', 'a:quadBezTo': 'Q' }

/** Each path has lengths of its own. One that reckons with formulas is not drawn. */
function drawnOutline(custom: Xml, { w, h }: Size): string | undefined {
  const paths = childrenOf(childOf(custom, 'a:pathLst')).map((path) => {
    const stretch = { across: w / (numberOf(path, 'w') || w), down: h / (numberOf(path, 'h') || h) }
    let end: Point = [0, 0]
    const steps = childrenOf(path).map((step) => {
      const read = (element: Xml, name: string) => numberOf(element, name) ?? Number.NaN
      if (step.name === 'a:close') return 'Z'
      if (step.name === 'a:arcTo') {
        const size = { rx: read(step, 'wR'), ry: read(step, 'hR') }
        const arc = arcFrom(end, { ...size, from: read(step, 'stAng'), swing: read(step, 'swAng') }, stretch)
        end = arc.end
        return arc.text
      }
      const points = childrenOf(step).map((point): Point => [read(point, 'x'), read(point, 'y')])
      end = points.at(-1) ?? end
      return (STEPS[step.name] ?? 'L') + points.map((point) => written(point, stretch)).join(' ')
    })
    return steps.join('')
  })
  const outline = paths.join('')
  return outline && !outline.includes('NaN') ? outline : undefined
}
