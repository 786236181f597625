// How a figure is moving: the newest reading against the one before it.
export interface Trend {
  direction: 'up' | 'down' | 'flat'
  /** Without a sign; 0 also where the reading before was nothing. */
  percent: number
}

export function measureTrend(points: readonly number[]): Trend | null {
  const [before, now] = points.slice(-2)
  if (before === undefined || now === undefined) return null
  const direction = now > before ? 'up' : now < before ? 'down' : 'flat'
  return { direction, percent: before === 0 ? 0 : Math.abs(((now - before) / before) * 100) }
}

export function trendText({ direction, percent }: Trend, digits: number): string {
  return percent === 0 && direction !== 'flat' ? '—' : `${percent.toFixed(digits)}%`
}

/** A line through the values, as high as its room; even values lie in the middle. */
export function sparklinePath(values: readonly number[], width: number, height: number, margin: number): string {
  if (values.length < 2) return ''
  const [least, most] = values.reduce(([low, high], value) => [Math.min(low, value), Math.max(high, value)], [Infinity, -Infinity])
  const room = height - 2 * margin
  const place = (value: number) => (most > least ? margin + room * (1 - (value - least) / (most - least)) : height / 2)
  const step = (width - 2 * margin) / (values.length - 1)
  return values.map((value, at) => `${at ? 'L' : 'M'}${round(margin + at * step)} ${round(place(value))}`).join('')
}
const round = (value: number) => Math.round(value * 100) / 100

export const formatTypedFigure = (value: number): string => value.toLocaleString(undefined, { maximumFractionDigits: 2 })
