// The one way to draw an icon: a name of the icon font, or one of the system's own with "ombrix:" before its key.
import type { CSSProperties } from 'react'
import { builtInIcons } from './builtInIcons.tsx'
import { glyphList } from './glyphs.ts'

const glyphs = new Map(
  glyphList.split(' ').map((word) => {
    const [name = '', point = ''] = word.split(':')
    return [name, String.fromCodePoint(Number.parseInt(point, 16))]
  }),
)

/** The names that show without loading the whole icon font, in a fixed order. */
export const ICON_NAMES: readonly string[] = [...glyphs.keys()]

/** The character of an icon in the icon font, for places that take text alone. */
export const glyphOf = (name: string): string | undefined => glyphs.get(name)

export interface SymbolIconProps {
  name: string
  /** Pixels. */
  size?: number
  weight?: number
  filled?: boolean
  className?: string
  style?: CSSProperties
}

/** Says nothing to assistive technology: the control around it has the name. */
export function SymbolIcon({ name, size = 18, weight, filled, className = '', style }: SymbolIconProps) {
  const drawing = name.startsWith('ombrix:') ? builtInIcons[name.slice(7)] : undefined
  if (drawing) {
    return (
      <svg
        aria-hidden="true"
        className={className}
        width={size}
        height={size}
        viewBox="0 0 24 24"
        fill="none"
        stroke="currentColor"
        strokeWidth={1.75}
        strokeLinecap="round"
        strokeLinejoin="round"
        style={{ flex: 'none', ...style }}
      >
        {drawing}
      </svg>
    )
  }
  const glyph = glyphs.get(name)
  const axes = { ...(weight && { '--icon-weight': weight }), ...(filled !== undefined && { '--icon-fill': filled ? 1 : 0 }) }
  return (
    <span
      aria-hidden="true"
      className={`material-symbols-outlined ${glyph ? '' : 'whole-icon-font '}${className}`}
      style={{ fontSize: size, ...(axes as CSSProperties), ...style }}
    >
      {glyph ?? name}
    </span>
  )
}
