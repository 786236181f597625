// The chart of a table on a canvas. The kit is loaded with the first chart that is shown.
import { type ChartPoint, NO_VALUE, seriesKey, seriesLabel } from '../../../../shared/charts/chartData.ts'
import { seriesColour } from '../../../../shared/charts/chartKinds.ts'
import type { ChartConfig, TableColumn } from '../../../../shared/records/table.ts'
import { Chart, type ChartConfiguration, type ChartDataset, type ChartInks } from '../../lib/charts/chartKit.ts'
import { sliceLabels } from '../../lib/charts/sliceLabels.ts'

const AXIS_WIDTH = 36
const pointValue = (point: ChartPoint, key: string) => (typeof point[key] === 'number' ? (point[key] as number) : null)

export function chartSettings(
  config: ChartConfig,
  columns: readonly TableColumn[],
  points: readonly ChartPoint[],
  { text, lines, ground, font }: ChartInks,
): ChartConfiguration {
  const labels = points.map(({ x }) => x)
  const ticks = { color: text, font: { size: 10, family: font } }
  const options = {
    responsive: true,
    maintainAspectRatio: false,
    animation: false as const,
    plugins: {
      legend: { position: 'bottom' as const, labels: { color: text, boxWidth: 10, boxHeight: 10, font: { size: 11, family: font } } },
    },
  }
  const [first] = config.series
  // One series needs no legend, and of days or months the last one is what counts now.
  const isAlone = config.series.length === 1
  const isOverTime = columns.find(({ id }) => id === config.xColumnId)?.type === 'date'
  const newest = points.findLastIndex(({ x }) => x !== NO_VALUE)
  if (config.type === 'pie') {
    const slices = {
      data: points.map((point) => Math.max(0, (first && pointValue(point, seriesKey(first, 0))) ?? 0)),
      backgroundColor: points.map((_, at) => seriesColour(first?.color, at)),
      borderColor: ground,
      borderWidth: 1.5,
      radius: '78%',
    }
    return { type: 'pie', data: { labels, datasets: [slices] }, options, plugins: [sliceLabels({ text, font })] } as ChartConfiguration
  }
  const datasets = config.series.map((series, at): ChartDataset => {
    const colour = seriesColour(series.color, at)
    const key = seriesKey(series, at)
    const own = { label: seriesLabel(series, columns), data: points.map((point) => pointValue(point, key)) }
    if (config.type !== 'line' && config.type !== 'area')
      return {
        ...own,
        type: 'bar',
        backgroundColor:
          isAlone && isOverTime
            ? points.map((_, point) => (point === newest ? colour : `color-mix(in srgb, ${colour} 30%, transparent)`))
            : colour,
        borderRadius: { topLeft: 3, topRight: 3 },
        maxBarThickness: 48,
      }
    return {
      ...own,
      type: 'line',
      borderColor: colour,
      borderWidth: 2,
      // A line through one point alone would not be seen.
      pointRadius: points.length > 1 ? 0 : 3,
      pointHitRadius: 12,
      pointBackgroundColor: colour,
      backgroundColor: `color-mix(in srgb, ${colour} 18%, transparent)`,
      cubicInterpolationMode: 'monotone',
      fill: config.type === 'area' && 'origin',
    }
  })
  const grid = { color: lines, tickLength: 0 }
  const border = { display: false, dash: [3, 3] }
  const scales = {
    x: { ticks: { ...ticks, maxRotation: 40 }, grid: { ...grid, display: false }, border },
    y: {
      beginAtZero: true,
      border,
      grid,
      ticks: {
        ...ticks,
        maxTicksLimit: 5,
        // Nobody counts half a row.
        ...(config.series.every(({ agg }) => agg === 'count') && { precision: 0 }),
        callback: (value: number | string) => Number(value).toLocaleString(undefined, { notation: 'compact' }),
      },
      afterFit: (axis: { width: number }) => {
        // Some regions do not shorten thousands: "200.000" needs more.
        axis.width = Math.max(AXIS_WIDTH, axis.width)
      },
    },
  }
  return {
    type: config.type === 'bar' ? 'bar' : 'line',
    data: { labels, datasets },
    options: { ...options, scales, plugins: { legend: { ...options.plugins.legend, display: !isAlone } } },
  } as ChartConfiguration
}

export interface DrawnChart {
  draw: (settings: ChartConfiguration) => void
  end: () => void
}
export function chartOn(canvas: HTMLCanvasElement): DrawnChart {
  let drawn: Chart | null = null
  let type: unknown
  return {
    draw(settings) {
      const next = (settings as { type: unknown }).type
      // The labels of slices keep the ink that they were made with.
      if (drawn && type === next && next !== 'pie') {
        drawn.data = settings.data
        drawn.options = settings.options ?? {}
        drawn.update('none')
        return
      }
      drawn?.destroy()
      drawn = new Chart(canvas, settings)
      type = next
    },
    end: () => drawn?.destroy(),
  }
}
