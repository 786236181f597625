// Breaking the texts of a drawing into lines, with the fonts they are drawn in.
import type { DrawText } from '../../../../shared/draw/doc/types.ts'
import { textWidth } from '../../lib/textWidth.ts'

export const DRAW_FONT = 'Inter, system-ui, sans-serif'
export const fontOf = ({ fontFamily = DRAW_FONT, fontSize, fontWeight = 400, italic }: DrawText): string =>
  `${italic ? 'italic ' : ''}${fontWeight} ${fontSize}px ${fontFamily}`

interface Wrapped {
  text: string
  width: number
  font: string
  letterSpacing?: number
  measure?: (text: string, font: string) => number
}
/** A word that is wider than the box stays whole; blanks never begin a line. */
export function wrapTextLines({ text, width, font, letterSpacing = 0, measure = textWidth }: Wrapped): string[] {
  const widthOf = (line: string) => measure(line, font) + letterSpacing * Math.max(0, [...line].length - 1)
  return text.split('\n').flatMap((paragraph) => {
    const lines: string[] = []
    let line = ''
    for (const run of paragraph.match(/\s+|\S+/g) ?? []) {
      const isBlank = !run.trim()
      if (isBlank && !line) continue
      if (line && !isBlank && widthOf(line + run) > width) {
        lines.push(line.trimEnd())
        line = run
      } else line += run
    }
    return [...lines, line.trimEnd()]
  })
}

export const measureDrawText = (object: DrawText): DrawText => {
  const { letterSpacing, text, w } = object
  return {
    ...object,
    lines: wrapTextLines({ text, width: w, font: fontOf(object), ...(letterSpacing !== undefined && { letterSpacing }) }),
  }
}
