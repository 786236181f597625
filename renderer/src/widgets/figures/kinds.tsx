// Charts and figures.
import { lazy, Suspense } from 'react'
import { CHART_TYPE_CHOICES } from '../../../../shared/charts/chartKinds.ts'
import { readChart, readMetrics, readStatCard } from '../../../../shared/charts/figureContent.ts'
import type { MetricBinding } from '../../../../shared/charts/metric.ts'
import { formatTypedFigure } from '../../../../shared/charts/trend.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { isOnOpenDesk } from '../../lib/stores/addedWidgets.ts'
import type { WidgetBodyProps, WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import styles from './figures.module.css'
import { askForSetup } from './setup.ts'

type Preview = NonNullable<WidgetKindBody['preview']>
type Figure = { display?: string; value?: number; binding?: MetricBinding }

const MeasuredFigure = lazy(() => import('./MeasuredFigure.tsx'))
/** What is measured is known only once its table has been read, and the small pictures of other desks read none. */
function figureOf({ display, value, binding }: Figure, widget: Widget) {
  if (!binding) return display || (value === undefined ? '—' : formatTypedFigure(value))
  return isOnOpenDesk(widget) ? (
    <Suspense fallback="…">
      <MeasuredFigure binding={binding} />
    </Suspense>
  ) : (
    '…'
  )
}

const ChartPreview: Preview = ({ widget }) => {
  const { title, type } = readChart(widget.content)
  const choice = CHART_TYPE_CHOICES.find((one) => one.type === type)
  return <GlyphContent widget={widget} icon={choice?.icon} label={title?.trim() || `${choice?.label} chart`} />
}
const StatPreview: Preview = ({ widget }) => {
  const { binding, series, activeIndex = 0 } = readStatCard(widget.content)
  const reading = series[activeIndex] ?? series[0]
  if (!binding && !reading) return <GlyphContent widget={widget} />
  return (
    <div className={styles.figure}>
      <strong>{figureOf({ ...reading, binding }, widget)}</strong>
    </div>
  )
}
const MetricsPreview: Preview = ({ widget }) => {
  const { cells } = readMetrics(widget.content)
  if (!cells.length) return <GlyphContent widget={widget} />
  return (
    <div className={styles.cells}>
      {cells.map((cell, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: figures are known by their place
        <section key={at} className={styles.cell}>
          <header>
            <span>{cell.label}</span>
          </header>
          <div className={styles.figure}>
            <strong>{figureOf(cell, widget)}</strong>
          </div>
        </section>
      ))}
    </div>
  )
}

const setup = (label: string, icon: string) => (widget: WidgetBodyProps['widget']) => [
  { label, icon, onClick: () => askForSetup(widget.id) },
]

export const kinds: WidgetKindBody[] = [
  { kind: 'chart', load: () => import('./ChartWidget.tsx'), preview: ChartPreview, menuRows: setup('Chart data…', 'tune') },
  { kind: 'stat-card', load: () => import('./StatCardWidget.tsx'), preview: StatPreview, menuRows: setup('Data source…', 'tune') },
  { kind: 'metrics', load: () => import('./MetricsWidget.tsx'), preview: MetricsPreview, menuRows: setup('Add a number', 'add') },
]
