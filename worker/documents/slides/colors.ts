// Colours of PowerPoint: most are named by their role, and the theme says what they are.
import type { Border, Fill, Shadow } from '../../../shared/slides/types.ts'
import { all, at, childOf, childrenOf, first, numberOf, type Xml } from '../package.ts'

export type ThemeColors = ReadonlyMap<string, string>

const ROLES = { tx1: 'dk1', bg1: 'lt1', tx2: 'dk2', bg2: 'lt2' } as const

/** `mapping`: which colour of the theme a master means by each role; dark designs turn them round. */
export function readTheme(theme: Xml | undefined, mapping: Xml | undefined): ThemeColors {
  const colors = new Map<string, string>()
  for (const slot of childrenOf(at(theme, 'a:themeElements', 'a:clrScheme'))) {
    const value = childOf(slot, 'a:srgbClr')?.attribs.val ?? childOf(slot, 'a:sysClr')?.attribs.lastClr
    if (value && /^[\da-f]{6}$/i.test(value)) colors.set(slot.name.slice(2), `#${value.toLowerCase()}`)
  }
  for (const [role, usual] of Object.entries(ROLES)) {
    const color = colors.get(mapping?.attribs[role] ?? usual)
    if (color) colors.set(role, color)
  }
  return colors
}

const hexOf = (channels: readonly number[]) =>
  `#${channels
    .map((channel) =>
      Math.min(255, Math.max(0, Math.round(channel)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
const channelsOf = (color: string) => (color.slice(1).match(/../g) ?? []).map((channel) => Number.parseInt(channel, 16))

/** The light of a channel, and back: half the light is not half the number. */
const lightOf = (channel: number) => (channel <= 10.31 ? channel / 3294.6 : ((channel / 255 + 0.055) / 1.055) ** 2.4)
const channelOf = (light: number) => 255 * (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055)

/** A tint goes towards white, a shade towards black. */
function shaded(color: string, element: Xml): string {
  const [tint, shade] = ['a:tint', 'a:shade'].map((name) => (numberOf(childOf(element, name), 'val') ?? 100_000) / 100_000)
  if (tint === 1 && shade === 1) return color
  return hexOf(channelsOf(color).map((channel) => channelOf((1 - (1 - lightOf(channel)) * (tint ?? 1)) * (shade ?? 1))))
}

function modified(color: string, element: Xml): string {
  const [mod, off] = ['a:lumMod', 'a:lumOff'].map((name) => numberOf(childOf(element, name), 'val'))
  if (mod === undefined && off === undefined) return shaded(color, element)
  return hexOf(channelsOf(color).map((channel) => channel * ((mod ?? 100_000) / 100_000) + ((off ?? 0) / 100_000) * 255))
}

/** Of what a fill, a line or a reference to a style holds. */
export function colorIn(holder: Xml | undefined, theme: ThemeColors): string | undefined {
  for (const element of childrenOf(holder)) {
    const { name, attribs } = element
    const plain = name === 'a:srgbClr' ? attribs.val : name === 'a:sysClr' ? attribs.lastClr : undefined
    if (plain && /^[\da-f]{6}$/i.test(plain)) return modified(`#${plain.toLowerCase()}`, element)
    const themed = name === 'a:schemeClr' ? theme.get(attribs.val ?? '') : undefined
    if (themed) return modified(themed, element)
  }
  return undefined
}

export const gradientIn = (holder: Xml | undefined, theme: ThemeColors): string[] =>
  all(childOf(holder, 'a:gradFill'), 'a:gs').flatMap((stop) => colorIn(stop, theme) ?? [])

/** Without one of its own, a shape has that of its style. */
const styled = (shape: Xml, name: 'a:fillRef' | 'a:lnRef', theme: ThemeColors) => {
  const reference = at(shape, 'p:style', name)
  return reference && (numberOf(reference, 'idx') ?? 0) > 0 ? colorIn(reference, theme) : undefined
}

export function fillOf(shape: Xml, theme: ThemeColors): Fill | undefined {
  const properties = childOf(shape, 'p:spPr')
  // The line around it has a fill of its own, which is another matter.
  if (childOf(properties, 'a:noFill')) return { type: 'none' }
  const solid = colorIn(childOf(properties, 'a:solidFill'), theme)
  if (solid) return { type: 'solid', color: solid }
  const stops = gradientIn(properties, theme)
  const [from, to] = [stops[0], stops.at(-1)]
  if (from && to && stops.length > 1) {
    // Counted from the right there, from the top here.
    const turn = numberOf(at(properties, 'a:gradFill', 'a:lin'), 'ang')
    return { type: 'gradient', color: from, color2: to, ...(turn !== undefined && { angle: (Math.round(turn / 60_000) + 90) % 360 }) }
  }
  if (from) return { type: 'solid', color: from }
  const color = childOf(properties, 'a:blipFill', 'a:pattFill') ? undefined : styled(shape, 'a:fillRef', theme)
  return color ? { type: 'solid', color } : undefined
}

/** Of the fill: what shines through a shape belongs to how it looks. */
export function opacityOf(properties: Xml | undefined): number {
  const [color] = childrenOf(childOf(properties, 'a:solidFill') ?? first(childOf(properties, 'a:gradFill'), 'a:gs'))
  return Math.min(1, Math.max(0, (numberOf(childOf(color, 'a:alpha'), 'val') ?? 100_000) / 100_000))
}

/** By how soft it is. */
export function shadowOf(properties: Xml | undefined): Shadow | undefined {
  const shadow = at(properties, 'a:effectLst', 'a:outerShdw')
  const blur = (numberOf(shadow, 'blurRad') ?? 0) / 12_700
  return shadow && (blur <= 4 ? 'sm' : blur <= 8 ? 'md' : 'lg')
}

const DASHED = /^(?:dash|sysDash|lgDash|dashDot)$/
const DOTTED = /^(?:dot|sysDot)$/

/** `unit`: of the slide, in one point. */
export function borderOf(shape: Xml, theme: ThemeColors, unit: number): Border | undefined {
  const line = at(shape, 'p:spPr', 'a:ln')
  if (childOf(line, 'a:noFill')) return undefined
  const color = colorIn(childOf(line, 'a:solidFill'), theme) ?? styled(shape, 'a:lnRef', theme)
  if (!color) return undefined
  const width = Math.max(1, Math.round(((numberOf(line, 'w') ?? 12_700) / 12_700) * unit))
  const dash = childOf(line, 'a:prstDash')?.attribs.val ?? ''
  return { color, width, style: DASHED.test(dash) ? 'dashed' : DOTTED.test(dash) ? 'dotted' : 'solid' }
}
