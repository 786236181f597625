// The brushes for painted layers, each a flat record of settings.
import { INK } from '../doc/paints.ts'
import type { DrawBlend } from '../doc/types.ts'

export interface BrushSettings {
  id: string
  name: string
  blurb: string
  icon: string
  color: string
  /** Across, in units of the drawing. */
  size: number
  /** The strongest that a whole stroke can get. */
  opacity: number
  /** Of each dab. */
  flow: number
  /** The part of the radius that is painted at full colour. */
  hardness: number
  /** Between dabs, as a part of the size. */
  spacing: number
  shape: 'round' | 'chisel' | 'spray' | 'bristle'
  roundness: number
  /** Degrees, as the next two. */
  angle: number
  angleJitter: number
  angleFollowsStroke: boolean
  /** Dabs a step. */
  scatter: number
  jitter: number
  sizeJitter: number
  grain: number
  pressureSize: boolean
  pressureFlow: boolean
  speedTaper: number
  bristles: number
  bristleSpread: number
  blend: DrawBlend
}

const NEUTRAL: Omit<BrushSettings, 'id' | 'name' | 'blurb' | 'icon'> = {
  color: INK,
  size: 24,
  opacity: 1,
  flow: 1,
  hardness: 1,
  spacing: 0.1,
  shape: 'round',
  roundness: 1,
  angle: 0,
  angleJitter: 0,
  angleFollowsStroke: false,
  scatter: 1,
  jitter: 0,
  sizeJitter: 0,
  grain: 0,
  pressureSize: false,
  pressureFlow: false,
  speedTaper: 0,
  bristles: 1,
  bristleSpread: 0,
  blend: 'normal',
}
type Preset = Pick<BrushSettings, 'id' | 'name' | 'blurb' | 'icon'> & Partial<BrushSettings>
export const brushPreset = (preset: Preset): BrushSettings => ({ ...NEUTRAL, ...preset })
export const brushWithColour = (brush: BrushSettings, color = INK): BrushSettings => ({ ...brush, color })

const PRESETS: readonly Preset[] = [
  {
    id: 'round-hard',
    name: 'Hard round',
    blurb: 'A crisp, fully opaque round brush. The everyday mark.',
    icon: 'circle',
    hardness: 1,
    spacing: 0.1,
  },
  {
    id: 'round-soft',
    name: 'Soft round',
    blurb: 'A feathered round brush for blending, shading and glows.',
    icon: 'blur_on',
    hardness: 0.12,
    spacing: 0.06,
    flow: 0.85,
  },
  {
    id: 'airbrush',
    name: 'Airbrush',
    blurb: 'Very soft and low flow — colour builds up as you work over it.',
    icon: 'cloud',
    hardness: 0,
    spacing: 0.04,
    flow: 0.12,
    pressureFlow: true,
    size: 60,
    opacity: 0.85,
  },
  {
    id: 'pencil',
    name: 'Pencil',
    blurb: 'Hard, fine and grainy. For sketching and hatching.',
    icon: 'edit',
    hardness: 0.95,
    spacing: 0.07,
    size: 5,
    grain: 0.45,
    jitter: 0.12,
    pressureFlow: true,
    opacity: 0.9,
    blend: 'multiply',
  },
  {
    id: 'ink',
    name: 'Ink pen',
    blurb: 'Solid black-line work that tapers as the stroke speeds up.',
    icon: 'draw',
    hardness: 1,
    spacing: 0.05,
    size: 10,
    speedTaper: 0.55,
    pressureSize: true,
  },
  {
    id: 'calligraphy',
    name: 'Calligraphy',
    blurb: 'A flat nib held at an angle — the stroke swells and thins with direction.',
    icon: 'stylus_note',
    shape: 'chisel',
    hardness: 0.95,
    roundness: 0.16,
    angle: -40,
    spacing: 0.04,
    size: 28,
  },
  {
    id: 'marker',
    name: 'Marker',
    blurb: 'A flat chisel tip that darkens where strokes cross.',
    icon: 'ink_highlighter',
    shape: 'chisel',
    hardness: 0.8,
    roundness: 0.45,
    angle: -30,
    spacing: 0.05,
    size: 34,
    flow: 0.55,
    opacity: 0.75,
    blend: 'multiply',
    pressureSize: false,
  },
  {
    id: 'charcoal',
    name: 'Charcoal',
    blurb: 'Broken, scattered and dry. Good for tone and rough sketching.',
    icon: 'grain',
    hardness: 0.35,
    spacing: 0.1,
    size: 40,
    scatter: 4,
    jitter: 0.42,
    sizeJitter: 0.55,
    grain: 0.6,
    flow: 0.42,
    opacity: 0.9,
    blend: 'multiply',
  },
  {
    id: 'chalk',
    name: 'Chalk',
    blurb: 'Dusty and textured, with a soft edge that catches the tooth.',
    icon: 'texture',
    hardness: 0.5,
    spacing: 0.09,
    size: 30,
    scatter: 3,
    jitter: 0.3,
    sizeJitter: 0.4,
    grain: 0.5,
    flow: 0.5,
  },
  {
    id: 'spray',
    name: 'Spray',
    blurb: 'A cone of fine dots — stipple, texture and soft gradients.',
    icon: 'sprinkler',
    shape: 'spray',
    hardness: 0.9,
    spacing: 0.12,
    size: 70,
    scatter: 16,
    jitter: 1,
    sizeJitter: 0.6,
    flow: 0.3,
    opacity: 0.9,
  },
  {
    id: 'watercolour',
    name: 'Watercolour',
    blurb: 'Translucent washes that deepen where they overlap.',
    icon: 'water_drop',
    hardness: 0.05,
    spacing: 0.05,
    size: 64,
    flow: 0.1,
    sizeJitter: 0.25,
    jitter: 0.12,
    opacity: 0.7,
    blend: 'multiply',
    pressureFlow: true,
  },
  {
    id: 'oil',
    name: 'Oil bristle',
    blurb: 'A rake of bristles that leaves visible brush hair in the paint.',
    icon: 'brush',
    shape: 'bristle',
    hardness: 0.7,
    spacing: 0.035,
    size: 46,
    bristles: 9,
    bristleSpread: 0.9,
    flow: 0.55,
    grain: 0.25,
    angleFollowsStroke: true,
  },
]
export const BRUSH_PRESETS: readonly BrushSettings[] = PRESETS.map(brushPreset)
export const DEFAULT_BRUSH: BrushSettings = brushWithColour(BRUSH_PRESETS[0] as BrushSettings)
