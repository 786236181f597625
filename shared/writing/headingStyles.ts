// The look that a document gives its own headings, one style for each level.
import { isObject } from '../records/common.ts'

export interface HeadingStyle {
  fontSize?: number
  color?: string
  bold?: boolean
  italic?: boolean
}
export type HeadingLevel = 1 | 2 | 3 | 4 | 5 | 6
export type HeadingStyles = Partial<Record<HeadingLevel, HeadingStyle>>

export const HEADING_LEVELS: readonly HeadingLevel[] = [1, 2, 3, 4, 5, 6]
export const HEADING_SIZE = { least: 10, most: 96 }

/** Colours reach a style sheet as text, so only plain forms pass: #rgb to #rrggbbaa, a name, or a function of numbers. */
const COLOUR = /^(?:#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})|[a-z]{3,30}|(?:rgb|hsl|oklch|oklab)a?\([\d\s.,%/+-]{1,60}\))$/i
export const isPlainColour = (value: unknown): value is string => typeof value === 'string' && COLOUR.test(value.trim())

function readStyle(raw: unknown): HeadingStyle {
  if (!isObject(raw)) return {}
  const { fontSize, color, bold, italic } = raw
  return {
    ...(typeof fontSize === 'number' &&
      Number.isFinite(fontSize) && { fontSize: Math.min(HEADING_SIZE.most, Math.max(HEADING_SIZE.least, Math.round(fontSize))) }),
    ...(isPlainColour(color) && { color: color.trim() }),
    ...(typeof bold === 'boolean' && { bold }),
    ...(typeof italic === 'boolean' && { italic }),
  }
}

export function normalizeHeadingStyles(raw: unknown): HeadingStyles {
  if (!isObject(raw)) return {}
  const styles: HeadingStyles = {}
  for (const level of HEADING_LEVELS) {
    const style = readStyle(raw[level])
    if (Object.keys(style).length) styles[level] = style
  }
  return styles
}

/** One rule for each level with a style, for the heading and all that stands in it. */
export function headingStylesCss(scopeClass: string, styles: HeadingStyles): string {
  return HEADING_LEVELS.flatMap((level) => {
    const { fontSize, color, bold, italic } = styles[level] ?? {}
    const declarations = [
      fontSize !== undefined && `font-size:${fontSize}px`,
      color && `color:${color}`,
      bold !== undefined && `font-weight:${bold ? 700 : 400}`,
      italic !== undefined && `font-style:${italic ? 'italic' : 'normal'}`,
    ].filter(Boolean)
    const heading = `.${scopeClass} h${level}`
    return declarations.length ? [`${heading},${heading} *{${declarations.map((one) => `${one} !important`).join(';')}}`] : []
  }).join('\n')
}
