// The words of PowerPoint's shapes, with the looks that they have by themselves or from where they stand.
import { listNumber, paragraphText } from '../../../shared/slides/text.ts'
import type { ListStyle, Paragraph, TextAlign, TextRun } from '../../../shared/slides/types.ts'
import { writtenNumber } from '../numberings.ts'
import { childOf, childrenOf, isOn, numberOf, textOf, type Xml } from '../package.ts'
import { shiftedFigures } from '../shiftedFigures.ts'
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
        .map((part) => {
          if (part.name === 'a:br') return gap
          const isRun = part.name === 'a:r' || part.name === 'a:fld'
          return isRun ? shiftedFigures(textOf(childOf(part, 'a:t')), numberOf(childOf(part, 'a:rPr'), 'baseline') ?? 0) : ''
        })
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
    text: shiftedFigures(isUpper ? text.toUpperCase() : text, said(looks, (look) => numberOf(look, 'baseline')) ?? 0),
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

const FORMATS: Readonly<Record<string, string>> = {
  arabic: 'decimal',
  alphaLc: 'lowerLetter',
  alphaUc: 'upperLetter',
  romanLc: 'lowerRoman',
  romanUc: 'upperRoman',
}

/** Lists here count in figures. Of others the numbers become words: "c) ". */
class ListNumbers {
  readonly #counts: { kind: string; number: number }[] = []

  /** `goesOn` tells whether a list here comes to that number by itself. */
  labelOf(depth: number, numbering: Xml | undefined, goesOn: (number: number) => boolean): string {
    this.#counts.length = Math.min(this.#counts.length, depth + 1)
    const { type = 'arabicPeriod', startAt = '1' } = numbering?.attribs ?? {}
    const kind = `${type} ${startAt}`
    const before = this.#counts[depth]
    const number = before?.kind === kind ? before.number + 1 : Number(startAt) || 1
    this.#counts[depth] = { kind: numbering ? kind : '', number }
    const [, format = '', end] = /^(arabic|alpha[LU]c|roman[LU]c)(Period|ParenR|ParenBoth|Plain)$/.exec(type) ?? []
    if (!numbering || !format || (format === 'arabic' && goesOn(number))) return ''
    const written = writtenNumber(number, FORMATS[format] ?? '')
    return `${end === 'ParenBoth' ? '(' : ''}${written}${end === 'Period' ? '.' : end === 'Plain' ? '' : ')'} `
  }
}

/** The lines above an item, where a list here gives it that number. Blank ones between may belong to the list. */
function listAbove(lines: Paragraph[], bulletLevel: number, number: number): Paragraph[] | undefined {
  const item = { runs: [], listStyle: 'number' as const, bulletLevel }
  const end = lines.findLastIndex((line) => paragraphText(line).trim()) + 1
  const joined = lines.map((line, at) => (at < end ? line : { ...line, ...item, runs: line.runs }))
  return [lines, joined].find((list) => listNumber([...list, item], list.length) === number)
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
  const numbers = new ListNumbers()
  let paragraphs: Paragraph[] = []
  for (const paragraph of paragraphsIn(body)) {
    const look = childOf(paragraph, 'a:pPr')
    const level = numberOf(look, 'lvl')
    const levels = context.styles.map((style) => childOf(style, `a:lvl${(level ?? 0) + 1}pPr`))
    const align = ALIGN[said([look, ...levels], (one) => one?.attribs.algn) ?? '']
    const list = said([look, ...levels], (one) => (listStyleOf(one) ? one : undefined))
    const numbering = childOf(list, 'a:buAutoNum')
    const goesOn = (number: number) => {
      const above = listAbove(paragraphs, level ?? 0, number)
      paragraphs = above ?? paragraphs
      return !!above
    }
    // A blank line of a list is not counted.
    const isCounted = !numbering || !!textOf(paragraph).trim()
    const label = isCounted ? numbers.labelOf(level ?? 0, numbering, goesOn) : ''
    const listStyle = label ? 'none' : listStyleOf(list)
    const style = { ...(align && { align }), ...(level !== undefined && { bulletLevel: level }), ...(listStyle && { listStyle }) }
    // A break begins a new line, and lines are paragraphs here.
    const lines: TextRun[][] = [[]]
    for (const part of childrenOf(paragraph)) {
      if (part.name === 'a:br') lines.push([])
      const run = part.name === 'a:r' || part.name === 'a:fld' ? runOf(part, levels, own) : null
      if (run) lines.at(-1)?.push(run)
    }
    const [first] = lines[0] ?? []
    if (label && first) first.text = label + first.text
    const written = lines.map(
      (runs, index): Paragraph => ({
        ...style,
        ...(index > 0 && listStyle && { listStyle: 'none' as const }),
        // An empty line is as high as one with words.
        runs: runs.length ? runs : [{ text: '', fontSize: sizeOf(looksOf(paragraph, levels), own) }],
      }),
    )
    paragraphs.push(...written)
  }
  return paragraphs.some((paragraph) => paragraphText(paragraph).trim()) ? paragraphs : []
}
