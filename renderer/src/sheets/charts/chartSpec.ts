// Charts of a tab: the record, the cells it draws, and what a new one takes from the selection.
import { SERIES_CHARTS, type SeriesChartType, type SeriesData } from '../../../../shared/charts/series.ts'
import { formatRange, headerDisplayName, parseRange } from '../../../../shared/sheets/address.ts'
import type { SheetChart } from '../../../../shared/sheets/body.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { readTime } from '../../../../shared/sheets/values.ts'
import type { Selection } from '../grid/types.ts'

export interface ChartSpec {
  id: string
  type: SeriesChartType
  title?: string
  range: string
  headerRow?: boolean
  headerCol?: boolean
  stacked?: boolean
}
type CellText = (r: number, c: number) => string

/** A stored chart, however it came there. */
export function readChart({ id, type, title, range, headerRow, headerCol, stacked }: SheetChart): ChartSpec {
  return {
    id,
    type: SERIES_CHARTS.find((one) => one === type) ?? 'bar',
    ...(title && { title }),
    range: typeof range === 'string' ? range : '',
    headerRow: headerRow === true,
    headerCol: headerCol === true,
    stacked: stacked === true,
  }
}

export const chartTitle = ({ title, type }: Pick<ChartSpec, 'title' | 'type'>): string =>
  title || `${type.charAt(0).toUpperCase()}${type.slice(1)} chart`

/** Times are drawn in hours. */
const numberIn = (text: string) => readAmount(text) ?? Number(((readTime(text) ?? 0) * 24).toFixed(4))

/** `columns`: the headings of the sheet, which name the series where no row does. */
export function chartDataFromRange(
  { range, headerRow, headerCol }: Omit<ChartSpec, 'id' | 'type'>,
  cellText: CellText,
  columns: readonly string[] = [],
): SeriesData {
  const rect = parseRange(range)
  if (!rect) return { categories: [], series: [] }
  const firstRow = rect.r1 + (headerRow ? 1 : 0)
  const firstColumn = rect.c1 + (headerCol ? 1 : 0)
  const rows = Array.from({ length: Math.max(0, rect.r2 - firstRow + 1) }, (_, at) => firstRow + at)
  const columnsBeside = Array.from({ length: Math.max(0, rect.c2 - firstColumn + 1) }, (_, at) => firstColumn + at)
  // Days and words among the figures are no series; what is still empty becomes one.
  const isFigure = (text: string) => readAmount(text) !== undefined || readTime(text) !== undefined
  const withFigures = columnsBeside.filter((c) => rows.some((r) => isFigure(cellText(r, c))) || !rows.some((r) => cellText(r, c)))
  const drawn = withFigures.length ? withFigures : columnsBeside
  return {
    categories: rows.map((r, at) => (headerCol ? cellText(r, rect.c1) : `Row ${at + 1}`)),
    series: drawn.map((c, at) => ({
      name: (headerRow && cellText(rect.r1, c)) || headerDisplayName(columns[c] ?? '', c) || `Series ${at + 1}`,
      values: rows.map((r) => numberIn(cellText(r, c))),
    })),
  }
}

/**
 * Of a list in which words stand among the figures, as in "Date, Shop, Amount, Paid": the figures beside a column, and what names them.
 * Null without any.
 */
export function figuresAround(block: Selection, column: number, cellText: CellText): Selection | null {
  const { r0, c0, r1, c1 } = block
  // "01067" is a code.
  const isFigure = (text: string) => readTime(text) !== undefined || (readAmount(text) !== undefined && !/^0\d/.test(text))
  const holdsFigures = (c: number) => {
    const texts = Array.from({ length: r1 - r0 + 1 }, (_, at) => cellText(r0 + at, c)).filter((text) => text !== '')
    // The first may be the heading, and one of them a remark.
    const below = texts.length > 1 ? texts.slice(1) : texts
    return below.filter(isFigure).length * 2 > below.length
  }
  const figures = new Set(Array.from({ length: c1 - c0 + 1 }, (_, at) => c0 + at).filter(holdsFigures))
  // The first column names the points, also where it counts them.
  const first = [column, ...figures].find((c) => c > c0 && figures.has(c)) ?? c0
  if (!figures.has(first)) return null
  let [from, to] = [first, first]
  while (figures.has(from - 1)) from -= 1
  while (figures.has(to + 1)) to += 1
  return { r0, r1, c0: Math.max(c0, from - 1), c1: to }
}

/** Beside other figures it is a name, among years a figure. */
const YEAR = /^(?:19|20)\d\d$/

/** The first row names the series when it holds no figure above figures; the first column the points when it holds a word, years, or 1, 2, 3. */
export function newChart(id: string, type: SeriesChartType, { r0, c0, r1, c1 }: Selection, cellText: CellText): ChartSpec {
  const lines = (from: number, to: number) => Array.from({ length: Math.max(0, to - from + 1) }, (_, at) => from + at)
  const below = lines(r0 + 1, r1)
  const isYear = (r: number, c: number) => YEAR.test(cellText(r, c))
  // In the first column, and above amounts, times are names: "09:00", "10:00".
  const isHeading = (r: number, c: number) => r === r0 && below.some((row) => readAmount(cellText(row, c)))
  const isTime = (r: number, c: number) => (c > c0 || c0 === c1) && readTime(cellText(r, c)) !== undefined && !isHeading(r, c)
  const isNumber = (r: number, c: number) => readAmount(cellText(r, c)) !== undefined || isTime(r, c)
  const isWord = (r: number, c: number) => cellText(r, c) !== '' && !isNumber(r, c)
  const isAmount = (r: number, c: number) => isNumber(r, c) && !isYear(r, c)
  const beside = lines(c0 + (c1 > c0 ? 1 : 0), c1)
  const isName = (c: number) => !isNumber(r0, c) || (isYear(r0, c) && below.some((r) => isAmount(r, c)))
  const headerRow = r1 > r0 && beside.every(isName) && lines(c0, c1).some((c) => isWord(r0, c) || (isYear(r0, c) && isName(c)))
  const points = lines(r0 + (headerRow ? 1 : 0), r1)
  const areYears = points.every((r) => isYear(r, c0)) && points.some((r) => beside.some((c) => isAmount(r, c)))
  const first = Number(cellText(points[0] ?? r0, c0))
  const areCounted = headerRow && points.length > 2 && points.every((r, at) => cellText(r, c0) === String(first + at))
  const headerCol = c1 > c0 && (areYears || areCounted || points.some((r) => isWord(r, c0)))
  return { id, type, range: formatRange({ r1: r0, c1: c0, r2: r1, c2: c1 }), headerRow, headerCol }
}
