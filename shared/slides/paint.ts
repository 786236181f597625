// Fills and pictures as CSS says them.
import type { Border, Box, Crop, Fill, ImageElement } from './types.ts'

/** Nothing for no fill. */
export function fillToCss(fill: Fill | undefined): string | undefined {
  if (!fill || fill.type === 'none') return undefined
  if (fill.type === 'solid') return fill.color ?? '#000000'
  const { color = '#000000', color2 = color, angle = 135 } = fill
  return `linear-gradient(${angle}deg, ${color}, ${color2})`
}
export const borderToCss = (border: Border | undefined): string | undefined =>
  border && border.width > 0 ? `${border.width}px ${border.style ?? 'solid'} ${border.color}` : undefined

/** The words of a chart grow with it, from the size on in which it is put in: nobody reads small print in a talk. */
export const chartScale = ({ w, h }: Pick<Box, 'w' | 'h'>): number => Math.max(1, Math.min(w / 640, h / 380))

/** How far each level of a list stands in. */
export const LEVEL_STEP = 36

/** An address inside a style, where its own quotes would end it. */
export const urlToCss = (address: string): string => `url("${address.replace(/[\\"\n]/g, (sign) => encodeURIComponent(sign))}")`

export const isCropped = (crop: Crop | undefined): crop is Crop => !!crop && [crop.l, crop.t, crop.r, crop.b].some((side) => side > 0)

/** The part that is left fills the whole box. */
export function cropToBackground({ l, t, r, b }: Crop): { size: string; position: string } {
  const [width, height] = [Math.max(0.01, 1 - l - r), Math.max(0.01, 1 - t - b)]
  const along = (before: number, left: number) => (left >= 1 ? 0 : (before / (1 - left)) * 100)
  return { size: `${100 / width}% ${100 / height}%`, position: `${along(l, width)}% ${along(t, height)}%` }
}

/** How high a picture has to be so that what its crop leaves is not stretched; null while its own size is unknown. */
export function heightOfCropped({ w, naturalW, naturalH }: ImageElement, { l, t, r, b }: Crop = { l: 0, t: 0, r: 0, b: 0 }): number | null {
  if (!naturalW || !naturalH) return null
  return Math.max(1, Math.round((w * naturalH * (1 - t - b)) / (naturalW * (1 - l - r))))
}
