// Colours as texts: read, mixed, and compared with what stands on them.

export type Channels = [red: number, green: number, blue: number]

/** "#f60", "#ff6600" or the same without the sign; null for anything else. */
export function readColour(text: string): Channels | null {
  const digits = /^\s*#?([\da-f]{6}|[\da-f]{3})\s*$/i.exec(text)?.[1]
  const full = digits?.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return full ? ([0, 2, 4].map((at) => Number.parseInt(full.slice(at, at + 2), 16)) as Channels) : null
}

const clampShare = (share: number) => Math.min(1, Math.max(0, share))

/** Channels beyond 0 and 255 are drawn to them. */
export const colourText = (channels: Readonly<Channels>): string =>
  `#${channels
    .map((value) =>
      Math.round(255 * clampShare(value / 255))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

/** `share` 0 is the first colour, 1 the second. A colour that cannot be read stays as it is. */
export function mixColours(from: string, to: string, share: number): string {
  const start = readColour(from)
  const end = readColour(to)
  if (!start || !end) return from
  return colourText(start.map((value, at) => value + ((end[at] ?? value) - value) * clampShare(share)) as Channels)
}

/** 0 for black to 1 for white, as the eye weighs them. */
export function luminance(colour: string): number {
  const [red = 0, green = 0, blue = 0] = (readColour(colour) ?? []).map((channel) => {
    const share = channel / 255
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** From 1 for the same to 21 for black on white; words need 4.5, large ones 3. */
export function contrastRatio(a: string, b: string): number {
  const [light = 0, dark = 0] = [luminance(a), luminance(b)].sort((one, other) => other - one)
  return (light + 0.05) / (dark + 0.05)
}

const DARK_INK = '#1c1917'
const LIGHT_INK = '#ffffff'
export const readableTextOn = (colour: string): string =>
  contrastRatio(DARK_INK, colour) >= contrastRatio(LIGHT_INK, colour) ? DARK_INK : LIGHT_INK
