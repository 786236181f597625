// The colours that are offered: those of the theme first.
import type { SlideTheme } from '../../../../shared/slides/types.ts'

const COMMON = [
  ...['#ffffff', '#f5f5f4', '#d6d3d1', '#a8a29e', '#78716c', '#44403c', '#1c1917', '#000000'],
  ...['#dc2626', '#ea580c', '#ca8a04', '#16a34a', '#0891b2', '#2563eb', '#7c3aed', '#db2777'],
]
const HEX = /^#[0-9a-f]{6}$/i

export function paletteOf({ accent, background, textColor, titleStyle, bodyStyle }: SlideTheme): readonly string[] {
  const own = [accent, background, textColor, titleStyle.color, bodyStyle.color].filter((colour) => HEX.test(colour))
  return [...new Set([...own, ...COMMON].map((colour) => colour.toLowerCase()))].slice(0, 24)
}
