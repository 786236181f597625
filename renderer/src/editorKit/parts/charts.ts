// Charts for the editors. What draws them is loaded with the first one that is shown.
import { lazy } from 'react'
import type { DrawnChart } from './drawChart.ts'

let drawing: typeof import('./drawChart.ts') | undefined

export const ChartView = lazy(async () => {
  const [view, loaded] = await Promise.all([import('./ChartView.tsx'), import('./drawChart.ts')])
  drawing = loaded
  return view
})

/** For paper, as the address of a picture; null until a chart was on the screen. */
export const chartPictureNow = (chart: DrawnChart, width: number, height: number): string | null =>
  drawing?.chartPicture(chart, width, height) ?? null
