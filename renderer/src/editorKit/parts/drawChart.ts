// Charts of documents on a canvas. The kit is loaded with the first chart, so import this file only when there is one.
import { SERIES_COLOURS } from '../../../../shared/charts/chartKinds.ts'
import { chartSeriesToRows, inOneLine, type SeriesChartType, type SeriesData } from '../../../../shared/charts/series.ts'
import { Chart, type ChartConfiguration, type ChartDataset, type ChartInks, shortName } from '../../lib/charts/chartKit.ts'
import { sliceLabels } from '../../lib/charts/sliceLabels.ts'

export interface DrawnChart {
  type: SeriesChartType
  data: SeriesData
  stacked?: boolean | undefined
  straight?: boolean | undefined
}
/** As on a white page. */
export const PAPER_INKS: ChartInks = { text: '#57534e', lines: '#e7e5e4', ground: '#ffffff', font: 'Inter, sans-serif' }

const colourAt = (index: number): string => SERIES_COLOURS[index % SERIES_COLOURS.length] as string

function configOf({ type, data, stacked = false, straight = false }: DrawnChart, compact: boolean, inks: ChartInks): ChartConfiguration {
  const { rows, keys } = chartSeriesToRows(inOneLine(type, data))
  const labels = rows.map(({ name }) => name)
  const size = compact ? 9 : (inks.size ?? 11)
  const ticks = { color: inks.text, font: { size, family: inks.font } }
  const border = { display: false }
  const plugins = {
    tooltip: { enabled: !compact },
    legend: {
      display: !compact && (type === 'pie' || keys.length > 1),
      position: 'bottom' as const,
      labels: { color: inks.text, boxWidth: size - 1, boxHeight: size - 1, font: { size, family: inks.font } },
    },
  }
  const options = { responsive: false, maintainAspectRatio: false, animation: false as const, plugins, ...(compact && { events: [] }) }
  if (type === 'pie') {
    const slices = {
      data: rows.map(({ values: [value = 0] }) => Math.max(0, value)),
      backgroundColor: rows.map((_, at) => colourAt(at)),
      borderColor: inks.ground,
      borderWidth: 1.5,
      radius: compact ? 60 : '100%',
    }
    return {
      type: 'pie',
      data: { labels, datasets: [slices] },
      options: { ...options, layout: { padding: compact ? 0 : 20 } },
      plugins: compact ? [] : [sliceLabels(inks)],
    } as ChartConfiguration
  }
  const values = { beginAtZero: true, stacked, ticks: { ...ticks, maxTicksLimit: 5 }, grid: { color: inks.lines }, border }
  if (type === 'scatter') {
    const datasets = keys.map((label, at) => ({
      label,
      data: rows.map((row, x) => ({ x, y: row.values[at] ?? 0 })),
      backgroundColor: colourAt(at),
      pointRadius: 4,
    }))
    const x = {
      type: 'linear' as const,
      min: -0.5,
      max: Math.max(0, labels.length - 0.5),
      // The category stands at its own place, not between two.
      afterBuildTicks: (axis: { ticks: { value: number }[] }) => {
        const step = Math.max(1, Math.ceil(labels.length / 10))
        axis.ticks = labels.flatMap((_, value) => (value % step ? [] : [{ value }]))
      },
      ticks: { ...ticks, callback: (at: number | string) => shortName(labels[Number(at)] ?? '', 0, size) },
      grid: { display: false },
      border,
    }
    return { type: 'scatter', data: { datasets }, options: { ...options, scales: { x, y: { ...values, stacked: false } } } }
  }
  const datasets = keys.map((label, at): ChartDataset => {
    const colour = colourAt(at)
    const series = { label, data: rows.map((row) => row.values[at] ?? 0) }
    if (type === 'bar') return { ...series, type: 'bar', backgroundColor: colour, borderRadius: 2, maxBarThickness: 48 }
    return {
      ...series,
      type: 'line',
      borderColor: colour,
      borderWidth: 2,
      pointRadius: type === 'line' && rows.length <= 40 ? 2.5 : 0,
      pointBackgroundColor: colour,
      backgroundColor: type === 'area' ? `${colour}59` : colour,
      cubicInterpolationMode: straight ? 'default' : 'monotone',
      fill: type === 'area' && (stacked && at > 0 ? '-1' : 'origin'),
    }
  })
  const x = { stacked, ticks: { ...ticks, maxRotation: 40 }, grid: { display: false }, border }
  return { type: type === 'bar' ? 'bar' : 'line', data: { labels, datasets }, options: { ...options, scales: { x, y: values } } }
}

export interface ChartHandle {
  draw: (chart: DrawnChart, compact: boolean, inks: ChartInks) => void
  resize: (width: number, height: number) => void
  end: () => void
}

export function chartOn(canvas: HTMLCanvasElement): ChartHandle {
  let drawn: Chart | null = null
  return {
    draw(chart, compact, inks) {
      drawn?.destroy()
      drawn = new Chart(canvas, configOf(chart, compact, inks))
    },
    resize: (width, height) => drawn?.resize(width, height),
    end: () => drawn?.destroy(),
  }
}

/** For paper: the chart as a picture, twice as fine as the screen. */
export function chartPicture(chart: DrawnChart, width: number, height: number): string {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const config = configOf(chart, false, PAPER_INKS)
  const drawn = new Chart(canvas, { ...config, options: { ...config.options, devicePixelRatio: 2 } })
  const picture = drawn.toBase64Image()
  drawn.destroy()
  return picture
}
