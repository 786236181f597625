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
  ScatterController,
  Tooltip,
} from 'chart.js'

Chart.register(ArcElement, BarController, BarElement, CategoryScale, Filler, Legend, LinearScale, LineController, LineElement)
Chart.register(PieController, PointElement, ScatterController, Tooltip)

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
