// The kit that draws charts, with every part of it that the house uses. It is loaded with the first chart, so import it only where that
// happens.
import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  PointElement,
  type Scale,
  ScatterController,
  Tooltip,
} from 'chart.js'
import { cutText } from '../../../../shared/cutText.ts'
import { isObject } from '../../../../shared/records/common.ts'

Chart.register(ArcElement, BarController, BarElement, CategoryScale, Filler, Legend, LinearScale, LineController, LineElement)
Chart.register(PieController, PointElement, ScatterController, Tooltip)

// A long name would leave no room for the figures, so it ends where its own room does. Slanted names may be somewhat longer.
const LEAST_LETTERS = 20
const LETTER_WIDTH = 0.55
export function shortName(name: string, room: number, size: number): string {
  const most = Math.max(LEAST_LETTERS, Math.floor(room / (size * LETTER_WIDTH)))
  return name.length > most ? `${cutText(name, most - 1).trimEnd()}…` : name
}
const sizeOf = (font: unknown) => (isObject(font) && typeof font.size === 'number' ? font.size : 12)
Chart.defaults.scales.category.ticks.callback = function (this: Scale, at) {
  const axis = this as CategoryScale
  return shortName(axis.getLabelForValue(Number(at)), axis.width / axis.getLabels().length, sizeOf(axis.options.ticks.font))
}
for (const { labels } of [Chart.defaults.plugins.legend, Chart.overrides.pie.plugins.legend]) {
  const { generateLabels } = labels
  labels.generateLabels = (chart) => {
    const size = sizeOf(chart.legend?.options.labels.font)
    return generateLabels(chart).map((item) => ({ ...item, text: shortName(item.text, chart.width - 4 * size, size) }))
  }
}

export type { ChartConfiguration, ChartDataset } from 'chart.js'
export { Chart }

export interface ChartInks {
  text: string
  lines: string
  ground: string
  font: string
  /** Of axes and legend, 11 without it. */
  size?: number
}
