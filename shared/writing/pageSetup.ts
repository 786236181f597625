// Paper, margins, and the lines at the head and foot of a document's pages.
import { isObject } from '../records/common.ts'

export interface PageMargins {
  top: number
  right: number
  bottom: number
  left: number
}
export interface RunningLine {
  text?: string
  showPageNumber?: boolean
}
export interface DocPageSetup {
  size: 'letter' | 'a4'
  orientation: 'portrait' | 'landscape'
  /** Inches. */
  margin: PageMargins
  header?: RunningLine
  footer?: RunningLine
}

export const WIDEST_MARGIN = 4
const SIDES = ['top', 'right', 'bottom', 'left'] as const
/** Inches, upright. The second is 210 by 297 millimetres. */
const PAPER = { letter: [8.5, 11], a4: [11906 / 1440, 16838 / 1440] } as const

export const defaultPageSetup = (): DocPageSetup => ({
  size: 'letter',
  orientation: 'portrait',
  margin: { top: 1, right: 1, bottom: 1, left: 1 },
})

export const clampMargin = (value: number): number => Math.min(WIDEST_MARGIN, Math.max(0, Math.round(value * 1000) / 1000))

function readLine(raw: unknown): RunningLine | null {
  const text = typeof raw === 'string' ? raw : isObject(raw) && typeof raw.text === 'string' ? raw.text : ''
  const line: RunningLine = {}
  const tidy = text.replace(/\s+/g, ' ').slice(0, 500)
  if (tidy.trim()) line.text = tidy
  if (isObject(raw) && raw.showPageNumber === true) line.showPageNumber = true
  return line.text || line.showPageNumber ? line : null
}

export function normalizePageSetup(raw: unknown): DocPageSetup {
  const setup = defaultPageSetup()
  if (!isObject(raw)) return setup
  if (raw.size === 'a4') setup.size = 'a4'
  if (raw.orientation === 'landscape') setup.orientation = 'landscape'
  const margin = isObject(raw.margin) ? raw.margin : {}
  for (const side of SIDES) {
    const value = margin[side]
    if (typeof value === 'number' && Number.isFinite(value)) setup.margin[side] = clampMargin(value)
  }
  for (const place of ['header', 'footer'] as const) {
    const line = readLine(raw[place])
    if (line) setup[place] = line
  }
  return setup
}

export interface PageGeometry {
  width: number
  height: number
  top: number
  right: number
  bottom: number
  left: number
  /** What is left of the height for text; never nothing. */
  textHeight: number
}

export const PIXELS_PER_INCH = 96
export const PAGE_GAP = 24

/** Screen pixels. */
export function pageGeometry({ size, orientation }: DocPageSetup, margin: PageMargins): PageGeometry {
  const [short, long] = PAPER[size]
  const [width, height] = (orientation === 'landscape' ? [long, short] : [short, long]).map((inches) =>
    Math.round(inches * PIXELS_PER_INCH),
  )
  const [top = 0, right = 0, bottom = 0, left = 0] = SIDES.map((side) => margin[side] * PIXELS_PER_INCH)
  const whole = { width: width ?? 0, height: height ?? 0 }
  return { ...whole, top, right, bottom, left, textHeight: Math.max(1, whole.height - top - bottom) }
}

export const MARGIN_PRESETS: readonly { id: string; label: string; margin: PageMargins }[] = [
  { id: 'normal', label: 'Normal', margin: { top: 1, right: 1, bottom: 1, left: 1 } },
  { id: 'narrow', label: 'Narrow', margin: { top: 0.5, right: 0.5, bottom: 0.5, left: 0.5 } },
  { id: 'moderate', label: 'Moderate', margin: { top: 1, right: 0.75, bottom: 1, left: 0.75 } },
  { id: 'wide', label: 'Wide', margin: { top: 1, right: 2, bottom: 1, left: 2 } },
]

export const sameMargins = (a: PageMargins, b: PageMargins): boolean => SIDES.every((side) => Math.abs(a[side] - b[side]) < 0.001)
