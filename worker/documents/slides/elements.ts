// The elements of a slide in PowerPoint's own. The writer changes the options it is given, so each element gets new ones.
import type PptxGenJS from 'pptxgenjs'
import { readableTextOn } from '../../../shared/colours.ts'
import { CHART_PALETTE } from '../../../shared/design/render/chartSvg.ts'
import { fileAddressOf } from '../../../shared/fileAddress.ts'
import { isOutline } from '../../../shared/slides/outline.ts'
import { shapeInk, USUAL_INSETS } from '../../../shared/slides/shapeWords.ts'
import { columnShares, shownCells } from '../../../shared/slides/tables.ts'
import { hasWords, listNumber } from '../../../shared/slides/text.ts'
import {
  type Border,
  type Fill,
  type Paragraph,
  SLIDE_H,
  SLIDE_W,
  type SlideElement,
  type SlideTheme,
  type TextElement,
  type Words,
} from '../../../shared/slides/types.ts'
import { hexColor, xmlText } from '../ooxml.ts'
import type { StoredPictures } from '../pictures.ts'
import { fitPicture } from './fitPicture.ts'
import { gradientName } from './gradients.ts'
import { SINGLE_LINE, USUAL_LINE } from './lines.ts'
import { outlinePoints } from './outlinePoints.ts'
import { borderName } from './pictureBorders.ts'

type Page = PptxGenJS.Slide
type Of<T extends SlideElement['type']> = Extract<SlideElement, { type: T }>

export const IN_W = 13.333
export const IN_H = 7.5
const across = (length: number) => (length / SLIDE_W) * IN_W
const down = (length: number) => (length / SLIDE_H) * IN_H
const points = (size: number) => size * 0.75

const SHADOWS = { sm: { blur: 3, offset: 2 }, md: { blur: 6, offset: 4 }, lg: { blur: 10, offset: 7 } } as const

const placeOf = ({ x, y, w, h }: Pick<SlideElement, 'x' | 'y' | 'w' | 'h'>) => ({ x: across(x), y: down(y), w: across(w), h: down(h) })
function frameOf({ rotation, shadow }: SlideElement) {
  const { blur, offset } = SHADOWS[shadow ?? 'lg'] ?? SHADOWS.lg
  return {
    ...(rotation && { rotate: Math.round(rotation) }),
    ...(shadow && { shadow: { type: 'outer' as const, angle: 45, color: '000000', opacity: 0.4, blur, offset } }),
  }
}

/** Of a gradient, its first colour; the writer knows no others, and `withGradients` puts the second beside it. */
const colorOfFill = (fill: Fill | undefined) => (fill && fill.type !== 'none' ? hexColor(fill.color) : undefined)
const fillOf = (fill: Fill | undefined, opacity = 1, otherwise?: string) => {
  const color = colorOfFill(fill) ?? (fill?.type === 'solid' ? otherwise : undefined)
  const second = fill?.type === 'gradient' ? hexColor(fill.color2) : undefined
  return {
    ...(color && { fill: { color, transparency: seeThrough(opacity) } }),
    ...(color && second && fill?.type === 'gradient' && { objectName: gradientName(second, fill.angle) }),
  }
}
const seeThrough = (opacity = 1) => Math.round((1 - opacity) * 100)
const dashOf = ({ style }: Border): 'dash' | 'sysDot' | 'solid' => (style === 'dashed' ? 'dash' : style === 'dotted' ? 'sysDot' : 'solid')
const lineOf = (border: Border | undefined, opacity?: number) =>
  border && border.width > 0
    ? {
        line: {
          color: hexColor(border.color) ?? '000000',
          width: points(border.width),
          transparency: seeThrough(opacity),
          dashType: dashOf(border),
        },
      }
    : {}
const faceOf = (family: string | undefined) => xmlText((family ?? '').split(',')[0]?.replace(/["']/g, '').trim() || 'Inter')

/** False when there is nothing to show. */
export async function addElement(page: Page, element: SlideElement, theme: SlideTheme, files: StoredPictures): Promise<unknown> {
  switch (element.type) {
    case 'text':
      return addText(page, element, theme)
    case 'image':
      return addImage(page, element, files)
    case 'shape':
      return addShape(page, element, theme)
    case 'line':
      return addLine(page, element, theme)
    case 'widget':
      page.addText('Embedded work widget', {
        ...placeOf(element),
        ...frameOf(element),
        fontSize: 10,
        color: 'A8A29E',
        align: 'center',
        valign: 'middle',
        line: { color: 'D6D3D1', width: 1 },
      })
      return
    case 'chart':
      return addChart(page, element)
    case 'table':
      return addTable(page, element, theme)
  }
}

/** `ink`: of words without a colour of their own. */
function runsOf(words: Words & { opacity?: number }, theme: SlideTheme, ink = theme.textColor): PptxGenJS.TextProps[] {
  const { paragraphs, fontFamily, lineHeight = USUAL_LINE, opacity } = words
  const fontFace = faceOf(fontFamily ?? theme.fontBody)
  const runs = paragraphs.flatMap(({ runs: given, align = 'left', listStyle, bulletLevel = 0 }, at) => {
    const own = given.length ? given : [{ text: '' }]
    const isListed = (listStyle === 'bullet' || listStyle === 'number') && given.some(({ text }) => text)
    return own.map((run, index) => ({
      text: xmlText(run.text),
      options: {
        bold: !!run.bold,
        italic: !!run.italic,
        ...(run.underline && { underline: { style: 'sng' as const } }),
        color: hexColor(run.color) ?? hexColor(ink) ?? '000000',
        transparency: seeThrough(opacity),
        fontSize: points(run.fontSize ?? theme.bodyStyle.fontSize),
        fontFace,
        align,
        lineSpacingMultiple: lineHeight / SINGLE_LINE,
        ...(bulletLevel > 0 && { indentLevel: bulletLevel }),
        // On each run it would make each one a paragraph of its own.
        ...(isListed &&
          index === 0 && {
            bullet: listStyle === 'number' ? { type: 'number' as const, numberStartAt: listNumber(paragraphs, runStart(words, at)) } : true,
          }),
        ...(index === own.length - 1 && at < paragraphs.length - 1 && { breakLine: true }),
      },
    }))
  })
  return runs.length ? runs : [{ text: '' }]
}

function addText(page: Page, element: TextElement, theme: SlideTheme) {
  const { vAlign = 'top', fill, border, opacity } = element
  page.addText(runsOf(element, theme), {
    ...placeOf(element),
    ...frameOf(element),
    ...fillOf(fill, opacity),
    ...lineOf(border, opacity),
    margin: 0,
    valign: vAlign,
  })
}

/** Where the numbers begin that the other program counts on by itself. */
const runStart = ({ paragraphs }: Words, at: number) => {
  const level = paragraphs[at]?.bulletLevel ?? 0
  const goesOn = ({ runs, listStyle, bulletLevel = 0 }: Paragraph) =>
    listStyle === 'number' && bulletLevel === level && runs.some(({ text }) => text)
  const end = paragraphs.slice(0, at).findLastIndex((paragraph) => !goesOn(paragraph))
  return end + 1
}

async function addImage(page: Page, element: Of<'image'>, files: StoredPictures) {
  const { src, alt, opacity = 1, border, cornerRadius = 0 } = element
  const picture = await fitPicture({ ...element, src: fileAddressOf(src) }, files)
  if (!picture) return false
  const round = cornerRadius / Math.min(picture.box.w, picture.box.h)
  page.addImage({
    ...placeOf(picture.box),
    ...frameOf(element),
    data: `image/${picture.type};base64,${Buffer.from(picture.data).toString('base64')}`,
    altText: xmlText(alt ?? ''),
    ...(opacity < 1 && { transparency: seeThrough(opacity) }),
    ...(border &&
      border.width > 0 && {
        objectName: borderName({
          color: hexColor(border.color) ?? '000000',
          width: points(border.width),
          dash: dashOf(border),
          opacity,
          round,
        }),
      }),
  })
}

function addShape(page: Page, element: Of<'shape'>, theme: SlideTheme) {
  const { shape, cornerRadius, fill, border, w, h, opacity, outline, insets = USUAL_INSETS } = element
  const radius = cornerRadius ?? (shape === 'roundRect' ? 16 : 0)
  const isDrawn = isOutline(outline)
  const isRound = !isDrawn && radius > 0 && (shape === 'roundRect' || shape === 'rect')
  const name = isDrawn ? 'custGeom' : isRound ? 'roundRect' : shape === 'ellipse' || shape === 'triangle' ? shape : 'rect'
  const look = {
    ...placeOf(element),
    ...frameOf(element),
    ...fillOf(fill, opacity, hexColor(theme.accent)),
    ...lineOf(border, opacity),
    // Inches here, and never more than half of the shorter side.
    ...(isDrawn && { points: outlinePoints(outline, { w, h }, { across, down }) }),
    ...(isRound && { rectRadius: across(Math.min(radius, Math.min(w, h) / 2)) }),
  }
  if (!hasWords(element)) return void page.addShape(name as PptxGenJS.SHAPE_NAME, look)
  page.addText(runsOf(element, theme, shapeInk(element)), {
    ...look,
    shape: name as PptxGenJS.SHAPE_NAME,
    // The writer's own order.
    margin: [insets.left, insets.right, insets.bottom, insets.top].map(points) as [number, number, number, number],
    valign: element.vAlign ?? 'middle',
  })
}

function addLine(page: Page, element: Of<'line'>, theme: SlideTheme) {
  const { x, y, w, h, stroke, strokeWidth = 2, arrowEnd, x2 = x + w, y2 = y + h, opacity } = element
  const box = { x: Math.min(x, x2), y: Math.min(y, y2), w: Math.abs(x2 - x), h: Math.abs(y2 - y) }
  page.addShape('line' as PptxGenJS.SHAPE_NAME, {
    ...placeOf(box),
    ...frameOf(element),
    ...(x2 < x && { flipH: true }),
    ...(y2 < y && { flipV: true }),
    line: {
      color: hexColor(stroke) ?? hexColor(theme.accent) ?? '000000',
      width: points(strokeWidth),
      transparency: seeThrough(opacity),
      endArrowType: arrowEnd ? 'triangle' : 'none',
    },
  })
}

const CHARTS = { bar: 'bar', line: 'line', scatter: 'line', pie: 'pie', area: 'area' } as const

function addChart(page: Page, element: Of<'chart'>) {
  const { type, title, data, stacked, straight } = element.chart
  // Points need numbers to stand over.
  const across = data.categories.map(Number)
  const isScattered = type === 'scatter' && across.length > 0 && across.every(Number.isFinite)
  const kind = isScattered ? 'scatter' : (CHARTS[type] ?? 'bar')
  const series = data.series.map(({ name, values }) => ({
    name: xmlText(name) || 'Series',
    labels: data.categories.map(xmlText),
    values: data.categories.map((_, at) => (Number.isFinite(values[at]) ? (values[at] as number) : 0)),
  }))
  if (!series.length) return false
  const colors = CHART_PALETTE.map((color) => color.slice(1))
  const coloured = kind === 'pie' ? data.categories : isScattered ? [...series, 'X'] : series
  const shown = kind === 'pie' ? series.slice(0, 1) : isScattered ? [{ name: 'X', values: across }, ...series] : series
  page.addChart(kind as PptxGenJS.CHART_NAME, shown, {
    ...placeOf(element),
    // On white paper in every theme, as on the slide.
    chartArea: { fill: { color: 'FFFFFF' } },
    ...(isScattered && { lineSize: 0 }),
    // With more colours than series, each bar of a single one would have its own.
    chartColors: coloured.map((_, at) => colors[at % colors.length] ?? '000000'),
    showLegend: kind === 'pie' || series.length > 1,
    ...(kind === 'line' && { lineSmooth: !straight }),
    legendPos: 'b',
    ...(title && { showTitle: true, title: xmlText(title) }),
    ...(stacked && (kind === 'bar' || kind === 'area') && { barGrouping: 'stacked' }),
  })
}

function addTable(page: Page, element: Of<'table'>, theme: SlideTheme) {
  const { cells, headerRow, accent, fontSize = 16 } = element
  const columns = Math.max(0, ...cells.map((row) => row.length))
  if (!columns) return false
  const edge = hexColor(accent) ?? 'E2E8F0'
  // A writer of merged cells wants all rows as long as the longest.
  const whole = { ...element, cells: cells.map((row) => Array.from({ length: columns }, (_, c) => row[c] ?? '')) }
  const rows = shownCells(whole).map((row, at) =>
    row.map(({ text, rowSpan, colSpan, fill, look = {} }) => {
      const isHead = headerRow && at === 0
      const ground = hexColor(fill) ?? (isHead ? edge : undefined)
      return {
        text: xmlText(text),
        options: {
          ...((isHead || look.bold) && { bold: true }),
          ...(look.italic && { italic: true }),
          ...(look.underline && { underline: { style: 'sng' as const } }),
          ...(look.align && { align: look.align }),
          ...(ground && { fill: { color: ground }, color: hexColor(readableTextOn(`#${ground}`)) ?? '000000' }),
          ...(look.color && { color: hexColor(look.color) ?? '000000' }),
          ...(rowSpan > 1 && { rowspan: rowSpan }),
          ...(colSpan > 1 && { colspan: colSpan }),
        },
      }
    }),
  )
  const place = placeOf(element)
  const shares = columnShares(whole)
  page.addTable(rows, {
    ...place,
    ...(shares && { colW: shares.map((share) => (Number(place.w) * share) / 100) }),
    border: { type: 'solid', pt: 1, color: edge },
    fontSize: points(fontSize),
    color: hexColor(theme.textColor) ?? '000000',
    valign: 'middle',
    rowH: rows.map(() => down(element.h) / rows.length),
  })
}
