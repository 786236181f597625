// Rows and columns that are inserted, deleted or moved, with everything that hangs on them: formulas and named ranges of the whole
// workbook, formats, merges, sizes, groups, filters, rules, charts, pivots, widgets and what is printed.
import { columnLetters, formatRange, MAX_COLUMNS, MAX_ROWS, parseRange, type Rect, remapColumnNames } from './address.ts'
import type { Merge, OutlineGroup, PivotSpec, PlacedWidget, Sheet, SheetBody } from './body.ts'
import { formatAt, withNumberFormats } from './formats.ts'
import { type IndexMap, movedTogether, readAddedLines, remapWorkbookRefs } from './language/rewrite.ts'

export type Line = 'row' | 'col'
const same: IndexMap = (index) => index

/** For each new place the old index, or -1 for a new line; and the way back. */
interface Arrangement {
  order: readonly number[]
  toNew: IndexMap
  /** Lines keep their order, so that a range between two of them stays one. */
  monotone: boolean
}

export const insertion = (count: number, at: number, many: number): Arrangement => ({
  order: Array.from({ length: count + many }, (_, index) => (index < at ? index : index < at + many ? -1 : index - many)),
  toNew: (index) => (index < at ? index : index + many),
  monotone: true,
})
const NONE: ReadonlySet<number> = new Set()
/** All from one line to another go, but for those that are kept among them. */
export function deletion(count: number, from: number, to: number, kept = NONE): Arrangement {
  const order = Array.from({ length: count }, (_, index) => index).filter((index) => index < from || index > to || kept.has(index))
  const places = new Int32Array(count).fill(-1)
  order.forEach((old, index) => {
    places[old] = index
  })
  return {
    order,
    toNew(index) {
      const place = places[index]
      return place === undefined ? index - count + order.length : place < 0 ? undefined : place
    },
    monotone: true,
  }
}
export function rearrangement(order: readonly number[]): Arrangement {
  const places = new Int32Array(order.length)
  order.forEach((old, index) => {
    places[old] = index
  })
  const toNew: IndexMap = (index) => places[index] ?? index
  toNew.isMove = true
  return { order, toNew, monotone: false }
}

/** Where a band of lines lands when it is dropped on a head: just before it. */
export function bandOrder(count: number, [first, last]: readonly [number, number], over: number): number[] | null {
  if (over >= first && over <= last) return null
  const size = last - first + 1
  const destination = over < first ? over : over - size
  const rest = Array.from({ length: count }, (_, index) => index).filter((index) => index < first || index > last)
  rest.splice(destination, 0, ...Array.from({ length: size }, (_, index) => first + index))
  return rest
}

/** The new ends of a span. What was deleted at an end makes it shorter; null when nothing is left. */
function mapSpan(
  from: number,
  to: number,
  { toNew, monotone }: Arrangement,
  limit: number,
): { from: number; to: number; whole: boolean } | null {
  if (monotone) {
    let [first, last] = [from, to]
    while (first <= last && toNew(first) === undefined) first += 1
    while (last >= first && toNew(last) === undefined) last -= 1
    const [start, end] = [toNew(first), toNew(last)]
    if (first > last || start === undefined || end === undefined || start >= limit) return null
    return { from: start, to: Math.min(end, limit - 1), whole: true }
  }
  const together = movedTogether(from, to, toNew)
  if (together) return { from: together[0], to: together[1], whole: true }
  // Torn apart by the move: it keeps its ends, as the ranges in formulas do.
  const ends = [toNew(from) ?? from, toNew(to) ?? to]
  return { from: Math.min(...ends), to: Math.max(...ends), whole: false }
}

function mapRect(rect: Rect, kind: Line, arrangement: Arrangement): (Rect & { whole: boolean }) | null {
  if (kind === 'row') {
    const span = mapSpan(rect.r1, rect.r2, arrangement, MAX_ROWS)
    return span && { ...rect, r1: span.from, r2: span.to, whole: span.whole }
  }
  const span = mapSpan(rect.c1, rect.c2, arrangement, MAX_COLUMNS)
  return span && { ...rect, c1: span.from, c2: span.to, whole: span.whole }
}

function mapRangeText(text: string, kind: Line, arrangement: Arrangement): string | null {
  const rect = parseRange(text)
  if (!rect) return text
  const mapped = mapRect(rect, kind, arrangement)
  return mapped && formatRange(mapped)
}

/** Records with a range; those whose cells are all gone go too. */
const mapRanged = <T extends { range: string }>(list: readonly T[], kind: Line, arrangement: Arrangement): T[] =>
  list.flatMap((one) => {
    const range = mapRangeText(one.range, kind, arrangement)
    return range === null ? [] : [{ ...one, range }]
  })

function mapKeys<T>(map: Readonly<Record<number, T>>, { toNew }: Arrangement): Record<number, T> {
  const entries = Object.entries(map).flatMap(([key, value]): [number, T][] => {
    const mapped = toNew(Number(key))
    return mapped === undefined ? [] : [[mapped, value]]
  })
  return Object.fromEntries(entries)
}

function mapFormats<T>(formats: Readonly<Record<string, T>>, kind: Line, { toNew }: Arrangement): Record<string, T> {
  const moved: Record<string, T> = {}
  for (const [key, format] of Object.entries(formats)) {
    const [r = 0, c = 0] = key.split(',').map(Number)
    const [row, column] = kind === 'row' ? [toNew(r), c] : [r, toNew(c)]
    if (row !== undefined && column !== undefined) moved[`${row},${column}`] = format
  }
  return moved
}

const mapGroups = (groups: readonly OutlineGroup[], arrangement: Arrangement): OutlineGroup[] =>
  groups.flatMap((group) => {
    const span = mapSpan(group.start, group.end, arrangement, MAX_ROWS)
    return span?.whole && span.to > span.from ? [{ ...group, start: span.from, end: span.to }] : []
  })

/** A pivot names its columns by their distance from the first one of its block. */
function mapPivot(pivot: PivotSpec, kind: Line, arrangement: Arrangement): PivotSpec {
  const rect = typeof pivot.range === 'string' ? parseRange(pivot.range) : undefined
  if (!rect) return pivot
  const moved = mapRect(rect, kind, arrangement)
  if (!moved) return { ...pivot, range: '#REF!' }
  const range = formatRange(moved)
  if (kind === 'row') return { ...pivot, range }
  const field = (index: unknown) => {
    const mapped = typeof index === 'number' ? arrangement.toNew(rect.c1 + index) : undefined
    return mapped === undefined || mapped < moved.c1 || mapped > moved.c2 ? undefined : mapped - moved.c1
  }
  const [rowField, valueField, colField] = [field(pivot.rowField), field(pivot.valueField), field(pivot.colField)]
  const { colField: _, ...rest } = pivot
  if (rowField === undefined || valueField === undefined) return { ...pivot, range: '#REF!' }
  const filters = (Array.isArray(pivot.filters) ? pivot.filters : []).flatMap((filter: { field: number }) => {
    const mapped = field(filter.field)
    return mapped === undefined ? [] : [{ ...filter, field: mapped }]
  })
  return { ...rest, range, rowField, valueField, ...(colField !== undefined && { colField }), ...(pivot.filters ? { filters } : {}) }
}

const mapWidget = (widget: PlacedWidget, kind: Line, { toNew }: Arrangement): PlacedWidget => {
  const to = toNew(kind === 'row' ? widget.r : widget.c)
  return to === undefined ? widget : { ...widget, ...(kind === 'row' ? { r: to } : { c: to }) }
}

function mapBand(text: string, arrangement: Arrangement): string | undefined {
  const [first, last] = /^(\d+):(\d+)$/.exec(text)?.slice(1).map(Number) ?? []
  const span = first && last ? mapSpan(first - 1, last - 1, arrangement, MAX_ROWS) : null
  return span ? `${span.from + 1}:${span.to + 1}` : undefined
}

/** The lines that are folded away, each group behind its first one. */
export function collapsed(groups: readonly OutlineGroup[] | undefined): ReadonlySet<number> {
  const hidden = new Set<number>()
  for (const group of groups ?? []) if (group.collapsed) for (let index = group.start + 1; index <= group.end; index++) hidden.add(index)
  return hidden.size ? hidden : NONE
}

/** Lines frozen before stay frozen: those inserted among them join, those deleted leave. */
function mapFreeze(count: number, { order, monotone }: Arrangement): number {
  if (!monotone || !count) return count
  const beyond = order.findIndex((old) => old >= count)
  const frozen = beyond < 0 ? order.length : beyond
  return order[frozen - 1] === -1 && frozen ? order.findLastIndex((old) => old >= 0 && old < count) + 1 : frozen
}

/** Only the first cell of a merge shows, and the line in which it stood may be gone, or be another one of the merge now. */
function keepShown(next: Sheet, sheet: Sheet, merge: Merge, place: Merge, went: { r?: number; c?: number }): void {
  const cell = (r: number, c: number) => `${r},${c}`
  const write = (r: number, c: number, text: string) => {
    // Scripts may write merges that reach past the last row.
    if (!next.rows[r]) return
    const row = [...next.rows[r]]
    row[c] = text
    next.rows = next.rows.with(
      r,
      Array.from(row, (one) => one ?? ''),
    )
  }
  const format = sheet.formats?.[cell(merge.r1, merge.c1)]
  if (went.r !== undefined && went.c !== undefined) write(went.r, went.c, '')
  write(place.r1, place.c1, sheet.rows[merge.r1]?.[merge.c1] ?? '')
  if (format) next.formats = { ...next.formats, [cell(place.r1, place.c1)]: format }
}

/** The tab alone; its formulas still say what they said. */
export function arrangeSheet(sheet: Sheet, kind: Line, arrangement: Arrangement): Sheet {
  const { order, toNew } = arrangement
  const width = sheet.columns.length
  const next: Sheet =
    kind === 'row'
      ? { ...sheet, rows: order.map((old) => sheet.rows[old] ?? new Array<string>(width).fill('')) }
      : {
          ...sheet,
          columns: remapColumnNames(sheet.columns, order),
          rows: sheet.rows.map((row) => order.map((old) => row[old] ?? '')),
        }
  const { formats, merges, condRules, validations, charts, pivots, widgets, freeze, printArea, repeatRows } = sheet
  if (formats) next.formats = mapFormats(formats, kind, arrangement)
  if (merges)
    next.merges = merges.flatMap((merge): Merge[] => {
      const mapped = mapRect(merge, kind, arrangement)
      if (!mapped?.whole) return []
      const { whole: _, ...rect } = mapped
      const went = kind === 'row' ? { r: toNew(merge.r1), c: merge.c1 } : { r: merge.r1, c: toNew(merge.c1) }
      if (went.r !== rect.r1 || went.c !== rect.c1) keepShown(next, sheet, merge, rect, went)
      return rect.r1 === rect.r2 && rect.c1 === rect.c2 ? [] : [rect]
    })
  if (condRules) next.condRules = mapRanged(condRules, kind, arrangement)
  if (validations) next.validations = mapRanged(validations, kind, arrangement)
  if (charts)
    next.charts = charts.map((chart) =>
      typeof chart.range === 'string' ? { ...chart, range: mapRangeText(chart.range, kind, arrangement) ?? '#REF!' } : chart,
    )
  if (pivots) next.pivots = pivots.map((pivot) => mapPivot(pivot, kind, arrangement))
  if (widgets) next.widgets = widgets.map((widget) => mapWidget(widget, kind, arrangement))
  if (freeze) {
    if (kind === 'row') next.freeze = { ...freeze, rows: mapFreeze(freeze.rows, arrangement) }
    else next.freeze = { ...freeze, cols: mapFreeze(freeze.cols, arrangement) }
  }
  if (printArea) {
    const area = mapRangeText(printArea, kind, arrangement)
    if (area) next.printArea = area
    else delete next.printArea
  }
  if (kind === 'row') {
    if (sheet.rowHeights) next.rowHeights = mapKeys(sheet.rowHeights, arrangement)
    if (sheet.rowGroups) next.rowGroups = mapGroups(sheet.rowGroups, arrangement)
    if (repeatRows) {
      const band = mapBand(repeatRows, arrangement)
      if (band) next.repeatRows = band
      else delete next.repeatRows
    }
  } else {
    if (sheet.colWidths) next.colWidths = mapKeys(sheet.colWidths, arrangement)
    if (sheet.columnFormats) next.columnFormats = mapKeys(sheet.columnFormats, arrangement)
    if (sheet.colGroups) next.colGroups = mapGroups(sheet.colGroups, arrangement)
    if (sheet.filters) next.filters = mapKeys(sheet.filters, arrangement)
  }
  return next
}

const withTab = (body: SheetBody, tab: number, sheet: Sheet): SheetBody => ({ ...body, sheets: body.sheets.with(tab, sheet) })

/** The whole workbook after the lines of one tab changed. */
export function arrange(body: SheetBody, tab: number, kind: Line, arrangement: Arrangement): SheetBody {
  const sheet = body.sheets[tab]
  if (!sheet) return body
  const next = withTab(body, tab, arrangeSheet(sheet, kind, arrangement))
  const { toNew } = arrangement
  return kind === 'row' ? remapWorkbookRefs(next, tab, toNew, same) : remapWorkbookRefs(next, tab, same, toNew)
}

const countOf = (sheet: Sheet | undefined, kind: Line) => (kind === 'row' ? sheet?.rows.length : sheet?.columns.length) ?? 0

export function insertLines(body: SheetBody, tab: number, kind: Line, at: number, many = 1): SheetBody {
  const count = countOf(body.sheets[tab], kind)
  if (count + many > (kind === 'row' ? MAX_ROWS : MAX_COLUMNS)) return body
  const next = readAddedLines(arrange(body, tab, kind, insertion(count, at, many)), { tab, kind, at, many })
  const sheet = next.sheets[tab]
  if (kind === 'col' || !sheet?.formats) return next
  // Among prices a new one is a price; below a head the next row knows.
  const area = { r0: at, c0: 0, r1: at + many - 1, c1: sheet.columns.length - 1 }
  const formatOf = (_: number, c: number) => formatAt(sheet, at - 1, c)?.numFmt ?? formatAt(sheet, at + many, c)?.numFmt
  return withTab(next, tab, withNumberFormats(sheet, area, formatOf))
}

/** A sheet keeps at least one row and one column. */
export function deleteLines(body: SheetBody, tab: number, kind: Line, from: number, to = from, kept = NONE): SheetBody {
  const arrangement = deletion(countOf(body.sheets[tab], kind), from, to, kept)
  return arrangement.order.length ? arrange(body, tab, kind, arrangement) : body
}

export interface LineMove {
  /** The lines in their new places; formulas as they were. */
  moved: SheetBody
  /** The same with every reference following its cell. */
  fixed: SheetBody
  /** The two differ. */
  affectsFormulas: boolean
}

export function moveLines(body: SheetBody, tab: number, kind: Line, order: readonly number[]): LineMove {
  const arrangement = rearrangement(order)
  const sheet = body.sheets[tab]
  if (!sheet) return { moved: body, fixed: body, affectsFormulas: false }
  const moved = withTab(body, tab, arrangeSheet(sheet, kind, arrangement))
  const fixed =
    kind === 'row' ? remapWorkbookRefs(moved, tab, arrangement.toNew, same) : remapWorkbookRefs(moved, tab, same, arrangement.toNew)
  const affectsFormulas = fixed.sheets.some((after, index) => after.rows !== moved.sheets[index]?.rows)
  return { moved, fixed, affectsFormulas: affectsFormulas || JSON.stringify(fixed.names) !== JSON.stringify(moved.names) }
}

/** Adds rows and columns at the end until the sheet reaches so far. The rows that are there stay the same arrays. */
export function growSheet(sheet: Sheet, rowCount: number, columnCount: number): Sheet {
  const width = Math.max(sheet.columns.length, Math.min(columnCount, MAX_COLUMNS))
  const height = Math.max(sheet.rows.length, Math.min(rowCount, MAX_ROWS))
  if (width === sheet.columns.length && height === sheet.rows.length) return sheet
  const columns = Array.from({ length: width }, (_, c) => sheet.columns[c] ?? columnLetters(c))
  const rows = Array.from({ length: height }, (_, r) => sheet.rows[r] ?? new Array<string>(width).fill(''))
  return { ...sheet, columns, rows }
}
