// Freehand strokes in the pad's own pixels, whatever the zoom of the desk.
import { getStroke } from 'perfect-freehand'
import { escapeHtml } from '../../../../shared/printing/escapeHtml.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export type Point = [x: number, y: number, pressure: number]
export interface Stroke {
  points: Point[]
  color: string
  size: number
}
export interface ScratchpadContent {
  strokes: Stroke[]
}

const isPoint = (value: unknown): value is Point => Array.isArray(value) && value.length >= 2 && value.every(Number.isFinite)

export function readScratchpad(content: string): ScratchpadContent {
  const stored = parseJson(content)
  const strokes = isObject(stored) && Array.isArray(stored.strokes) ? stored.strokes : []
  return {
    strokes: strokes.flatMap((stroke: unknown) => {
      if (!isObject(stroke) || !Array.isArray(stroke.points)) return []
      const { points, color, size } = stroke
      return [{ points: points.filter(isPoint), color: String(color), size: Number(size) || 4 }]
    }),
  }
}

const REACH = 14
/** Without the strokes that pass there; the same list when none does. */
export function eraseAt(strokes: Stroke[], x: number, y: number): Stroke[] {
  const left = strokes.filter(({ points, size }) => !points.some(([px, py]) => Math.hypot(px - x, py - y) < REACH + size))
  return left.length === strokes.length ? strokes : left
}

/** The filled outline of a stroke, which ends where the pen is. */
export function outlineOf({ points, size }: Pick<Stroke, 'points' | 'size'>): string {
  const edge = getStroke(points, { size: size * 1.6, thinning: 0.5, smoothing: 0.5, streamline: 0.4, last: true }) as [number, number][]
  const [first] = edge
  if (!first) return ''
  const at = (value: number) => value.toFixed(1)
  const curves = edge.map(([x, y], index) => {
    const [nextX, nextY] = edge[(index + 1) % edge.length] ?? first
    return `${at(x)} ${at(y)} ${at((x + nextX) / 2)} ${at((y + nextY) / 2)}`
  })
  return `M${at(first[0])} ${at(first[1])}Q${curves.join(' ')}Z`
}

/** As far to the right and down as there are lines. */
export function extentOf(strokes: readonly Stroke[]): { width: number; height: number } {
  let [width, height] = [0, 0]
  for (const { points } of strokes) {
    for (const [x, y] of points) {
      width = Math.max(width, Math.ceil(x))
      height = Math.max(height, Math.ceil(y))
    }
  }
  return { width, height }
}

const MARGIN = 10

/** As wide as the pad and as high as what is drawn, for where it can't be shown live; null while nothing is. */
export function sketchToSvg(content: string, padWidth: number): string | null {
  const { strokes } = readScratchpad(content)
  if (!strokes.some(({ points }) => points.length)) return null
  const extent = extentOf(strokes)
  const width = Math.max(Math.round(padWidth) || 0, extent.width + MARGIN)
  const height = extent.height + MARGIN
  const paths = strokes.map((stroke) => `<path d="${outlineOf(stroke)}" fill="${escapeHtml(stroke.color)}"/>`)
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${paths.join('')}</svg>`
}
