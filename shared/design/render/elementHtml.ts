// Elements of slides and designs as markup, for paper and files. They look as the editors draw them.

import { readableTextOn } from '../../colours.ts'
import { fileAddressOf } from '../../fileAddress.ts'
import { escapeHtml } from '../../printing/escapeHtml.ts'
import { safeColor, safeFont, styleText } from '../../printing/safeStyle.ts'
import { isOutline, outlinePath, outlineStroke } from '../../slides/outline.ts'
import { chartScale, cropToBackground, fillToCss, isCropped, LEVEL_STEP } from '../../slides/paint.ts'
import { shapeInk, wordInsets } from '../../slides/shapeWords.ts'
import { columnShares, shownCells } from '../../slides/tables.ts'
import { hasWords, lineSize, listNumber, paragraphText } from '../../slides/text.ts'
import { type Border, type Fill, type Outline, type Paragraph, SHADOWS, type SlideElement, type Words } from '../../slides/types.ts'
import type { FlowLine, StoryFrame } from '../types.ts'
import { chartToSvg } from './chartSvg.ts'

type Of<T extends SlideElement['type']> = Extract<SlideElement, { type: T }>

/** Nothing for no fill, and for one that is no colour. */
export const fillRule = (fill: Fill | undefined): string => {
  if (!fill || fill.type === 'none') return ''
  const color = safeColor(fill.color)
  if (fill.type === 'solid') return color
  const end = safeColor(fill.color2)
  const angle = Number.isFinite(fill.angle) ? { angle: fill.angle as number } : {}
  return fillToCss({ type: 'gradient', ...(color && { color }), ...(end && { color2: end }), ...angle }) ?? ''
}
const borderRule = (border: Border | undefined): string => {
  const color = safeColor(border?.color)
  const style = /^(?:solid|dashed|dotted|double)$/.test(border?.style ?? '') ? border?.style : 'solid'
  return border && border.width > 0 && color ? `${Number(border.width)}px ${style} ${color}` : ''
}
const shadowRule = ({ shadow }: SlideElement): string => (shadow && Object.hasOwn(SHADOWS, shadow) ? SHADOWS[shadow] : '')
const px = (length: number | undefined) => (Number.isFinite(length) ? `${length}px` : '')

export function elementHtml(element: SlideElement): string {
  const { type, x, y, w, h, rotation, opacity, cornerRadius } = element
  const isFramed = type !== 'shape' && type !== 'line'
  const style = styleText({
    position: 'absolute',
    left: px(x),
    top: px(y),
    width: px(w),
    // Of a table no row is cut off: its frame may have been made for less.
    height: type !== 'table' && px(h),
    // A line may have no height at all, and a shape has its shadow around it.
    overflow: isFramed && 'hidden',
    transform: !!rotation && `rotate(${Number(rotation)}deg)`,
    opacity: Number.isFinite(opacity) && Number(opacity),
    'border-radius': isFramed && !!cornerRadius && px(cornerRadius),
    'box-shadow': isFramed && shadowRule(element),
  })
  return `<div style="${style}">${contentHtml(element)}</div>`
}

function contentHtml(element: SlideElement): string {
  switch (element.type) {
    case 'text':
      return textHtml(element)
    case 'image':
      return imageHtml(element)
    case 'shape':
      return shapeHtml(element) + (hasWords(element) ? shapeWordsHtml(element) : '')
    case 'line':
      return lineHtml(element)
    case 'widget':
      return '<div style="display:flex;align-items:center;justify-content:center;width:100%;height:100%;border:1px solid #d6d3d1;border-radius:8px;color:#78716c;font:12px system-ui,sans-serif">Embedded work widget</div>'
    case 'table':
      return tableHtml(element)
    case 'chart':
      return chartHtml(element)
  }
}

const whole = { width: '100%', height: '100%' }

const SIDES = { left: 'flex-start', center: 'center', right: 'flex-end', justify: 'flex-start' } as const
function lineOfText(paragraph: Paragraph, listedAs: number, fontSize?: number): string {
  const { runs, align = 'left', listStyle = 'none', bulletLevel = 0 } = paragraph
  const words = runs.map(({ text, bold, italic, underline, color, fontSize }) => {
    const style = styleText({
      'font-weight': bold && 700,
      'font-style': italic && 'italic',
      'text-decoration': underline && 'underline',
      color: safeColor(color),
      'font-size': px(fontSize),
    })
    return `<span${style && ` style="${style}"`}>${escapeHtml(text) || '\u200b'}</span>`
  })
  const sign = paragraphText(paragraph) && { bullet: '•', number: `${listedAs}.`, none: '' }[listStyle]
  const [first] = runs
  const look = styleText({ flex: 'none', opacity: 0.7, color: safeColor(first?.color), 'font-size': px(first?.fontSize) })
  const marker = sign ? `<span style="${look}">${sign}</span>` : ''
  const side = SIDES[align] ?? SIDES.left
  const row = styleText({
    display: 'flex',
    gap: '8px',
    'font-size': px(fontSize),
    'white-space': 'pre-wrap',
    'overflow-wrap': 'anywhere',
    'justify-content': side,
    'margin-inline-start': !!bulletLevel && px(bulletLevel * LEVEL_STEP),
  })
  const isKnown = Object.hasOwn(SIDES, align)
  return `<div style="${row}">${marker}<span style="min-width:0;text-align:${isKnown ? align : 'left'}">${words.join('')}</span></div>`
}

/** A line of a story where it was laid. Nothing is laid out here. */
function flowLineHtml(line: FlowLine): string {
  const { x, y, w, lh, size, text, rule, bullet, dropCap, lastOfPara } = line
  const isWide = line.align === 'justify' && !lastOfPara
  const own = { position: 'absolute', 'font-family': safeFont(line.family), color: safeColor(line.color) }
  const at = (left: number, top: number) => ({ left: px(left), top: px(top) })
  const words = styleText({
    ...own,
    ...at(x, y),
    width: px(w),
    'line-height': px(lh),
    'font-size': px(size),
    'font-weight': line.bold && 700,
    'font-style': line.italic && 'italic',
    'letter-spacing': !!line.letterSpacing && px(line.letterSpacing),
    'white-space': 'pre',
    'text-align': isWide ? 'justify' : Object.hasOwn(SIDES, line.align) && line.align !== 'justify' ? line.align : 'left',
    'text-align-last': isWide && 'justify',
  })
  const above =
    rule &&
    styleText({
      position: 'absolute',
      ...at(x, y - 0.55 * size),
      width: px(w * rule.width),
      height: px(rule.thickness),
      background: safeColor(rule.color),
    })
  const sign = styleText({
    ...own,
    ...at(x - 1.4 * size, y),
    width: px(1.15 * size),
    'text-align': 'right',
    'line-height': px(lh),
    'font-size': px(size),
  })
  const cap =
    dropCap &&
    styleText({
      ...own,
      ...at(x - dropCap.width - 0.12 * size, y),
      'font-size': px(dropCap.size),
      'line-height': px(dropCap.size),
      'font-weight': 700,
    })
  return [
    above && `<div style="${above}"></div>`,
    bullet && `<div style="${sign}">${escapeHtml(bullet)}</div>`,
    dropCap && `<div style="${cap}">${escapeHtml(dropCap.text)}</div>`,
    `<div style="${words}">${escapeHtml(text) || '\u200b'}</div>`,
  ]
    .filter(Boolean)
    .join('')
}

const STANDS = { top: 'flex-start', middle: 'center', bottom: 'flex-end' } as const

function textHtml(element: Of<'text'> & StoryFrame): string {
  const { vAlign = 'top', fill, border, flowLines } = element
  if (flowLines?.length) {
    const frame = styleText({ ...whole, background: fillRule(fill), border: borderRule(border) })
    return `<div style="${frame}">${flowLines.map(flowLineHtml).join('')}</div>`
  }
  return wordsHtml(element, vAlign, { background: fillRule(fill), border: borderRule(border) })
}

function wordsHtml(words: Words, vAlign: keyof typeof STANDS, look: Readonly<Record<string, string>>): string {
  const { paragraphs, fontFamily, lineHeight } = words
  const style = styleText({
    ...whole,
    display: 'flex',
    'flex-direction': 'column',
    'justify-content': STANDS[vAlign],
    'font-family': safeFont(fontFamily),
    'line-height': !!lineHeight && Number(lineHeight),
    ...look,
  })
  return `<div style="${style}">${(paragraphs ?? []).map((paragraph, at) => lineOfText(paragraph, listNumber(paragraphs, at), lineSize(words, paragraph))).join('')}</div>`
}

function shapeWordsHtml(element: Of<'shape'> & Words): string {
  const { top, right, bottom, left } = wordInsets(element)
  const padding = [top, right, bottom, left].map(px).join(' ')
  return wordsHtml(element, element.vAlign ?? 'middle', {
    position: 'absolute',
    top: '0',
    left: '0',
    'box-sizing': 'border-box',
    padding,
    color: safeColor(shapeInk(element)),
  })
}

function imageHtml({ src, fit = 'contain', crop, border }: Of<'image'>): string {
  const address = fileAddressOf(src)
  if (!/^(?:zv-file:\/\/|data:image\/)/i.test(address)) return ''
  const edge = borderRule(border)
  if (isCropped(crop)) {
    const { size, position } = cropToBackground(crop)
    const url = `url('${address.replace(/['\\\n()]/g, encodeURIComponent)}')`
    const look = { 'background-image': url, 'background-size': size, 'background-position': position, 'background-repeat': 'no-repeat' }
    return `<div style="${styleText({ ...whole, ...look, border: edge })}"></div>`
  }
  const way = /^(?:contain|cover|fill)$/.test(fit) ? fit : 'contain'
  return `<img alt="" src="${escapeHtml(address)}" style="${styleText({ ...whole, 'object-fit': way, border: edge })}">`
}

function chartHtml({ chart, w, h }: Of<'chart'>): string {
  const scale = chartScale({ w, h })
  if (scale === 1) return chartToSvg(chart, w, h)
  const drawn = chartToSvg(chart, w / scale, h / scale)
  return drawn.replace(/ width="[^"]*" height="[^"]*"/, ` width="${w}" height="${h}"`)
}

/** Its gradient runs as that of other shapes does. */
function outlineHtml(element: Of<'shape'>, outline: Outline): string {
  const { id, fill, border, shadow, w, h } = element
  const color = safeColor(fill?.type === 'none' ? undefined : fill?.color) || 'none'
  const isGradient = fill?.type === 'gradient'
  const name = `fill-${escapeHtml(id)}`
  const stops = isGradient
    ? `<linearGradient id="${name}" gradientTransform="rotate(${(Number(fill.angle ?? 135) || 0) - 90} 0.5 0.5)"><stop stop-color="${color}"/><stop offset="1" stop-color="${safeColor(fill.color2) || color}"/></linearGradient>`
    : ''
  const edge = safeColor(border?.color) ? outlineStroke(element) : {}
  const stroke = Object.entries(edge).map(([key, value]) => ` ${key}="${value}"`)
  const path = `<path d="${outlinePath(outline, { w, h })}" fill="${isGradient ? `url(#${name})` : color}" fill-rule="evenodd" stroke-linejoin="round"${stroke.join('')}/>`
  const style = styleText({
    position: 'absolute',
    top: '0',
    left: '0',
    overflow: 'visible',
    filter: shadow && `drop-shadow(${shadowRule(element)})`,
  })
  return `<svg width="${Number(w)}" height="${Number(h)}" style="${style}">${stops}${path}</svg>`
}

function shapeHtml(element: Of<'shape'>): string {
  const { shape, fill, border, cornerRadius, shadow, outline } = element
  if (isOutline(outline)) return outlineHtml(element, outline)
  const background = fillRule(fill) || 'transparent'
  if (shape === 'triangle') {
    const inside = styleText({ ...whole, background, 'clip-path': 'polygon(50% 0%, 0% 100%, 100% 100%)' })
    const filter = shadow && `drop-shadow(${shadowRule(element)})`
    return `<div style="${styleText({ ...whole, filter })}"><div style="${inside}"></div></div>`
  }
  const radius = shape === 'ellipse' ? '50%' : px(cornerRadius ?? (shape === 'roundRect' ? 16 : 0))
  const look = { background, 'border-radius': radius, border: borderRule(border), 'box-shadow': shadowRule(element) }
  return `<div style="${styleText({ ...whole, ...look })}"></div>`
}

function lineHtml({ id, x, y, w, h, stroke, strokeWidth = 2, arrowEnd, x2 = x + w, y2 = y + h }: Of<'line'>): string {
  const color = safeColor(stroke) || '#1c1917'
  const arrow = `arrow-${escapeHtml(id)}`
  const marker = `<marker id="${arrow}" markerWidth="10" markerHeight="10" refX="8" refY="3" orient="auto"><path d="M0,0 L0,6 L9,3 z" fill="${color}"/></marker>`
  const end = arrowEnd ? ` marker-end="url(#${arrow})"` : ''
  const line = `<line x1="0" y1="0" x2="${Number(x2) - x}" y2="${Number(y2) - y}" stroke="${color}" stroke-width="${Number(strokeWidth)}"${end}/>`
  return `<svg width="1" height="1" style="position:absolute;top:0;left:0;overflow:visible">${arrowEnd ? marker : ''}${line}</svg>`
}

function tableHtml(element: Of<'table'>): string {
  const { h, headerRow, fontSize = 16, accent } = element
  const edge = safeColor(accent) || '#e2e8f0'
  const rows = shownCells(element).map((row, at) => {
    const isHead = headerRow && at === 0
    const cells = row.map(({ text, rowSpan, colSpan, fill, look = {} }) => {
      const ground = safeColor(fill) || (isHead && edge)
      const style = styleText({
        padding: '4px 8px',
        overflow: 'hidden',
        border: `1px solid ${edge}`,
        'vertical-align': 'middle',
        'font-weight': (isHead || look.bold) && 700,
        'font-style': look.italic && 'italic',
        'text-decoration': look.underline && 'underline',
        'text-align': look.align && Object.hasOwn(SIDES, look.align) && look.align,
        background: ground,
        color: safeColor(look.color) || (ground && readableTextOn(ground)),
      })
      const spans = `${rowSpan > 1 ? ` rowspan="${rowSpan}"` : ''}${colSpan > 1 ? ` colspan="${colSpan}"` : ''}`
      return `<td${spans} style="${style}">${escapeHtml(text)}</td>`
    })
    return `<tr style="height:${100 / element.cells.length}%">${cells.join('')}</tr>`
  })
  const columns = columnShares(element)?.map((share) => `<col style="width:${share}%">`) ?? []
  const style = styleText({
    width: '100%',
    height: px(h),
    'border-collapse': 'collapse',
    'table-layout': 'fixed',
    'font-size': px(fontSize),
  })
  return `<table style="${style}">${columns.length ? `<colgroup>${columns.join('')}</colgroup>` : ''}<tbody>${rows.join('')}</tbody></table>`
}
