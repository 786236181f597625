// Colours as the style sheets take them: three channels with spaces between, "124 58 237".

import type { Channels } from '../../../../shared/colours.ts'

export const channelText = (channels: Channels) => channels.join(' ')

const toLight = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
const toSignal = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055)

/** The same colour with less lightness, as the eye judges it (OKLab). */
export function darken(channels: Channels, by: number): Channels {
  const [r, g, b] = channels.map((value) => toLight(value / 255)) as Channels
  const long = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const medium = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const short = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  // Lightness is the only part that changes, and it enters each of the three with the weight 1.
  const lightness = 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short
  const less = Math.min(by, lightness)
  const [l, m, s] = [long - less, medium - less, short - less].map((value) => value ** 3) as Channels
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ].map((value) => Math.round(255 * toSignal(Math.min(1, Math.max(0, value))))) as Channels
}
