// The words of PowerPoint's shapes, with the looks that they have by themselves or from where they stand.
import { paragraphText } from '../../../shared/slides/text.ts'
import type { ListStyle, Paragraph, TextAlign, TextRun } from '../../../shared/slides/types.ts'
import { childOf, childrenOf, isOn, numberOf, textOf, type Xml } from '../package.ts'
import { colorIn, gradientIn, type ThemeColors } from './colors.ts'
import { SINGLE_LINE, USUAL_LINE } from './lines.ts'

const ALIGN: Readonly<Record<string, TextAlign>> = { l: 'left', ctr: 'center', r: 'right', just: 'justify', dist: 'left' }
const USUAL_POINTS = 18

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
  /** Lists of levels that say how a text looks, the nearest first. */
  styles: readonly (Xml | undefined)[]
}

/** The first of these elements that says it. */
const said = <T>(elements: readonly (Xml | undefined)[], read: (element: Xml | undefined) => T | undefined): T | undefined => {
  for (const element of elements) {
    const value = element && read(element)
    if (value !== undefined) return value
  }
  return undefined
}
const flag = (name: string) => (element: Xml | undefined) => (element?.attribs[name] === undefined ? undefined : isOn(element, name))

type Levels = readonly (Xml | undefined)[]
const looksOf = (part: Xml | undefined, levels: Levels) => [
  childOf(part, 'a:rPr', 'a:endParaRPr'),
  ...levels.map((level) => childOf(level, 'a:defRPr')),
]
const sizeOf = (looks: Levels, { unit }: TextContext): number =>
  Math.max(1, Math.round(((said(looks, (look) => numberOf(look, 'sz')) ?? USUAL_POINTS * 100) / 100) * unit))

function runOf(part: Xml, levels: Levels, context: TextContext): TextRun | null {
  const text = textOf(childOf(part, 'a:t'))
  if (!text) return null
  const { theme, color: usual } = context
  const looks = looksOf(part, levels)
  const own = colorIn(childOf(looks[0], 'a:solidFill'), theme) ?? gradientIn(looks[0], theme)[0]
  const color = own ?? usual ?? said(looks.slice(1), (look) => colorIn(childOf(look, 'a:solidFill'), theme)) ?? theme.get('tx1')
  const underline = said(looks, (look) => look?.attribs.u)
  const isUpper = said(looks, (look) => look?.attribs.cap) === 'all'
  return {
    text: isUpper ? text.toUpperCase() : text,
    ...(said(looks, flag('b')) && { bold: true }),
    ...(said(looks, flag('i')) && { italic: true }),
    ...(underline && underline !== 'none' && { underline: true }),
    ...(color && { color }),
    fontSize: sizeOf(looks, context),
  }
}

const listStyleOf = (look: Xml | undefined): ListStyle | undefined => {
  if (childOf(look, 'a:buNone')) return 'none'
  if (childOf(look, 'a:buAutoNum')) return 'number'
  return childOf(look, 'a:buChar', 'a:buBlip') ? 'bullet' : undefined
}

/** Times the font size, as the first line of a text says it; none where it is as usual here. */
export function lineHeightOf(body: Xml | undefined, { styles, unit }: Pick<TextContext, 'styles' | 'unit'>): number | undefined {
  const first = paragraphsIn(body).find((paragraph) => childOf(paragraph, 'a:r', 'a:fld'))
  const look = childOf(first, 'a:pPr')
  const levels = styles.map((style) => childOf(style, `a:lvl${(numberOf(look, 'lvl') ?? 0) + 1}pPr`))
  const spacing = said([look, ...levels], (one) => childOf(one, 'a:lnSpc'))
  const points = numberOf(childOf(spacing, 'a:spcPts'), 'val')
  const size = sizeOf(looksOf(childOf(first, 'a:r', 'a:fld'), levels), { styles, unit } as TextContext)
  const reduction = numberOf(childOf(childOf(body, 'a:bodyPr'), 'a:normAutofit'), 'lnSpcReduction') ?? 0
  const share = ((numberOf(childOf(spacing, 'a:spcPct'), 'val') ?? 100_000) - reduction) / 100_000
  const height = points ? ((points / 100) * unit) / size : share * SINGLE_LINE
  return Math.abs(height - USUAL_LINE) < 0.02 ? undefined : Math.round(Math.max(0.7, Math.min(4, height)) * 100) / 100
}

/** None when there are no words; empty lines between others stay. */
export function richParagraphs(body: Xml | undefined, context: TextContext): Paragraph[] {
  const shrunk = numberOf(childOf(childOf(body, 'a:bodyPr'), 'a:normAutofit'), 'fontScale') ?? 100_000
  const own = { ...context, unit: (context.unit * shrunk) / 100_000 }
  const paragraphs = paragraphsIn(body).flatMap((paragraph) => {
    const look = childOf(paragraph, 'a:pPr')
    const level = numberOf(look, 'lvl')
    const levels = context.styles.map((style) => childOf(style, `a:lvl${(level ?? 0) + 1}pPr`))
    const align = ALIGN[said([look, ...levels], (one) => one?.attribs.algn) ?? '']
    const listStyle = said([look, ...levels], listStyleOf)
    const style = { ...(align && { align }), ...(level !== undefined && { bulletLevel: level }), ...(listStyle && { listStyle }) }
    // A break begins a new line, and lines are paragraphs here.
    const lines: TextRun[][] = [[]]
    for (const part of childrenOf(paragraph)) {
      if (part.name === 'a:br') lines.push([])
      const run = part.name === 'a:r' || part.name === 'a:fld' ? runOf(part, levels, own) : null
      if (run) lines.at(-1)?.push(run)
    }
    return lines.map(
      (runs, index): Paragraph => ({
        ...style,
        ...(index > 0 && listStyle && { listStyle: 'none' as const }),
        // An empty line is as high as one with words.
        runs: runs.length ? runs : [{ text: '', fontSize: sizeOf(looksOf(paragraph, levels), own) }],
      }),
    )
  })
  return paragraphs.some((paragraph) => paragraphText(paragraph).trim()) ? paragraphs : []
}
