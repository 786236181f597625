// The words of PowerPoint's shapes.
import { paragraphText } from '../../../shared/slides/text.ts'
import type { ListStyle, Paragraph, TextAlign, TextRun } from '../../../shared/slides/types.ts'
import { childOf, childrenOf, isOn, numberOf, textOf, type Xml } from '../package.ts'
import { colorIn, type ThemeColors } from './colors.ts'

const ALIGN: Readonly<Record<string, TextAlign>> = { l: 'left', ctr: 'center', r: 'right', just: 'left', dist: 'left' }

const paragraphsIn = (body: Xml | undefined) => childrenOf(body).filter(({ name }) => name === 'a:p')

/** The text of each paragraph that has any; a line break becomes `gap`. */
export const plainParagraphs = (body: Xml | undefined, gap = '\n'): string[] =>
  paragraphsIn(body)
    .map((paragraph) =>
      childrenOf(paragraph)
        .map((part) => (part.name === 'a:br' ? gap : part.name === 'a:r' || part.name === 'a:fld' ? textOf(childOf(part, 'a:t')) : ''))
        .join(''),
    )
    .filter((text) => text.trim())

export interface TextContext {
  theme: ThemeColors
  /** Units of a slide in one point. */
  unit: number
  /** Of words without a colour of their own. */
  color?: string | undefined
}

function runOf(part: Xml, { theme, unit, color: usual }: TextContext): TextRun | null {
  const text = textOf(childOf(part, 'a:t'))
  if (!text) return null
  const look = childOf(part, 'a:rPr')
  const color = colorIn(childOf(look, 'a:solidFill'), theme) ?? usual
  const size = numberOf(look, 'sz')
  return {
    text,
    ...(isOn(look, 'b') && { bold: true }),
    ...(isOn(look, 'i') && { italic: true }),
    ...(look?.attribs.u && look.attribs.u !== 'none' && { underline: true }),
    ...(color && { color }),
    ...(size && { fontSize: Math.max(1, Math.round((size / 100) * unit)) }),
  }
}

const listStyleOf = (look: Xml | undefined): ListStyle | undefined =>
  childOf(look, 'a:buNone') ? 'none' : childOf(look, 'a:buAutoNum') ? 'number' : childOf(look, 'a:buChar') ? 'bullet' : undefined

/** None when there are no words; empty lines between others stay. */
export function richParagraphs(body: Xml | undefined, context: TextContext): Paragraph[] {
  const paragraphs = paragraphsIn(body).flatMap((paragraph) => {
    const look = childOf(paragraph, 'a:pPr')
    const align = ALIGN[look?.attribs.algn ?? '']
    const level = numberOf(look, 'lvl')
    const listStyle = listStyleOf(look)
    const style = { ...(align && { align }), ...(level !== undefined && { bulletLevel: level }), ...(listStyle && { listStyle }) }
    // A break begins a new line, and lines are paragraphs here.
    const lines: TextRun[][] = [[]]
    for (const part of childrenOf(paragraph)) {
      if (part.name === 'a:br') lines.push([])
      const run = part.name === 'a:r' || part.name === 'a:fld' ? runOf(part, context) : null
      if (run) lines.at(-1)?.push(run)
    }
    return lines.map(
      (runs, index): Paragraph => ({
        ...style,
        ...(index > 0 && listStyle && { listStyle: 'none' as const }),
        runs: runs.length ? runs : [{ text: '' }],
      }),
    )
  })
  return paragraphs.some((paragraph) => paragraphText(paragraph).trim()) ? paragraphs : []
}
