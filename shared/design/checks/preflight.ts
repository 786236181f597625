// What would come out badly on paper: soft pictures, hairlines, tiny or lost text, and things that the trimming may cut.
import { boxOf } from '../../slides/arrange.ts'
import { isCropped } from '../../slides/paint.ts'
import type { ImageElement, SlideElement } from '../../slides/types.ts'
import { printedPixelsPerInch } from '../sizes.ts'
import { usedInks } from '../swatches.ts'
import { isTextFrame, storyIdOf } from '../threads.ts'
import type { DesignBody, DesignElement } from '../types.ts'
import { shownElements } from './shown.ts'

export type PreflightSeverity = 'error' | 'warning' | 'info'
interface Finding {
  id: string
  rule: string
  /** From 0; without one it concerns the whole document. */
  page?: number
  elementId?: string
  title: string
  detail: string
}
export interface PreflightFinding extends Finding {
  severity: PreflightSeverity
}

const PIXELS_PER_INCH = 96
const LIMITS = {
  minImagePpi: 150,
  goodImagePpi: 300,
  minStrokePt: 0.25,
  minTextPt: 5,
  pixelsPerInch: PIXELS_PER_INCH,
}
type Limits = typeof LIMITS
const pointsOf = (pixels: number, { pixelsPerInch }: Limits) => (pixels * 72) / pixelsPerInch

export interface PreflightOptions extends Partial<Limits> {
  /** The ids of loose text frames that are too small for their words, and of tables that are higher than their page has room for. */
  cut?: ReadonlySet<string>
  /** The addresses of stored pictures that are drawings. */
  drawings?: ReadonlySet<string>
}

export const findingId = (rule: string, page?: number, elementId?: string): string => `${rule}:${page ?? '-'}:${elementId ?? '-'}`

type Problem = readonly [severity: PreflightSeverity, rule: string, title: string, detail: string]

/** In the direction in which it is drawn out further; null where the picture did not say how large it is. */
export function resolutionOf({ w, h, naturalW, naturalH, crop }: ImageElement, pixelsPerInch = PIXELS_PER_INCH): number | null {
  if (!naturalW || !naturalH || !(w > 0) || !(h > 0)) return null
  const { l, t, r, b } = isCropped(crop) ? crop : { l: 0, t: 0, r: 0, b: 0 }
  return pixelsPerInch * Math.min((naturalW * (1 - l - r)) / w, (naturalH * (1 - t - b)) / h)
}

function checkImage(image: ImageElement, limits: Limits, drawings: PreflightOptions['drawings']): Problem | null {
  const { minImagePpi, goodImagePpi, pixelsPerInch } = limits
  if (!image.src)
    return ['error', 'image-missing', 'An image frame has no image', 'It will print as an empty box. Replace it or delete the frame.']
  // Drawings have no pixels.
  if (/^data:image\/svg/i.test(image.src) || drawings?.has(image.src)) return null
  const ppi = resolutionOf(image, pixelsPerInch)
  if (ppi === null) {
    const detail =
      'This image did not record its pixel size, so its print resolution cannot be checked here. Open it at full size before committing to a print run.'
    return ['info', 'image-unknown', 'Image resolution is unknown', detail]
  }
  const title = `Image is ${Math.round(ppi)} PPI at this size`
  if (ppi < minImagePpi) {
    const detail = `Below about ${minImagePpi} PPI an image prints visibly soft. Use a larger original or make the frame smaller.`
    return ['error', 'image-low', title, detail]
  }
  if (ppi >= goodImagePpi) return null
  return ['warning', 'image-soft', title, `Print usually wants ${goodImagePpi} PPI. It will be acceptable rather than crisp.`]
}

function strokeOf(element: DesignElement): number {
  if (element.type === 'line') return element.strokeWidth ?? 2
  return 'border' in element ? (element.border?.width ?? 0) : 0
}

function checkStroke(element: DesignElement, limits: Limits): Problem | null {
  const { minStrokePt } = limits
  const width = pointsOf(strokeOf(element), limits)
  if (!(width > 0) || width >= minStrokePt) return null
  const detail =
    'A line this fine can print broken, or disappear entirely, depending on the press and the paper. Thicken it or accept that it may not survive.'
  return ['warning', 'hairline', `Rule is thinner than ${minStrokePt}pt`, detail]
}

function checkText(element: DesignElement, limits: Limits, cut: PreflightOptions['cut']): Problem[] {
  if (!isTextFrame(element)) return []
  if (!storyIdOf(element) && cut?.has(element.id))
    return [
      ['error', 'overset', 'Text does not fit and will not print', 'Some of its words are cut off. Enlarge the frame or cut the copy.'],
    ]
  const { minTextPt } = limits
  const { flowLines = [], overset } = element
  const smallest = pointsOf(Math.min(...flowLines.map(({ size }) => size)), limits)
  const tiny: Problem[] =
    smallest < minTextPt
      ? [
          [
            ...(['warning', 'tiny-text', `Text is about ${smallest.toFixed(1)}pt`] as const),
            `Under ${minTextPt}pt is hard to read in print and can fill in on absorbent paper.`,
          ],
        ]
      : []
  const lost: Problem = [
    ...(['error', 'overset', 'Text does not fit and will not print'] as const),
    'The end of this story has nowhere to go. Enlarge the frame, link it onward, or cut the copy.',
  ]
  return overset ? [...tiny, lost] : tiny
}

/** What runs over the edge of its page is trimmed off or not printed at all: of a table these are words. */
export function isTableCut({ width, height }: Pick<DesignBody, 'width' | 'height'>, element: DesignElement): boolean {
  if (element.type !== 'table') return false
  const { x, y, w, h } = element
  return x < -1 || y < -1 || x + w > width + 1 || y + h > height + 1
}

function checkTable(design: DesignBody, element: DesignElement, cut: PreflightOptions['cut']): Problem | null {
  if (element.type !== 'table' || !(cut?.has(element.id) || isTableCut(design, element))) return null
  const detail = 'Its last rows or columns are cut off. Make its text smaller, or put them into another table.'
  return ['error', 'table-cut', 'This table runs past its page', detail]
}

function checkTrim({ width, height, bleed = 0 }: DesignBody, element: DesignElement, { pixelsPerInch }: Limits): Problem | null {
  /** An eighth of an inch. */
  const safeMargin = pixelsPerInch / 8
  const { x, y, w, h } = boxOf(element as SlideElement)
  const isNear = x < safeMargin || y < safeMargin || x + w > width - safeMargin || y + h > height - safeMargin
  const isBleeding = bleed > 0 && (x <= 0 || y <= 0 || x + w >= width || y + h >= height)
  if (!isNear || isBleeding) return null
  const detail =
    'Trimming moves by a millimetre or two, so anything this near the edge may be cut into. Pull it in, or run it fully off the page so it bleeds.'
  return ['warning', 'trim-safety', 'This sits close to the trimmed edge', detail]
}

function checkDocument(design: DesignBody): Problem[] {
  const { background, bleed = 0 } = design
  const inks = usedInks(design)
  const found: Problem[] = []
  if (bleed > 0 && (!background || background.type === 'none')) {
    const detail = 'Only elements that run off the edge will bleed. If the page should print edge to edge, give it a background.'
    found.push(['info', 'bleed-empty', 'Bleed is set but the page has no background', detail])
  }
  if (inks.length) {
    const title = `${inks.length} spot ink${inks.length === 1 ? '' : 's'}: ${inks.join(', ')}`
    const detail =
      'Each spot ink is a separate plate and is priced as one. Convert them to process if the job does not need exact colour matching.'
    found.push(['info', 'spot-inks', title, detail])
  }
  return found
}

const SEVERITIES: readonly PreflightSeverity[] = ['error', 'warning', 'info']

export function preflightDesign(design: DesignBody, options: PreflightOptions = {}): PreflightFinding[] {
  const { cut, drawings, ...own } = options
  const limits = { ...LIMITS, pixelsPerInch: printedPixelsPerInch(design), ...own }
  const findings: PreflightFinding[] = []
  const add = (problem: Problem | null, page?: number, elementId?: string) => {
    if (!problem) return
    const [severity, rule, title, detail] = problem
    const place = { ...(page !== undefined && { page }), ...(elementId && { elementId }) }
    findings.push({ id: findingId(rule, page, elementId), rule, severity, ...place, title, detail })
  }
  for (const page of design.pages.keys()) {
    for (const element of shownElements(design, page)) {
      const lost = checkTable(design, element, cut)
      const problems = [
        element.type === 'image' ? checkImage(element, limits, drawings) : null,
        checkStroke(element, limits),
        ...checkText(element, limits, cut),
        lost ?? checkTrim(design, element, limits),
      ]
      for (const problem of problems) add(problem, page, element.id)
    }
  }
  for (const problem of checkDocument(design)) add(problem)
  const rank = ({ severity }: PreflightFinding) => SEVERITIES.indexOf(severity)
  return findings.sort((a, b) => rank(a) - rank(b) || a.id.localeCompare(b.id))
}
