// Colours of workbooks: plain ones, those of the theme with a tint, and the numbered ones of older files.
import { mixColours } from '../../../shared/colours.ts'
import { numberOf, type OfficeParts, type Xml } from '../package.ts'
import { readTheme } from '../slides/colors.ts'

/** In the order in which cells count them. */
const SLOTS = ['lt1', 'dk1', 'lt2', 'dk2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6', 'hlink', 'folHlink']

/** From 8 on; the first eight are the same again. */
const NUMBERED = `000000 ffffff ff0000 00ff00 0000ff ffff00 ff00ff 00ffff 800000 008000 000080 808000 800080 008080 c0c0c0 808080
  9999ff 993366 ffffcc ccffff 660066 ff8080 0066cc ccccff 000080 ff00ff ffff00 00ffff 800080 800000 008080 0000ff
  00ccff ccffff ccffcc ffff99 99ccff ff99cc cc99ff ffcc99 3366ff 33cccc 99cc00 ffcc00 ff9900 ff6600 666699 969696
  003366 339966 003300 333300 993300 993366 333399 333333`.split(/\s+/)

export function argbToHex(argb: string | undefined): string | undefined {
  const digits = argb?.length === 8 ? argb.slice(2) : argb
  return digits && /^[\da-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : undefined
}

/** What an element such as "color" or "fgColor" means; undefined for "automatic". */
export type ReadColor = (element: Xml | undefined) => string | undefined

export function colorReader(parts: OfficeParts): ReadColor {
  const theme = readTheme(parts.root('xl/theme/theme1.xml'), undefined)
  return (element) => {
    const [slot, number, tint = 0] = ['theme', 'indexed', 'tint'].map((name) => numberOf(element, name))
    const numbered = number === undefined ? undefined : NUMBERED[number < 8 ? number : number - 8]
    const color = argbToHex(element?.attribs.rgb) ?? (slot === undefined ? numbered && `#${numbered}` : theme.get(SLOTS[slot] ?? ''))
    return color && tint ? mixColours(color, tint < 0 ? '#000000' : '#ffffff', Math.min(1, Math.abs(tint))) : color
  }
}
