// A tab as the printer needs it: which rows and columns go onto paper, at what size, with which texts and styles.

import type { PrintBlock, PrintCell, PrintOverlay, SheetPrintModel } from '../../../../shared/printing/sheetModel.ts'
import { cellKey, inRect, parseRange, type Rect } from '../../../../shared/sheets/address.ts'
import type { Sheet, SheetBody } from '../../../../shared/sheets/body.ts'
import { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import { TWO_LINES } from '../../../../shared/sheets/figureRoom.ts'
import { collapsed } from '../../../../shared/sheets/structure.ts'
import { Axis, COLUMN_HEADER, COLUMN_WIDTH, ROW_HEADER, ROW_HEIGHT } from '../grid/axis.ts'
import { Painter } from '../grid/painter.ts'
import { sparklineSvg } from '../grid/SheetSparkline.tsx'
import { CELL_PADDING, fittingText, roomFor, surelyFits, textWidth } from '../grid/textWidth.ts'
import { hiddenRows } from './hidden.ts'
import { pivotPrintHtml, readPivot } from './pivot.ts'

export interface PrintOptions {
  widgetNames?: Readonly<Record<string, string>>
  /** Charts as they are drawn on the screen. */
  chartSnapshots?: Readonly<Record<string, { html: string; w: number; h: number }>>
  /** That of the open editor, so that nothing is computed twice. */
  calculator?: Calculator
}

/** The smallest rectangle around every text, fill and merge. */
export function sheetUsedRange(sheet: Sheet): Rect | null {
  let [r1, c1, r2, c2] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, -1, -1]
  const hold = (r: number, c: number) => {
    if (r < r1) r1 = r
    if (r > r2) r2 = r
    if (c < c1) c1 = c
    if (c > c2) c2 = c
  }
  sheet.rows.forEach((row, r) => {
    row.forEach((text, c) => {
      if (text !== '' && text.trim() !== '') hold(r, c)
    })
  })
  for (const [key, format] of Object.entries(sheet.formats ?? {})) {
    const [r = 0, c = 0] = key.split(',').map(Number)
    if (format.bg) hold(r, c)
  }
  for (const merge of sheet.merges ?? []) {
    hold(merge.r1, merge.c1)
    hold(merge.r2, merge.c2)
  }
  // A painted column is as long as the rest of the sheet.
  if (r2 >= 0) for (const [c, format] of Object.entries(sheet.columnFormats ?? {})) if (format.bg) hold(r1, Number(c))
  return r2 < 0 ? null : { r1, c1, r2, c2 }
}

export const printHiddenRows = hiddenRows

/** "1:3" as the first and last row, from zero. */
export function readRowBand(text: string | undefined): readonly [number, number] | null {
  const [first, last] =
    /^\s*(\d+)\s*:\s*(\d+)\s*$/
      .exec(text ?? '')
      ?.slice(1)
      .map(Number) ?? []
  return first && last ? [Math.min(first, last) - 1, Math.max(first, last) - 1] : null
}

function printCell(painter: Painter, r: number, at: number, cols: readonly { c: number; w: number }[], height: number): PrintCell | null {
  const { c = 0, w: width = 0 } = cols[at] ?? {}
  const look = painter.look(r, c)
  const { format, align, color, bg, bar, icon, sparkline } = look
  const isMerged = (column: number) => painter.sheet.merges?.some((merge) => inRect(merge, r, column))
  const wraps = height >= TWO_LINES
  const room =
    isMerged(c) || wraps
      ? width
      : roomFor(look, width, (step) => {
          const next = cols[at + step]
          return next && !isMerged(next.c) && painter.isEmpty(r, next.c) ? next.w : 0
        })
  const text = isMerged(c) || (wraps && !look.isNumber) ? look.text : fittingText(look, room)
  if (text === '' && !bg && !sparkline) return null
  return {
    text: sparkline ? '' : text,
    ...(sparkline && { svg: sparklineSvg(sparkline, width - 16) }),
    ...(bar && { bar: { pct: bar.fraction, color: bar.color } }),
    ...(icon && { icon }),
    ...(format?.bold && { bold: true }),
    ...(format?.italic && { italic: true }),
    ...(format?.underline && { underline: true }),
    ...(color && { color }),
    ...(bg && { bg }),
    ...(format?.fontFamily && { fontFamily: format.fontFamily }),
    align,
    ...(room > width && { room }),
    ...(wraps && { wraps: height }),
  }
}

/** How far the words of a row run on over the empty cells behind the last column that prints. */
function wordsBeyond(painter: Painter, r: number, cols: readonly { c: number; w: number }[]): number {
  const at = cols.findLastIndex(({ c }) => !painter.isEmpty(r, c))
  const { c = 0, w = 0 } = cols[at] ?? {}
  if (at < 0 || painter.sheet.merges?.some((merge) => inRect(merge, r, c))) return 0
  const look = painter.look(r, c)
  const room = cols.slice(at).reduce((sum, column) => sum + column.w, 0)
  // Asked for more room, those that stay in their own cell answer with that.
  if (surelyFits(look, room) || roomFor(look, w, () => room) === w) return 0
  return textWidth(look.text, look.format) + CELL_PADDING - room
}

const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

export function buildSheetPrintModel(body: SheetBody, index = body.activeSheet, options: PrintOptions = {}): SheetPrintModel {
  const tab = body.sheets[index] ? index : body.activeSheet
  const sheet = body.sheets[tab] ?? body.sheets[0]
  const showGridlines = sheet?.showGridlines !== false
  const empty: SheetPrintModel = { sheetName: sheet?.name ?? '', cols: [], rows: [], cells: {}, showGridlines }
  const block = sheet && (parseRange(sheet.printArea ?? '') ?? sheetUsedRange(sheet))
  if (!sheet || !block) return empty

  const calculator = options.calculator ?? new Calculator(body)
  calculator.compute()
  calculator.text(tab, 0, 0)
  const shown = (r: number, c: number) => calculator.text(tab, r, c)
  const painter = new Painter(calculator, tab, sheet)
  const hidden = printHiddenRows(sheet, shown)
  const band = readRowBand(sheet.repeatRows)
  const hiddenColumns = collapsed(sheet.colGroups)

  const sizes = {
    rows: new Axis(sheet.rows.length, ROW_HEIGHT, sheet.rowHeights),
    columns: new Axis(sheet.columns.length, COLUMN_WIDTH, sheet.colWidths),
  }
  const count = (from: number, to: number, end: number) =>
    Array.from({ length: Math.max(0, Math.min(to, end - 1) - from + 1) }, (_, at) => from + at)
  const columnsOf = (from: number, to: number) =>
    count(from, to, sheet.columns.length)
      .filter((c) => !hiddenColumns.has(c))
      .map((c) => ({ c, w: sizes.columns.size(c) }))
  const cols: SheetPrintModel['cols'] = columnsOf(block.c1, block.c2)
  const rowsOf = (from: number, to: number) =>
    count(from, to, sheet.rows.length)
      .filter((r) => !hidden.has(r))
      .map((r) => ({ r, h: sizes.rows.size(r) }))
  const rows = rowsOf(block.r1, block.r2).filter(({ r }) => !band || r < band[0] || r > band[1])
  const repeatRows = band ? rowsOf(band[0], band[1]) : []

  const cells: Record<string, PrintCell> = {}
  const printed = [...repeatRows, ...rows]
  if (!parseRange(sheet.printArea ?? '')) {
    let beyond = printed.reduce((most, { r, h }) => (h >= TWO_LINES ? most : Math.max(most, wordsBeyond(painter, r, cols))), 0)
    for (const column of columnsOf(block.c2 + 1, sheet.columns.length)) {
      if (beyond <= 0) break
      cols.push({ ...column, isFree: true })
      beyond -= column.w
    }
  }
  /** With the rows that a merged cell takes below its own. */
  const heightOf = (r: number, c: number, own: number) => {
    const last = sheet.merges?.find((merge) => merge.r1 === r && merge.c1 === c)?.r2 ?? r
    return last === r ? own : printed.reduce((sum, row) => sum + (row.r >= r && row.r <= last ? row.h : 0), 0)
  }
  for (const { r, h } of printed) {
    for (const [at, { c }] of cols.entries()) {
      const cell = printCell(painter, r, at, cols, heightOf(r, c, h))
      if (cell) cells[cellKey(r, c)] = cell
    }
  }
  const merges = (sheet.merges ?? []).filter((merge) => inRect(block, merge.r1, merge.c1) && inRect(block, merge.r2, merge.c2))

  /** Where a place on the screen lies on paper; null when its row or column does not print. */
  const onPaper = (lines: readonly { at: number; size: number }[], at: number, offset: number): number | null => {
    const place = lines.findIndex((line) => line.at === at)
    return place < 0 ? null : lines.slice(0, place).reduce((sum, line) => sum + line.size, 0) + Math.max(0, offset)
  }
  const columnLines = cols.map(({ c, w }) => ({ at: c, size: w }))
  const rowLines = rows.map(({ r, h }) => ({ at: r, size: h }))
  const overlays = (sheet.widgets ?? []).flatMap((widget): PrintOverlay[] => {
    const isFloating = widget.mode === 'float'
    const [left, top] = [widget.x - ROW_HEADER, widget.y - COLUMN_HEADER]
    const c = isFloating ? sizes.columns.at(left) : widget.c
    const r = isFloating ? sizes.rows.at(top) : widget.r
    const x = onPaper(columnLines, c, isFloating ? left - sizes.columns.start(c) : 0)
    const y = onPaper(rowLines, r, isFloating ? top - sizes.rows.start(r) : 0)
    const name = options.widgetNames?.[widget.widgetId] ?? options.widgetNames?.[widget.id] ?? 'Work widget'
    return x === null || y === null ? [] : [{ x, y, w: widget.w, h: widget.h, label: `${name} · live work widget, not printed` }]
  })

  const charts = (sheet.charts ?? []).map((chart): PrintBlock => {
    const label = chart.title || `${capital(chart.type)} chart`
    const snapshot = options.chartSnapshots?.[chart.id]
    return snapshot ? { label, ...snapshot } : { label: `${label} · chart not on screen, not printed`, w: 480, h: 220 }
  })
  const pivots = (sheet.pivots ?? []).map((stored): PrintBlock => {
    const table = pivotPrintHtml(shown, readPivot(stored))
    return table ?? { label: `${stored.title || 'Pivot table'} · its source range is not valid, not printed`, w: 480, h: 80 }
  })
  const blocks = [...charts, ...pivots]
  return {
    sheetName: sheet.name,
    cols,
    rows,
    ...(repeatRows.length && { repeatRows }),
    cells,
    ...(merges.length && { merges }),
    ...(overlays.length && { overlays }),
    ...(blocks.length && { blocks }),
    showGridlines,
  }
}
