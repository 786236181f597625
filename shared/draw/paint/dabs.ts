// The marks that a brush leaves between two places of the pointer. All chance comes from the place itself: the same stroke always
// leaves the same marks.
import type { DrawPoint } from '../doc/types.ts'
import { clampNumber } from '../doc/values.ts'
import type { BrushSettings } from './brushes.ts'

export interface BrushDab {
  x: number
  y: number
  rx: number
  ry: number
  /** Degrees. */
  angle: number
  alpha: number
}
export interface StrokeSample extends DrawPoint {
  pressure: number
}

/** Wrapping around at 32 bits needs `Math.imul`: a plain product loses the low digits. */
export function hashNoise(x: number, y: number, seed: number): number {
  let hash = Math.imul(Math.round(x * 16) ^ Math.imul(Math.round(y * 16), 2654435761), 2246822507)
  hash = Math.imul(hash ^ (hash >>> 13) ^ Math.imul(seed + 1, 3266489909), 668265263)
  hash ^= hash >>> 16
  return (hash >>> 0) / 4294967296
}

const RADIANS = Math.PI / 180
const FAINTEST = 0.002

interface Step extends DrawPoint {
  /** Of the stroke, in degrees. */
  direction: number
  size: number
  flow: number
}

function bristleDabs(brush: BrushSettings, step: Step, at: DrawPoint, look: { angle: number; alpha: number }, dabs: BrushDab[]): void {
  const radius = Math.max(0.5, brush.size / 2)
  const middle = (brush.bristles - 1) / 2
  const across = (step.direction + 90) * RADIANS
  for (let hair = 0; hair < brush.bristles; hair++) {
    const noise = hashNoise(step.x + 13 * hair, step.y, 17 + hair)
    const off = ((hair - middle) / Math.max(1, middle)) * radius * brush.bristleSpread
    const r = Math.max(0.3, (radius / brush.bristles) * 1.5 * step.size * (0.6 + 0.8 * noise))
    const alpha = clampNumber(look.alpha * (0.55 + 0.6 * noise), 0, 1)
    dabs.push({ x: at.x + Math.cos(across) * off, y: at.y + Math.sin(across) * off, rx: r, ry: r, angle: look.angle, alpha })
  }
}

function stepDabs(brush: BrushSettings, step: Step, dabs: BrushDab[]): void {
  const { angleJitter, grain, jitter, roundness, shape, sizeJitter } = brush
  const { x, y, direction, size, flow } = step
  const radius = Math.max(0.5, brush.size / 2)
  const isSpray = shape === 'spray'
  const count = Math.max(1, Math.round(brush.scatter))
  for (let which = 0; which < count; which++) {
    const a = hashNoise(x, y, 3 * which + 1)
    const b = hashNoise(x, y, 3 * which + 2)
    const c = hashNoise(x, y, 3 * which + 3)
    const away = isSpray ? Math.sqrt(b) * radius : (b - 0.5) * 2 * radius * jitter
    const at = { x: x + Math.cos(a * 2 * Math.PI) * away, y: y + Math.sin(a * 2 * Math.PI) * away }
    const rx = isSpray ? Math.max(0.5, radius * 0.06 * (1 + 2 * c)) : Math.max(0.3, radius * size * (1 - sizeJitter * c))
    const tooth = grain > 0 ? 1 - grain * hashNoise(at.x, at.y, 7 + which) : 1
    const alpha = clampNumber(flow * tooth, 0, 1)
    if (alpha <= FAINTEST) continue
    const turn = angleJitter ? (hashNoise(x, y, 11 + which) - 0.5) * 2 * angleJitter : 0
    const angle = (brush.angleFollowsStroke ? direction : brush.angle) + turn
    if (shape === 'bristle' && brush.bristles > 1) {
      bristleDabs(brush, step, at, { angle, alpha }, dabs)
      continue
    }
    const isFlat = shape === 'chisel' || roundness < 1
    dabs.push({ ...at, rx, ry: isFlat ? Math.max(0.3, rx * roundness) : rx, angle, alpha })
  }
}

/** The start is left out: it was painted already. */
export function brushDabs(from: StrokeSample, to: StrokeSample, brush: BrushSettings): BrushDab[] {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  const radius = Math.max(0.5, brush.size / 2)
  const steps = Math.max(1, Math.ceil(length / Math.max(0.5, 2 * radius * Math.max(0.02, brush.spacing))))
  const direction = Math.atan2(to.y - from.y, to.x - from.x) / RADIANS
  const taper = brush.speedTaper > 0 ? 1 - Math.min(0.75, (length / (8 * radius)) * brush.speedTaper) : 1
  const dabs: BrushDab[] = []
  for (let at = 1; at <= steps; at++) {
    const part = at / steps
    const pressure = clampNumber(from.pressure + (to.pressure - from.pressure) * part, 0, 1)
    const size = (brush.pressureSize ? 0.35 + 0.65 * pressure : 1) * taper
    const flow = brush.flow * (brush.pressureFlow ? 0.25 + 0.75 * pressure : 1)
    stepDabs(brush, { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part, direction, size, flow }, dabs)
  }
  return dabs
}
export const dotDabs = (sample: StrokeSample, brush: BrushSettings): BrushDab[] =>
  brushDabs({ ...sample, x: sample.x - 0.01 }, sample, brush)
