// Charts of a slide that show cells of a spreadsheet. The answer may come when another slide is open, or none of this any more.
import type { SeriesData } from '../../../../shared/charts/series.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import type { ChartSheetLink } from '../../../../shared/slides/types.ts'
import { SAMPLE_CHART_TITLE } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { chartDataFromRange } from '../../sheets/index.ts'
import type { SlidesSession } from './session.ts'

/** From the first tab; null when the sheet or the range is not there. */
export async function readChartRange(link: ChartSheetLink): Promise<SeriesData | null> {
  const document = await api.documents.get(link.sheetDocId).catch(() => null)
  if (document?.docType !== 'sheet') return null
  const calculator = new Calculator(normalizeSheetBody(document.body))
  calculator.compute()
  const data = chartDataFromRange(link, (r, c) => calculator.text(0, r, c))
  return data.categories.length && data.series.length ? data : null
}

export async function applyChartLink(session: SlidesSession, id: string, link: ChartSheetLink, title: string): Promise<void> {
  session.closeDialog()
  const pageId = session.slide?.id
  const data = await readChartRange(link)
  if (!data) return session.tell('Could not read that sheet range.')
  session.changeElement(
    id,
    (element) => {
      if (element.type !== 'chart') return element
      const named = element.chart.title === SAMPLE_CHART_TITLE ? title : element.chart.title
      return { ...element, chart: { ...element.chart, data, ...(named !== undefined && { title: named }) }, source: link }
    },
    pageId === undefined ? {} : { pageId },
  )
}

export async function refreshChart(session: SlidesSession, id: string): Promise<void> {
  const { slide } = session
  const chart = slide?.elements.find((element) => element.id === id)
  if (!slide || chart?.type !== 'chart' || !chart.source) return
  const data = await readChartRange(chart.source)
  if (!data) return session.tell('Could not refresh: the linked sheet or range is unavailable.')
  session.changeElement(id, (element) => (element.type === 'chart' ? { ...element, chart: { ...element.chart, data } } : element), {
    pageId: slide.id,
  })
  session.tell('Chart refreshed from sheet.')
}
