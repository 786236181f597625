// A chart of a sheet or a slide, as wide as its place. Its title is shown by whoever holds it.
import { useEffect, useRef } from 'react'
import type { ChartInks } from '../../lib/charts/chartKit.ts'
import { type ChartHandle, chartOn, type DrawnChart } from './drawChart.ts'

function inksOf(place: Element): ChartInks {
  const style = getComputedStyle(place)
  const token = (name: string) => style.getPropertyValue(name).trim()
  return { text: token('--text-3'), lines: token('--edge'), ground: token('--surface'), font: style.fontFamily }
}

interface ChartViewProps {
  chart: DrawnChart
  label: string
  height?: number
  compact?: boolean
  /** Of its axes and its legend. */
  textSize?: number
}

export default function ChartView({ chart, label, height = 220, compact = false, textSize }: ChartViewProps) {
  const place = useRef<HTMLDivElement>(null)
  const handle = useRef<ChartHandle | null>(null)
  const latest = useRef({ chart, compact, textSize })
  latest.current = { chart, compact, textSize }
  const key = JSON.stringify([chart, compact, textSize])

  const draw = useRef(() => {
    const own = place.current
    if (!own || !handle.current) return
    const { chart: shown, compact: isSmall, textSize: size } = latest.current
    handle.current.draw(shown, isSmall, { ...inksOf(own), ...(size && { size }) })
    handle.current.resize(own.clientWidth, own.clientHeight)
  }).current

  useEffect(() => {
    const own = place.current
    if (!own) return
    const canvas = document.createElement('canvas')
    own.append(canvas)
    const drawn = chartOn(canvas)
    handle.current = drawn
    const sized = new ResizeObserver(() => drawn.resize(own.clientWidth, own.clientHeight))
    sized.observe(own)
    // Its colours are painted, so another look needs another painting.
    const themed = new MutationObserver(draw)
    themed.observe(document.documentElement, { attributeFilter: ['class'] })
    return () => {
      sized.disconnect()
      themed.disconnect()
      drawn.end()
      canvas.remove()
      handle.current = null
    }
  }, [draw])
  // biome-ignore lint/correctness/useExhaustiveDependencies: drawn again for other data only, however often its holder is
  useEffect(draw, [key])
  return <div ref={place} role="img" aria-label={label} style={{ height }} />
}
