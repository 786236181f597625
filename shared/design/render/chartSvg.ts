// A chart as a picture that needs nothing around it.
import type { SeriesChartType, SeriesData } from '../../charts/series.ts'
import { cutText } from '../../cutText.ts'
import { escapeHtml } from '../../printing/escapeHtml.ts'

export interface DrawnChart {
  type: SeriesChartType
  title?: string
  data: SeriesData
  stacked?: boolean
  straight?: boolean
}

/** Those of the window's `--series-…`: a chart keeps its colours on paper and in files. */
export const CHART_PALETTE = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444'] as const
const colorAt = (index: number) => CHART_PALETTE[index % CHART_PALETTE.length]

const MOST_KEYS = 6
const FONT = 'Inter, system-ui, sans-serif'
/** Of a name at an axis, on average, and how many of them it keeps at least. */
const LETTER_WIDTH = 6
const LEAST_LETTERS = 10
const cutName = (name: string, most: number) => (name.length > most ? `${cutText(name, most - 1).trimEnd()}…` : name)
const short = (value: number) => Number(value.toFixed(1))

interface Plot {
  left: number
  top: number
  width: number
  height: number
}

export function chartToSvg({ type, title, data, stacked = false, straight = false }: DrawnChart, width: number, height: number): string {
  const { categories } = data
  const series = data.series.map(({ name, values }) => ({
    name,
    values: categories.map((_, at) => (Number.isFinite(values[at]) ? (values[at] as number) : 0)),
  }))
  const head = title ? 22 : 0
  const plot: Plot = { left: 40, top: 8 + head, width: Math.max(1, width - 52), height: Math.max(1, height - 54 - head) }
  const isPiled = stacked && (type === 'bar' || type === 'area')
  /** Of the series below, where they are piled: what is less than nothing hangs from the line, in a pile of its own. */
  const base = (index: number, at: number, value: number) =>
    isPiled ? series.slice(0, index).reduce((sum, { values }) => sum + ((values[at] ?? 0) < 0 === value < 0 ? (values[at] ?? 0) : 0), 0) : 0
  const ends = series.flatMap(({ values }, index) => values.map((value, at) => base(index, at, value) + value))
  const lowest = Math.min(0, ...ends)
  const highest = Math.max(0, ...ends) || (lowest ? 0 : 1)
  const step = stepFor(lowest, highest)
  const steps = (length: number) => Math.ceil(length / step - 1e-9)
  const least = -steps(-lowest)
  const most = Math.max(steps(highest), least + 1)
  const bottom = plot.top + plot.height
  const yOf = (value: number) => short(bottom - ((value / step - least) / (most - least)) * plot.height)
  const zero = yOf(0)
  const slot = plot.width / Math.max(1, categories.length)
  const middle = (at: number) => short(plot.left + slot * (at + 0.5))
  const names = () => {
    const longest = categories.reduce((most, { length }) => Math.max(most, length), 1)
    // Where names would lie on each other, only every second or third stands there.
    const every = Math.ceil((Math.min(longest, LEAST_LETTERS) * LETTER_WIDTH) / slot)
    const room = Math.floor((slot * every) / LETTER_WIDTH)
    return categories.flatMap((name, at) => {
      const text = cutName(name, room)
      const isInside = every === 1 || middle(at) + (text.length * LETTER_WIDTH) / 2 <= width
      return at % every || !isInside ? [] : [word(middle(at), bottom + 14, text, 10, '#78716c', 'middle')]
    })
  }
  const bars = () => {
    const group = slot * 0.7
    const share = isPiled ? group : group / Math.max(1, series.length)
    return series.flatMap(({ values }, index) =>
      values.map((value, at) => {
        const from = base(index, at, value)
        const [one, other] = [yOf(from), yOf(from + value)]
        const x = plot.left + slot * at + (slot - group) / 2 + (isPiled ? 0 : share * index)
        const size = `width="${short(isPiled ? share : share * 0.9)}" height="${short(Math.abs(one - other))}"`
        return `<rect x="${short(x)}" y="${Math.min(one, other)}" ${size} fill="${colorAt(index)}"/>`
      }),
    )
  }
  const lines = () =>
    series.map(({ values }, index) => {
      const line = through(
        values.map((value, at) => [middle(at), yOf(base(index, at, value) + value)]),
        straight,
      )
      const below = values.map((value, at): Point => [middle(at), isPiled ? yOf(base(index, at, value)) : zero]).reverse()
      const ground = through(below, straight || !isPiled).replace('M', 'L')
      const area = type === 'area' ? `<path d="${line}${ground}Z" fill="${colorAt(index)}" fill-opacity="0.3"/>` : ''
      return `${area}<path d="${line}" fill="none" stroke="${colorAt(index)}" stroke-width="2"/>`
    })
  const dots = () =>
    series.flatMap(({ values }, index) =>
      values.map((value, at) => `<circle cx="${middle(at)}" cy="${yOf(value)}" r="3.5" fill="${colorAt(index)}"/>`),
    )
  const values = Array.from({ length: most - least + 1 }, (_, at) => (at + least) * step)
  /** Behind what is drawn. */
  const grid = () =>
    values.flatMap((value) => [
      ...(value ? [`<path d="M${plot.left} ${yOf(value)}H${plot.left + plot.width}" stroke="#e7e5e4"/>`] : []),
      word(plot.left - 5, yOf(value) + 3, shortNumber(value), 10, '#78716c', 'end'),
    ])
  const axes = () => [
    `<path d="M${plot.left} ${plot.top}V${bottom}M${plot.left} ${zero}H${plot.left + plot.width}" fill="none" stroke="#d6d3d1"/>`,
    ...names(),
  ]
  const drawn =
    type === 'pie'
      ? slices(series[0]?.values ?? [], plot)
      : [...grid(), ...(type === 'bar' ? bars() : type === 'scatter' ? dots() : lines()), ...axes()]
  // One series alone needs no name beside the title.
  const keys = type === 'pie' ? categories : series.length > 1 ? series.map(({ name }, at) => name || `Series ${at + 1}`) : []
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="${FONT}">`,
    `<rect width="${width}" height="${height}" fill="#ffffff"/>`,
    ...(title ? [word(width / 2, 16, title, 14, '#1c1917', 'middle', ' font-weight="600"')] : []),
    ...drawn,
    ...legend(keys, height),
    '</svg>',
  ].join('')
}

type Point = readonly [x: number, y: number]

/** The curve that the screen draws: it never rises above its points, nor falls below them. */
function through(points: readonly Point[], straight: boolean): string {
  const path = points.map(([x, y]) => `${x} ${y}`)
  if (straight || points.length < 3) return `M${path.join('L')}`
  const slopes = points.slice(1).map(([x, y], at) => {
    const [left = 0, above = 0] = points[at] ?? []
    return (y - above) / (x - left)
  })
  const tangents = points.map((_, at) => {
    const [before, after] = [slopes[at - 1], slopes[at]]
    if (before === undefined || after === undefined) return before ?? after ?? 0
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  for (const [at, slope] of slopes.entries()) {
    const [one = 0, other = 0] = [tangents[at], tangents[at + 1]]
    const steepness = slope ? Math.hypot(one / slope, other / slope) : 0
    if (!slope || steepness > 3) {
      tangents[at] = slope ? (3 * one) / steepness : 0
      tangents[at + 1] = slope ? (3 * other) / steepness : 0
    }
  }
  const pieces = points.slice(1).map(([x, y], at) => {
    const [left = 0, above = 0] = points[at] ?? []
    const third = (x - left) / 3
    const [one, other] = [above + third * (tangents[at] ?? 0), y - third * (tangents[at + 1] ?? 0)]
    return `C${short(left + third)} ${short(one)} ${short(x - third)} ${short(other)} ${x} ${y}`
  })
  return `M${path[0]}${pieces.join('')}`
}

const MOST_STEPS = 4
/** The next 1, 2 or 5 with zeros. */
function roundUp(raw: number): number {
  const power = 10 ** Math.floor(Math.log10(raw))
  return power * ([1, 2, 5, 10].find((factor) => factor * power >= raw * (1 - 1e-9)) ?? 10)
}
/** As on the screen: at most four steps lead from the least value to the largest. */
function stepFor(lowest: number, highest: number): number {
  const step = roundUp((highest - lowest) / MOST_STEPS)
  const steps = Math.ceil(highest / step) - Math.floor(lowest / step)
  return steps > MOST_STEPS ? roundUp((steps * step) / MOST_STEPS) : step
}
/** As narrow as the room beside the axis: 1200000 is "1.2M". */
function shortNumber(value: number): string {
  const [size, sign] = (
    [
      [1e9, 'B'],
      [1e6, 'M'],
      [1e4, 'K'],
    ] as const
  ).find(([from]) => Math.abs(value) >= from) ?? [1, '']
  return `${Number((value / (size === 1e4 ? 1e3 : size)).toPrecision(4))}${sign}`
}

const word = (x: number, y: number, text: string, size: number, color: string, anchor: 'start' | 'middle' | 'end', more = '') =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${color}" text-anchor="${anchor}"${more}>${escapeHtml(text)}</text>`

function slices(values: readonly number[], { left, top, width, height }: Plot): string[] {
  const parts = values.map((value) => Math.max(0, value))
  const total = parts.reduce((sum, part) => sum + part, 0) || 1
  const radius = Math.max(4, Math.min(width, height) / 2 - 4)
  const [x, y] = [left + width / 2, top + height / 2]
  const point = (angle: number) => `${short(x + radius * Math.cos(angle))} ${short(y + radius * Math.sin(angle))}`
  let angle = -Math.PI / 2
  return parts.map((part, index) => {
    const from = angle
    angle += (part / total) * 2 * Math.PI
    if (!part) return ''
    // An arc that ends where it begins is none.
    if (part === total) return `<circle cx="${short(x)}" cy="${short(y)}" r="${short(radius)}" fill="${colorAt(index)}"/>`
    const isLarge = angle - from > Math.PI ? 1 : 0
    return `<path d="M${short(x)} ${short(y)}L${point(from)}A${short(radius)} ${short(radius)} 0 ${isLarge} 1 ${point(angle)}Z" fill="${colorAt(index)}"/>`
  })
}

function legend(keys: readonly string[], height: number): string[] {
  let x = 40
  return keys.slice(0, MOST_KEYS).map((name, at) => {
    const text = cutName(name, 14)
    const own = `<rect x="${x}" y="${height - 20}" width="9" height="9" fill="${colorAt(at)}"/>${word(x + 12, height - 12, text, 10, '#57534e', 'start')}`
    x += 20 + 6 * text.length
    return own
  })
}
