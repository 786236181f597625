// The colours, bars and icons with which rules paint numbers.
import { mixColours, readColour } from '../../../../shared/colours.ts'
import type { ConditionalRule } from '../../../../shared/sheets/body.ts'

export const LOW_COLOUR = '#f8696b'
export const HIGH_COLOUR = '#63be7b'
const BETWEEN = 0.5

const clamp = (value: number) => Math.min(1, Math.max(0, value))

export function colorScaleColor(rule: ConditionalRule, value: number, smallest: number, largest: number): string {
  const { minColor: low = LOW_COLOUR, midColor: middle, maxColor: high = HIGH_COLOUR } = rule
  const position = largest === smallest ? BETWEEN : (value - smallest) / (largest - smallest)
  if (!middle) return mixColours(low, high, position)
  return position < BETWEEN ? mixColours(low, middle, position * 2) : mixColours(middle, high, (position - BETWEEN) * 2)
}

/** Bars grow from zero. */
export function dataBarFraction(value: number, smallest: number, largest: number): number {
  const [from, to] = [Math.min(0, smallest), Math.max(0, largest)]
  return from === to ? 0 : clamp((value - from) / (to - from))
}

const ICONS = { traffic: ['●', '●', '●'], triangles: ['▲', '◆', '▼'], arrows: ['↑', '→', '↓'] } as const
const ICON_COLOURS = ['#16a34a', '#d97706', '#dc2626'] as const

export function iconForValue(rule: ConditionalRule, value: number, smallest: number, largest: number): { char: string; color: string } {
  const position = largest === smallest ? 1 : (value - smallest) / (largest - smallest)
  const step = position >= 2 / 3 ? 0 : position >= 1 / 3 ? 1 : 2
  return { char: ICONS[rule.iconSet ?? 'arrows'][step], color: ICON_COLOURS[step] }
}

/** Black or white words, whichever read better on a fill that the user chose. */
export function inkOn(fill: string): string {
  const [red = 255, green = 255, blue = 255] = readColour(fill) ?? []
  const light = [red, green, blue].map((value) => (value / 255) ** 2.2)
  return 0.2126 * (light[0] ?? 1) + 0.7152 * (light[1] ?? 1) + 0.0722 * (light[2] ?? 1) > 0.2 ? '#1c1917' : '#ffffff'
}
