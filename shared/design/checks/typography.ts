// How well a design reads: contrast, line lengths, leading, margins, and whether anything stands out.
import { boxOf } from '../../slides/arrange.ts'
import { hasWords } from '../../slides/text.ts'
import type { SlideElement, Words } from '../../slides/types.ts'
import { contrastRatio } from '../brand.ts'
import type { DesignBody, DesignElement, StoryFrame } from '../types.ts'
import { findingId, type PreflightFinding } from './preflight.ts'
import { groundOf, seenOn, shownElements } from './shown.ts'

export interface TypographyFinding extends Omit<PreflightFinding, 'severity'> {
  severity: 'problem' | 'suggestion'
}

const USUAL_SIZE = 16
/** From these sizes on letters count as large, and less contrast will do. */
const [LARGE, LARGE_BOLD] = [24, 18.7]
const [LEAST_MEASURE, MOST_MEASURE, FEWEST_LINES] = [32, 95, 4]
const [BODY_SIZE, LEAST_LEADING] = [20, 1.15]
const LEAST_HIERARCHY = 1.3
const [MOST_FONTS, MOST_SIZES] = [3, 6]
const OUTSIDE = 0.5

type Frame = Words & StoryFrame
const isWritten = (element: DesignElement): element is DesignElement & Frame => hasWords(element)

interface Look {
  text: string
  color: string | undefined
  size: number
  bold: boolean
}
function looksOf({ flowLines = [], paragraphs = [] }: Frame): Look[] {
  if (flowLines.length) return flowLines.map(({ text, color, size, bold }) => ({ text, color, size, bold: bold === true }))
  return paragraphs.flatMap(({ runs }) =>
    runs.map(({ text, color, fontSize, bold }) => ({ text, color, size: fontSize ?? USUAL_SIZE, bold: bold === true })),
  )
}

const requiredContrast = ({ size, bold }: Look) => (size >= LARGE || (bold && size >= LARGE_BOLD) ? 3 : 4.5)

type Found = readonly [rule: string, severity: TypographyFinding['severity'], title: string, detail: string]

function checkContrast(frame: Frame, ground: string | null): Found | null {
  if (!ground) return null
  let worst: { ratio: number; required: number } | undefined
  for (const look of looksOf(frame)) {
    if (!look.color || !look.text.trim()) continue
    const ratio = contrastRatio(seenOn(look.color, ground), ground)
    const required = requiredContrast(look)
    if (ratio < required && (!worst || ratio < worst.ratio)) worst = { ratio, required }
  }
  if (!worst) return null
  const detail = `This needs at least ${worst.required}:1 against its background to be legible. Darken the type or lighten what is behind it.`
  return ['contrast', 'problem', `Text is too pale to read (${worst.ratio.toFixed(1)}:1)`, detail]
}

function checkMeasure({ flowLines = [] }: Frame): Found | null {
  const lines = flowLines.filter(({ lastOfPara, text }) => !lastOfPara && text.trim())
  if (lines.length < FEWEST_LINES) return null
  const average = lines.reduce((sum, { text }) => sum + text.length, 0) / lines.length
  const about = `(about ${Math.round(average)} characters)`
  if (average > MOST_MEASURE) {
    const detail = 'Past roughly 75 characters the eye loses its place returning to the next line. Narrow the frame or set it in columns.'
    return ['measure-long', 'suggestion', `Lines are long ${about}`, detail]
  }
  if (average >= LEAST_MEASURE) return null
  const detail = 'Very narrow measures break the rhythm of reading and force awkward hyphenation. Widen the frame or reduce the type size.'
  return ['measure-short', 'suggestion', `Lines are short ${about}`, detail]
}

function checkLeading({ flowLines = [] }: Frame): Found | null {
  const isTight = flowLines.some(({ size, lh }) => size > 0 && size <= BODY_SIZE && lh > 0 && lh / size < LEAST_LEADING)
  if (!isTight) return null
  const detail =
    'Line spacing under about 1.2 times the type size makes paragraphs look dense and harder to scan. Open the leading a little.'
  return ['leading', 'suggestion', 'Body text is set tight', detail]
}

function checkPlace({ width, height, margins, bleed = 0 }: DesignBody, element: DesignElement): Found[] {
  const { x, y, w, h } = boxOf(element as SlideElement)
  const found: Found[] = []
  const isOutside =
    margins &&
    (y < margins.top - OUTSIDE ||
      x < margins.left - OUTSIDE ||
      x + w > width - margins.right + OUTSIDE ||
      y + h > height - margins.bottom + OUTSIDE)
  if (isOutside) {
    const detail =
      'Margins are what keep a page from feeling crowded, and on a printed piece they are what survives trimming. Deliberate bleeds are fine; strays are not.'
    found.push(['margins', 'suggestion', 'This sits outside the margins', detail])
  }
  if (x + w < -bleed || y + h < -bleed || x > width + bleed || y > height + bleed) {
    const detail = 'It will not appear in the export. Move it back on, or delete it if it was left behind.'
    found.push(['offcanvas', 'problem', 'This is off the page', detail])
  }
  return found
}

function checkHierarchy(frames: readonly Frame[]): Found | null {
  const sizes = frames.flatMap(looksOf).flatMap(({ size, text }) => (size > 0 && text.trim() ? size : []))
  if (sizes.length < 2) return null
  const counts = new Map<number, number>()
  for (const size of sizes) counts.set(Math.round(size), (counts.get(Math.round(size)) ?? 0) + 1)
  const most = Math.max(...counts.values())
  // A headline over one line of text is as frequent as that line: the smaller one is what is read.
  const body = Math.min(...[...counts].flatMap(([size, count]) => (count === most ? size : [])))
  if (new Set(sizes).size < 2 || !(body > 0) || Math.max(...sizes) / body >= LEAST_HIERARCHY) return null
  const detail =
    'The largest type is barely bigger than the body, so the eye has no entry point. Make the headline clearly dominant, or set it in a heavier weight.'
  return ['hierarchy', 'suggestion', 'Nothing stands out', detail]
}

const OVERSET: Found = [
  'overset',
  'problem',
  'Text does not fit in its frame',
  'The end of this story has nowhere to go, so readers never see it. Make the frame taller, link it to another frame, or cut the copy.',
]

export function checkPageTypography(design: DesignBody, page: number, out: TypographyFinding[]): void {
  const shown = shownElements(design, page)
  const frames = shown.filter(isWritten)
  const add = (found: Found | null, elementId?: string) => {
    if (!found) return
    const [rule, severity, title, detail] = found
    out.push({ id: findingId(rule, page, elementId), rule, severity, page, ...(elementId && { elementId }), title, detail })
  }
  for (const frame of frames) {
    if (frame.overset) add(OVERSET, frame.id)
    add(checkContrast(frame, groundOf(design, page, frame as DesignElement, shown)), frame.id)
    add(checkMeasure(frame), frame.id)
    add(checkLeading(frame), frame.id)
  }
  for (const element of shown) for (const found of checkPlace(design, element)) add(found, element.id)
  add(checkHierarchy(frames))
}

export function checkDocumentTypography(design: DesignBody, out: TypographyFinding[]): void {
  const frames = [...design.pages.keys()].flatMap((page) => shownElements(design, page).filter(isWritten))
  const fonts = new Set(frames.flatMap(({ fontFamily, flowLines = [] }) => [fontFamily, ...flowLines.map(({ family }) => family)]))
  fonts.delete(undefined)
  const sizes = new Set(frames.flatMap(looksOf).map(({ size }) => Math.round(size)))
  if (fonts.size > MOST_FONTS) {
    const detail =
      'Two usually does it, three at the most. Extra families read as inconsistency rather than variety — use weight and size for contrast instead.'
    const title = `${fonts.size} typefaces in one document`
    out.push({ id: findingId('fonts'), rule: 'fonts', severity: 'suggestion', title, detail })
  }
  if (sizes.size > MOST_SIZES) {
    const detail =
      'A scale of four or five sizes makes a document feel designed. More than that and the hierarchy stops being readable as a system.'
    out.push({ id: findingId('sizes'), rule: 'sizes', severity: 'suggestion', title: `${sizes.size} different type sizes`, detail })
  }
}

export function typographyFindings(design: DesignBody): TypographyFinding[] {
  const found: TypographyFinding[] = []
  for (const page of design.pages.keys()) checkPageTypography(design, page, found)
  checkDocumentTypography(design, found)
  return found
}

function wordsOf({ flowLines = [], paragraphs = [] }: Frame): string {
  const words = flowLines.length
    ? flowLines.map(({ dropCap, text }) => (dropCap?.text ?? '') + text).join(' ')
    : paragraphs.map(({ runs }) => runs.map(({ text }) => text).join('')).join(' ')
  return words.trim()
}

/** The words of a design in the order in which they are read. */
export function designTextDigest(design: DesignBody, limit = 2000): string {
  const pieces = design.pages.flatMap((_, index) => {
    const frames = shownElements(design, index).filter(isWritten)
    const texts = frames
      .sort((a, b) => a.y - b.y || a.x - b.x)
      .map(wordsOf)
      .filter(Boolean)
    return design.pages.length > 1 && texts.length ? [`Page ${index + 1}:`, ...texts] : texts
  })
  const kept: string[] = []
  let left = limit
  for (const piece of pieces) {
    if (left <= 0) break
    kept.push(piece.slice(0, left))
    left -= piece.length
  }
  return kept.join('\n')
}
