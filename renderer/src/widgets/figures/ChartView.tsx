// What a chart shows: its drawing, one large number, or what is still missing for one.
import { useEffect, useRef } from 'react'
import { type ChartData, seriesLabel } from '../../../../shared/charts/chartData.ts'
import { CHART_TYPE_CHOICES } from '../../../../shared/charts/chartKinds.ts'
import { formatChartFigure } from '../../../../shared/charts/metric.ts'
import type { ChartConfig, TableColumn } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { chartOn, chartSettings, type DrawnChart } from './drawChart.ts'
import styles from './figures.module.css'
import { lettersOf } from './TrendMark.tsx'

interface ChartViewProps {
  config: ChartConfig
  columns: readonly TableColumn[]
  computed: ChartData
  /** A column that it adds up was deleted. */
  isCut?: boolean
}

const Missing = ({ icon, children }: { icon: string; children: string }) => (
  <div className={styles.missing}>
    <SymbolIcon name={icon} size={28} />
    <p>{children}</p>
  </div>
)

export function ChartView(props: ChartViewProps) {
  const { config, columns, computed } = props
  const [first] = config.series
  if (!config.tableId) return <Missing icon="add_chart">Pick a table and a value to chart in the Data panel.</Missing>
  if (!first) return <Missing icon="functions">Add at least one value series in the Data panel.</Missing>
  if (props.isCut) return <Missing icon="functions">A column of this chart was deleted. Choose another one in the Data panel.</Missing>
  if (computed.empty) return <Missing icon="table_rows">This table has no rows yet. The chart fills in as data arrives.</Missing>
  if (config.type !== 'kpi') return <Drawing {...props} />
  const figure = formatChartFigure(computed.kpi, first, columns)
  return (
    <div className={styles.kpi}>
      <strong style={lettersOf(figure)}>{figure}</strong>
      <span>{seriesLabel(first, columns)}</span>
    </div>
  )
}

function Drawing({ config, columns, computed }: ChartViewProps) {
  const place = useRef<HTMLDivElement>(null)
  const chart = useRef<DrawnChart | null>(null)
  const draw = useRef(() => {})
  draw.current = () => {
    if (!place.current) return
    const style = getComputedStyle(place.current)
    const ink = (name: string) => style.getPropertyValue(name).trim()
    const inks = { text: ink('--text-3'), lines: ink('--edge'), ground: ink('--surface'), font: style.fontFamily }
    chart.current?.draw(chartSettings(config, columns, computed.data, inks))
  }
  useEffect(() => {
    const own = place.current
    if (!own) return
    const canvas = document.createElement('canvas')
    own.append(canvas)
    chart.current = chartOn(canvas)
    // Its colours are painted, so another look needs another painting.
    const themed = new MutationObserver(() => draw.current())
    themed.observe(document.documentElement, { attributeFilter: ['class'] })
    return () => {
      themed.disconnect()
      chart.current?.end()
      chart.current = null
      canvas.remove()
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is drawn, not how often its holder is
  useEffect(() => draw.current(), [config, columns, computed])
  const kind = CHART_TYPE_CHOICES.find(({ type }) => type === config.type)?.label ?? 'Bar'
  const words = computed.data.slice(0, 20).map(({ x, ...values }) => `${x}: ${Object.values(values).join(', ')}`)
  return <div ref={place} className={styles.drawing} role="img" aria-label={`${kind} chart. ${words.join('; ')}`} />
}
