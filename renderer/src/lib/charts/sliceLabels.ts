// The value of each slice, written beside it. Part of the kit that draws charts: import it only where that is loaded.
import type { ArcElement, Chart, Plugin } from 'chart.js'

export const sliceLabels = ({ text, font, size = 11 }: { text: string; font: string; size?: number }): Plugin => ({
  id: 'sliceLabels',
  afterDatasetsDraw(chart: Chart) {
    const { ctx } = chart
    const [values] = chart.data.datasets
    ctx.save()
    ctx.font = `${size}px ${font}`
    ctx.fillStyle = text
    ctx.textBaseline = 'middle'
    for (const [at, slice] of chart.getDatasetMeta(0).data.entries()) {
      const { x, y, startAngle, endAngle, outerRadius } = slice as ArcElement
      // Of the thinnest slices the labels would lie on each other.
      if (endAngle - startAngle < 0.12) continue
      const middle = (startAngle + endAngle) / 2
      ctx.textAlign = Math.cos(middle) < 0 ? 'right' : 'left'
      ctx.fillText(
        Number(values?.data[at]).toLocaleString(),
        x + Math.cos(middle) * (outerRadius + 8),
        y + Math.sin(middle) * (outerRadius + 8),
      )
    }
    ctx.restore()
  },
})
