// Colours that follow from the brand kit: grounds, what can be read on them, and quiet decoration.
import { contrastRatio, mixColours, readableTextOn, readColour } from '../../colours.ts'
import type { BrandKit } from '../../records/document.ts'
import type { Fill } from '../../slides/types.ts'

export type BrandMode = 'brand' | 'dark' | 'light'
export interface BrandPalette {
  mode: BrandMode
  background: Fill
  /** To be read on the background. */
  onBg: string
  accent: string
  accentSolid: string
  bodyColor: string
  /** For large shapes behind everything else. */
  decor: string
}

export const NIGHT = '#0b1220'
export const SOFT_INK = '#44403c'

/** Above 0 toward white, below toward black. */
export const shade = (color: string, share: number): string => mixColours(color, share > 0 ? '#ffffff' : '#000000', Math.abs(share))

export function fade(color: string, opacity: number): string {
  const channels = readColour(color)
  return channels ? `rgba(${channels.join(', ')}, ${opacity})` : color
}

export const gradient = (color: string, color2: string, angle: number): Fill => ({ type: 'gradient', color, color2, angle })
export const solid = (color: string): Fill => ({ type: 'solid', color })

/** The ground that most templates of the brand share. */
export const brandGround = ({ colorPrimary }: BrandKit): Fill => gradient(shade(colorPrimary, 0.06), shade(colorPrimary, -0.3), 145)

/** Two colours closer to each other than that run into one; an accent has to stand out by the second. */
const [MOST_IN_GRADIENT, LEAST_OF_ACCENT] = [3, 2.2]

/** A dark brand on a dark ground, or a pale one on white, is moved until it can be seen. */
function accentOn(ground: string, color: string): string {
  if (contrastRatio(color, ground) >= LEAST_OF_ACCENT) return color
  return shade(color, ground === NIGHT ? 0.5 : -0.4)
}

export function brandPalette({ colorPrimary: primary, colorSecondary: secondary }: BrandKit, wanted?: string): BrandPalette {
  if (wanted === 'brand') {
    const isNear = !!secondary && contrastRatio(secondary, primary) < MOST_IN_GRADIENT
    const onBg = readableTextOn(primary)
    const accent = secondary && contrastRatio(secondary, primary) >= LEAST_OF_ACCENT ? secondary : onBg
    return {
      mode: 'brand',
      background: gradient(shade(primary, 0.06), isNear && secondary ? secondary : shade(primary, -0.32), 145),
      ...{ onBg, accent, accentSolid: accent, bodyColor: fade(onBg, 0.85), decor: fade(onBg, 0.08) },
    }
  }
  if (wanted === 'dark') {
    const onBg = readableTextOn(NIGHT)
    const background = gradient(NIGHT, shade(primary, -0.55), 145)
    const accent = accentOn(NIGHT, primary)
    return { mode: 'dark', background, onBg, accent, accentSolid: accent, bodyColor: fade(onBg, 0.85), decor: fade(onBg, 0.08) }
  }
  const background = gradient('#ffffff', shade(primary, 0.9), 160)
  const accent = accentOn('#ffffff', primary)
  return {
    mode: 'light',
    background,
    onBg: readableTextOn('#ffffff'),
    accent,
    accentSolid: accent,
    bodyColor: SOFT_INK,
    decor: fade(primary, 0.08),
  }
}
