// Charts of a page that show cells of a spreadsheet. The answer may come when another page is open, or none of this any more.
import type { SeriesData } from '../../../../shared/charts/series.ts'
import type { Document } from '../../../../shared/records/document.ts'
import { formatRange, parseRange, type Rect } from '../../../../shared/sheets/address.ts'
import { createSheet, normalizeSheetBody, type Sheet, type SheetBody } from '../../../../shared/sheets/body.ts'
import type { ChartSheetLink, SlideChart } from '../../../../shared/slides/types.ts'
import { api } from '../../lib/api/index.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { chartDataFromRange } from '../../sheets/index.ts'
import type { ElementHost } from '../host.ts'
import { SAMPLE_CHART_TITLE } from '../place.ts'

const MOST_PROPOSED_ROWS = 50
const FREE_COLUMNS = 8
const FREE_ROWS = 30

async function readSheetBody(documentId: string): Promise<SheetBody | null> {
  const document = await api.documents.get(documentId).catch(() => null)
  return document?.docType === 'sheet' ? normalizeSheetBody(document.body) : null
}

/** Points that have neither a name nor a number would stand in the chart as gaps. */
function withoutEmptyRows(rect: Rect, { rows }: Sheet): number[] {
  const isFilled = (r: number) => (rows[r] ?? []).slice(rect.c1, rect.c2 + 1).some((text) => text.trim() !== '')
  return Array.from({ length: rect.r2 - rect.r1 + 1 }, (_, at) => rect.r1 + at).filter(isFilled)
}

/** Rows put in since the last look have moved the cells along: they are found again by the names that the chart shows. */
function followNames(rect: Rect, { series, categories }: SeriesData, height: number, text: (r: number, c: number) => string): Rect {
  // Columns of days and words are among them, and not drawn.
  const columns = Array.from({ length: rect.c2 - rect.c1 }, (_, at) => rect.c1 + 1 + at)
  const isHeader = (r: number) => series.every(({ name }) => name !== '' && columns.some((c) => text(r, c) === name))
  const rows = Array.from({ length: height }, (_, r) => r).filter(isHeader)
  const r1 = rows.sort((a, b) => Math.abs(a - rect.r1) - Math.abs(b - rect.r1))[0]
  const last = categories.at(-1)
  if (r1 === undefined || !series.length || !last) return rect
  const r2 = rect.r2 + r1 - rect.r1
  const isLast = (r: number) => text(r, rect.c1) === last
  for (let r = r1 + 1; r <= r2; r++) if (isLast(r)) return { ...rect, r1, r2 }
  let below = r2 + 1
  while (!isLast(below) && text(below, rect.c1) !== '') below++
  return { ...rect, r1, r2: isLast(below) ? below : r2 }
}

/** From the first tab; null when the sheet or the range is not there. `shown`: what the chart was last given from there. */
export async function readChartRange(link: ChartSheetLink, shown?: SeriesData): Promise<{ data: SeriesData; range: string } | null> {
  const body = await readSheetBody(link.sheetDocId)
  const linked = parseRange(link.range)
  const [sheet] = body?.sheets ?? []
  if (!body || !linked || !sheet) return null
  // Few decks and pages hold such a chart, and none should wait for it when it opens.
  const { Calculator } = await import('../../../../shared/sheets/engine/calculator.ts')
  const calculator = new Calculator(body)
  calculator.compute()
  const text = (r: number, c: number) => calculator.text(0, r, c)
  const rect = shown && link.headerRow && link.headerCol ? followNames(linked, shown, sheet.rows.length, text) : linked
  const filled = withoutEmptyRows({ ...rect, r2: Math.min(rect.r2, sheet.rows.length - 1) }, sheet)
  if (!filled.length) return null
  // The reader takes rows that follow each other.
  const range = formatRange({ ...rect, r1: 0, r2: filled.length - 1 })
  const data = chartDataFromRange({ ...link, range }, (r, c) => text(filled[r] ?? 0, c), sheet.columns)
  return data.categories.length && data.series.length ? { data, range: formatRange(rect) } : null
}

/** The block of filled cells at the start of the first tab. */
export async function proposeRange(documentId: string): Promise<string | null> {
  const [sheet] = (await readSheetBody(documentId))?.sheets ?? []
  if (!sheet) return null
  const isFilled = (r: number, c: number) => (sheet.rows[r]?.[c] ?? '').trim() !== ''
  const first = sheet.rows.findIndex((row) => row.some((text) => text.trim() !== ''))
  if (first < 0) return null
  const c1 = sheet.rows[first]?.findIndex((text) => text.trim() !== '') ?? 0
  let c2 = c1
  while (isFilled(first, c2 + 1) || isFilled(first + 1, c2 + 1)) c2++
  const rowIsFilled = (r: number) => sheet.rows[r]?.slice(c1, c2 + 1).some((text) => text.trim() !== '') === true
  let r2 = first
  while (r2 - first < MOST_PROPOSED_ROWS && rowIsFilled(r2 + 1)) r2++
  return formatRange({ r1: first, c1, r2, c2 })
}

export async function applyChartLink(host: ElementHost, id: string, link: ChartSheetLink, title: string): Promise<void> {
  const { pageId } = host
  const { data } = (await readChartRange(link)) ?? {}
  if (!data) return host.tell('Could not read that sheet range.')
  host.changeElement(
    id,
    (element) => {
      if (element.type !== 'chart') return element
      const named = element.chart.title === SAMPLE_CHART_TITLE ? title : element.chart.title
      return { ...element, chart: { ...element.chart, data, ...(named !== undefined && { title: named }) }, source: link }
    },
    { pageId },
  )
  if (data.series.every(({ values }) => values.every((value) => value === 0))) {
    host.tell('These cells hold no numbers to draw. Link others, or type numbers there and refresh the chart.')
  }
}

export async function refreshChart(host: ElementHost, id: string): Promise<void> {
  const { pageId } = host
  const chart = host.elements.find((element) => element.id === id)
  if (chart?.type !== 'chart' || !chart.source) return
  const now = await readChartRange(chart.source, chart.chart.data)
  if (!now) return host.tell('Could not refresh: the linked sheet or range is unavailable.')
  const { data, range } = now
  const source = { ...chart.source, range }
  host.changeElement(id, (element) => (element.type === 'chart' ? { ...element, chart: { ...element.chart, data }, source } : element), {
    pageId,
  })
  host.tell('Chart refreshed from sheet.')
}

/** A spreadsheet with the numbers that the chart shows now, so that they can be typed over there. */
export async function makeChartSheet({ title = '', data }: SlideChart): Promise<{ sheet: Document; link: ChartSheetLink }> {
  const { categories, series } = data
  const rows = [
    ['', ...series.map(({ name }) => name)],
    ...categories.map((category, at) => [category, ...series.map(({ values }) => String(values[at] ?? ''))]),
  ]
  // With room for what is still to come.
  const blank = createSheet('Sheet 1', series.length + 1 + FREE_COLUMNS, rows.length + FREE_ROWS)
  const tab = { ...blank, rows: blank.rows.map((row, r) => row.map((_, c) => rows[r]?.[c] ?? '')) }
  const named = title && title !== SAMPLE_CHART_TITLE ? `${title} (numbers)` : 'Numbers of a chart'
  const sheet = await api.documents.create({ docType: 'sheet', title: named, body: { version: 2, sheets: [tab], activeSheet: 0 } })
  void useDocumentsStore.getState().refresh()
  const range = formatRange({ r1: 0, c1: 0, r2: rows.length - 1, c2: series.length })
  return { sheet, link: { sheetDocId: sheet.id, range, headerRow: true, headerCol: true } }
}
