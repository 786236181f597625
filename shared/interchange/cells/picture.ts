// Copied cells as a picture, for places that hold pictures and no cells.
import { sanitizeCellFormat } from '../../sheets/sanitise.ts'
import { isPlainColour } from '../../writing/headingStyles.ts'
import type { SvgForm } from '../forms.ts'
import { lossesOf, partOfRows } from '../losses.ts'
import { guessHeaderRow } from '../textRows.ts'
import type { CellsBody } from './block.ts'
import { escapeMarkup, isNumeric } from './look.ts'

export const ROW = 24
const PADDING = 8
const SIZE = 12
const FONT = 'Inter, Helvetica, Arial, sans-serif'
const MOST_SIGNS = 500
const MOST_ROWS = 50
const MOST_COLUMNS = 20
const AUTO = { least: 48, most: 240 }
const GIVEN = { least: 24, most: 480 }
const COLOURS = {
  page: '#ffffff',
  header: '#eef0f4',
  label: '#f7f8fa',
  text: '#1f2430',
  error: '#b42318',
  rule: '#d9dde5',
  border: '#c3c8d2',
}

const isError = (text: string) => /^#(?:REF|VALUE|DIV\/0|N\/A|NAME|NUM|SPILL|CALC)[!?]?/.test(text)

/** Shares of the size of the type. */
function signWidth(sign: string): number {
  if (/[il.,:;'|!]/.test(sign)) return 0.28
  if (/[\sfjrt()[\]-]/.test(sign)) return 0.36
  if (/[mwMW@%]/.test(sign)) return 0.88
  if (/[A-Z]/.test(sign)) return 0.68
  return (sign.codePointAt(0) ?? 0) > 0x2e80 ? 1 : 0.56
}
const textWidth = (text: string, bold: boolean): number => {
  let width = 0
  for (const sign of text) width += signWidth(sign)
  return width * SIZE * (bold ? 1.06 : 1)
}

export function fitCellText(text: string, width: number, bold: boolean): { text: string; cut: boolean } {
  const [first = '', ...others] = text.split('\n')
  const line = first.replaceAll('\t', ' ')
  const isOver = others.some((other) => other.trim()) || line.length > MOST_SIGNS
  const shown = line.slice(0, MOST_SIGNS)
  if (!isOver && textWidth(shown, bold) <= width) return { text: shown, cut: false }
  const mark = textWidth('…', bold)
  if (mark > width) return { text: '', cut: true }
  let kept = ''
  let used = mark
  for (const sign of shown) {
    used += textWidth(sign, bold)
    if (used > width) break
    kept += sign
  }
  return { text: `${kept.trimEnd()}…`, cut: true }
}

export interface CellsPicture {
  value: SvgForm
  lossy: string[]
}

/** `rows`: as they are shown. Null when there is nothing in them. */
export function renderCellsSvg(
  rows: readonly (readonly string[])[],
  { formats = {}, merges = [], colWidths }: CellsBody,
): CellsPicture | null {
  const isFilled = (text: string | undefined) => !!text?.trim()
  const top = rows.findIndex((row) => row.some(isFilled))
  if (top < 0) return null
  const bottom = rows.findLastIndex((row) => row.some(isFilled))
  let left = Number.POSITIVE_INFINITY
  let right = 0
  for (const row of rows) {
    const from = row.findIndex(isFilled)
    if (from < 0) continue
    left = Math.min(left, from)
    right = Math.max(right, row.findLastIndex(isFilled))
  }
  const [allRows, allColumns] = [bottom - top + 1, right - left + 1]
  const [height, width] = [Math.min(allRows, MOST_ROWS), Math.min(allColumns, MOST_COLUMNS)]
  const grid = Array.from({ length: height }, (_, r) => Array.from({ length: width }, (__, c) => rows[top + r]?.[left + c] ?? ''))
  const styleAt = (r: number, c: number) => sanitizeCellFormat(formats[`${top + r},${left + c}`])
  const header = guessHeaderRow(grid)

  const anchors = new Map<string, { rows: number; columns: number }>()
  const owner = new Map<string, string>()
  for (const { r1, c1, r2, c2 } of merges) {
    const [r, c] = [r1 - top, c1 - left]
    const [lastR, lastC] = [Math.min(r2 - top, height - 1), Math.min(c2 - left, width - 1)]
    if (!(r >= 0 && c >= 0) || lastR < r || lastC < c || (lastR === r && lastC === c)) continue
    const keys = Array.from({ length: lastR - r + 1 }, (_, i) =>
      Array.from({ length: lastC - c + 1 }, (__, j) => `${r + i},${c + j}`),
    ).flat()
    if (keys.some((key) => owner.has(key))) continue
    for (const key of keys) owner.set(key, `${r},${c}`)
    anchors.set(`${r},${c}`, { rows: lastR - r + 1, columns: lastC - c + 1 })
  }

  const widths = Array.from({ length: width }, (_, c) => {
    const given = colWidths?.[left + c]
    if (given) return Math.round(Math.min(GIVEN.most, Math.max(GIVEN.least, given)))
    const widest = grid.reduce((most, row, r) => {
      if (owner.has(`${r},${c}`)) return most
      const bold = (header && r === 0) || styleAt(r, c)?.bold === true
      return Math.max(most, textWidth((row[c] ?? '').split('\n')[0]?.slice(0, MOST_SIGNS) ?? '', bold))
    }, 0)
    return Math.min(AUTO.most, Math.max(AUTO.least, Math.ceil(widest + 2 * PADDING + 2)))
  })
  const xs = [0]
  for (const one of widths) xs.push((xs.at(-1) ?? 0) + one)
  const body = grid.slice(header ? 1 : 0)
  const hasLabels =
    width > 1 &&
    body.length > 0 &&
    body.some((row) => isFilled(row[0])) &&
    body.every((row) => !isNumeric(row[0] ?? '') && !isError(row[0] ?? '')) &&
    body.some((row) => row.slice(1).some(isNumeric))

  const boxes: string[] = []
  const texts: string[] = []
  const clips = new Map<string, string>()
  let isCut = false
  const total = { w: xs.at(-1) ?? 0, h: height * ROW }
  for (const [r, row] of grid.entries()) {
    for (const [c, text] of row.entries()) {
      const key = `${r},${c}`
      const span = anchors.get(key) ?? { rows: 1, columns: 1 }
      if (owner.has(key) && owner.get(key) !== key) continue
      const style = styleAt(r, c)
      const [x, end] = [xs[c] ?? 0, xs[c + span.columns] ?? 0]
      const [isHeader, isLabel] = [header && r === 0, hasLabels && c === 0]
      const ground = isPlainColour(style?.bg) ? style?.bg : isHeader ? COLOURS.header : isLabel ? COLOURS.label : COLOURS.page
      boxes.push(`<rect x="${x}" y="${r * ROW}" width="${end - x}" height="${span.rows * ROW}" fill="${ground}"/>`)
      if (!text.trim()) continue
      const bold = isHeader || style?.bold === true
      const fitted = fitCellText(text, end - x - 2 * PADDING, bold)
      isCut ||= fitted.cut
      const failed = isError(text)
      const align = failed ? 'center' : (style?.align ?? (isNumeric(text) && !isHeader ? 'right' : 'left'))
      const at = align === 'right' ? end - PADDING : align === 'center' ? (x + end) / 2 : x + PADDING
      const clip = `k${c}-${c + span.columns - 1}`
      clips.set(
        clip,
        `<clipPath id="${clip}"><rect x="${x + 1}" y="0" width="${Math.max(0, end - x - 2)}" height="${total.h}"/></clipPath>`,
      )
      const look = [
        align !== 'left' && `text-anchor="${align === 'right' ? 'end' : 'middle'}"`,
        bold ? 'font-weight="700"' : isLabel && 'font-weight="600"',
        style?.italic && 'font-style="italic"',
        style?.underline && 'text-decoration="underline"',
      ]
      const colour = failed ? COLOURS.error : isPlainColour(style?.color) ? style?.color : COLOURS.text
      const y = r * ROW + (span.rows * ROW) / 2 + 0.35 * SIZE
      texts.push(
        `<text x="${at}" y="${y}" fill="${colour}" clip-path="url(#${clip})" ${look.filter(Boolean).join(' ')}>${escapeMarkup(fitted.text)}</text>`,
      )
    }
  }
  const isSame = (one: string, other: string) => owner.has(one) && owner.get(one) === owner.get(other)
  const rules = grid.flatMap((row, r) =>
    row.flatMap((_, c) => [
      ...(c + 1 < width && !isSame(`${r},${c}`, `${r},${c + 1}`) ? [`M${xs[c + 1]} ${r * ROW}v${ROW}`] : []),
      ...(r + 1 < height && !isSame(`${r},${c}`, `${r + 1},${c}`) ? [`M${xs[c]} ${(r + 1) * ROW}h${widths[c]}`] : []),
    ]),
  )
  const [w, h] = [total.w + 1, total.h + 1]
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">`,
    clips.size ? `<defs>${[...clips.values()].join('')}</defs>` : '',
    `<g transform="translate(0.5 0.5)"><g shape-rendering="crispEdges">${boxes.join('')}</g>`,
    `<path d="${rules.join('')}" fill="none" stroke="${COLOURS.rule}" stroke-width="1" shape-rendering="crispEdges"/>`,
    `<g font-family="${FONT}" font-size="${SIZE}">${texts.join('')}</g>`,
    `<rect x="0" y="0" width="${total.w}" height="${total.h}" fill="none" stroke="${COLOURS.border}"/></g></svg>`,
  ].join('')
  return {
    value: { svg, width: w, height: h, vector: false, app: 'OmbrixCells' },
    lossy: [
      ...(height < allRows ? [partOfRows(height, allRows, 'rows')] : []),
      ...(width < allColumns ? [partOfRows(width, allColumns, 'columns')] : []),
      ...lossesOf([isCut && 'cellsCut']),
    ],
  }
}
