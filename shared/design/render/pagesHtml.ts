// Designs as whole documents: one page, all of them, or one with bleed and crop marks.
import { isSlideElement } from '../../slides/deck.ts'
import { slideInk } from '../../slides/ink.ts'
import type { Fill } from '../../slides/types.ts'
import { elementVisible, masterForPage, pageCountOf, pageNumberOf, resolveMasterElements } from '../pages.ts'
import { printedPixelsPerInch } from '../sizes.ts'
import { DESIGN_CANVAS_THEME } from '../theme.ts'
import type { DesignBody, DesignElement, DesignPage } from '../types.ts'
import { elementHtml, fillRule } from './elementHtml.ts'

const RESET =
  '<meta charset="utf-8"><style>*{box-sizing:border-box}html,body{margin:0;padding:0}body{font-family:Inter,system-ui,sans-serif}</style>'
const MARK_MARGIN = 24
const MARK = 14
/** Marks are as large on paper whatever the pixels of the page are. */
const markScale = (design: DesignBody) => printedPixelsPerInch(design) / 96

const documentOf = (inside: string, style = '') => `<!doctype html><html><head>${RESET}${style}</head><body>${inside}</body></html>`
/** Of words without a size or colour of their own, as the canvas draws them. */
const wordsOn = (background: Fill) =>
  `;color:${slideInk({ background }, DESIGN_CANVAS_THEME)};font-size:${DESIGN_CANVAS_THEME.bodyStyle.fontSize}px;line-height:1.35`
const groundOf = (fill: Fill | undefined) => fillRule(fill) || '#ffffff'
const inOrder = (elements: readonly DesignElement[]) => [...elements].sort((a, b) => (a.z ?? 0) - (b.z ?? 0))

/** What came from outside unchecked is passed over where it cannot be drawn. */
const drawn = (design: DesignBody, elements: readonly DesignElement[]) =>
  inOrder(elements.filter((element) => isSlideElement(element) && elementVisible(design, element)))
    .map(elementHtml)
    .join('')

/** The master's elements below the page's own. */
export function pageElementsHtml(design: DesignBody, index: number): string {
  const page = design.pages[index]
  const master = masterForPage(design, page)
  const numbers = { page: pageNumberOf(design, index), pages: pageCountOf(design) }
  const below = master ? drawn(design, resolveMasterElements({ elements: master.elements.filter(isSlideElement) }, numbers)) : ''
  return below + drawn(design, page?.elements ?? design.elements)
}

const sized = ({ width, height }: { width: number; height: number }) => `width:${width}px;height:${height}px`
/** What lies below the last page would be given a sheet of its own, hidden or not. */
const SHEET = 'position:relative;contain:strict;overflow:hidden'

const pageHtml = (design: DesignBody, page: DesignPage | undefined, index: number, more = '') =>
  `<div style="${SHEET};${sized(design)};background:${groundOf(page?.background ?? design.background)}${wordsOn(page?.background ?? design.background)}${more}">${pageElementsHtml(design, index)}</div>`

export const designToHtml = (design: DesignBody): string =>
  documentOf(pageHtml(design, design.pages[design.activePage], design.activePage), `<style>html,body{${sized(design)}}</style>`)

export const designToHtmlAllPages = (design: DesignBody): string =>
  documentOf(
    design.pages
      .map((page, index) => pageHtml(design, page, index, index < design.pages.length - 1 ? ';page-break-after:always' : ''))
      .join(''),
  )

export interface PrintOptions {
  bleed?: number
  cropMarks?: boolean
}
export function designPrintSize(design: DesignBody, { bleed: wanted = design.bleed ?? 0, cropMarks }: PrintOptions = {}) {
  const { width, height } = design
  const bleed = Math.max(0, Math.round(wanted))
  const markMargin = (cropMarks ?? bleed > 0) ? MARK_MARGIN * markScale(design) : 0
  const around = 2 * (bleed + markMargin)
  return { bleed, markMargin, pageWidth: width + around, pageHeight: height + around }
}

/** Two at each corner, outside the bleed and in line with the trimmed edges. */
function cropMarks({ width, height }: { width: number; height: number }, trim: number, bleed: number, scale: number): string {
  const mark = MARK * scale
  const [left, top, right, bottom] = [trim, trim, width - trim, height - trim]
  const lines: number[][] = []
  for (const x of [left, right]) {
    lines.push([x, top - bleed - mark, x, top - bleed], [x, bottom + bleed, x, bottom + bleed + mark])
  }
  for (const y of [top, bottom]) {
    lines.push([left - bleed - mark, y, left - bleed, y], [right + bleed, y, right + bleed + mark, y])
  }
  const marks = lines.map(([x1, y1, x2, y2]) => `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"/>`)
  return `<svg width="${width}" height="${height}" style="position:absolute;top:0;left:0;pointer-events:none" stroke="#000" stroke-width="${0.75 * scale}">${marks.join('')}</svg>`
}

function printPage(design: DesignBody, index: number, options: PrintOptions, more = ''): string {
  const { bleed, markMargin, pageWidth, pageHeight } = designPrintSize(design, options)
  const { width, height, pages } = design
  const paper = { width: pageWidth, height: pageHeight }
  const trim = markMargin + bleed
  const ground = groundOf(pages[index]?.background)
  const at = (place: number) => `position:absolute;left:${place}px;top:${place}px`
  // What reaches past the bleed would lie over the marks.
  const bled = `${at(markMargin)};${sized({ width: width + 2 * bleed, height: height + 2 * bleed })};overflow:hidden;background:${ground}`
  const inside = [
    `<div style="${bled}"><div style="${at(bleed)};${sized(design)}${wordsOn(pages[index]?.background ?? design.background)}">${pageElementsHtml(design, index)}</div></div>`,
    markMargin ? cropMarks(paper, trim, bleed, markScale(design)) : '',
  ]
  return `<div style="${SHEET};${sized(paper)};background:#ffffff${more}">${inside.join('')}</div>`
}

export function designPrintHtml(design: DesignBody, options: PrintOptions = {}): string {
  const { pageWidth, pageHeight } = designPrintSize(design, options)
  const paper = { width: pageWidth, height: pageHeight }
  return documentOf(printPage(design, design.activePage, options), `<style>html,body{${sized(paper)}}</style>`)
}

/** The press takes the whole publication, not the page that happens to be open. */
export const designPrintHtmlAllPages = (design: DesignBody, options: PrintOptions = {}): string =>
  documentOf(
    design.pages
      .map((_, index) => printPage(design, index, options, index < design.pages.length - 1 ? ';page-break-after:always' : ''))
      .join(''),
  )
