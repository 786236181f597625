// Charts and figures of a shared desk as pictures, in the colours of the page.
import type { ShownFigure, ShownFigures } from '../../shared/charts/shownFigures.ts'
import { sparklinePath } from '../../shared/charts/trend.ts'
import { chartToSvg } from '../../shared/design/render/chartSvg.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'

const WIDTH = 340
const HEIGHT = 240
const [SPARK_WIDTH, SPARK_HEIGHT, SPARK_MARGIN] = [300, 60, 4]
const MOST_WORDS = 20

const figureHtml = ({ label, text, points }: ShownFigure) => {
  const line = sparklinePath(points, SPARK_WIDTH, SPARK_HEIGHT, SPARK_MARGIN)
  const spark =
    line && `<svg viewBox="0 0 ${SPARK_WIDTH} ${SPARK_HEIGHT}" preserveAspectRatio="none" aria-hidden="true"><path d="${line}"/></svg>`
  return `<div><strong>${escapeHtml(text)}</strong>${label && `<span>${escapeHtml(label)}</span>`}${spark}</div>`
}

export function figuresHtml(shown: ShownFigures): string {
  if ('figures' in shown) return `<div class="figures">${shown.figures.map(figureHtml).join('')}</div>`
  const { type, data } = shown.chart
  const words = data.categories
    .slice(0, MOST_WORDS)
    .map((name, at) => `${name}: ${data.series.map(({ values }) => values[at] ?? 0).join(', ')}`)
  return `<div class="chart" role="img" aria-label="${escapeHtml(words.join('; '))}">${chartToSvg({ type, data }, WIDTH, HEIGHT)}</div>`
}
