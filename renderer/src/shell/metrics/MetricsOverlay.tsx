// A small panel over everything: what the application's processes use right now, and how heavy the open desk is.
import { useEffect, useState } from 'react'
import type { ProcessMetric, WebContentsInfo } from '../../../../bridge/families/metrics.ts'
import { api } from '../../lib/api/index.ts'
import { deskWebviewByGuest } from '../../lib/guests/deskWebviews.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { deskFigures, type Figure, largestProcesses, nameProcesses, systemFigures } from './figures.ts'
import styles from './MetricsOverlay.module.css'
import { toggleMetrics, useMetricsStore } from './metricsStore.ts'

const EVERY = 1500

interface Reading {
  processes: readonly ProcessMetric[]
  pages: readonly WebContentsInfo[]
  status: string
}
const nothing: Reading = { processes: [], pages: [], status: '' }

async function read(): Promise<Reading> {
  try {
    const processes = await api.metrics.get()
    const pages = await api.metrics.webContents()
    return { processes, pages, status: processes.length ? '' : 'The processes of the application cannot be read here.' }
  } catch (error) {
    return { ...nothing, status: error instanceof Error ? error.message : String(error) }
  }
}

/** The next reading begins when the one before it has come. */
function useReadings(): Reading {
  const [reading, setReading] = useState(nothing)
  useEffect(() => {
    let isShown = true
    let timer: ReturnType<typeof setTimeout>
    const next = async () => {
      const started = performance.now()
      const found = await read()
      if (!isShown) return
      setReading(found)
      timer = setTimeout(next, Math.max(0, EVERY - (performance.now() - started)))
    }
    void next()
    return () => {
      isShown = false
      clearTimeout(timer)
    }
  }, [])
  return reading
}

const Figures = ({ list }: { list: readonly Figure[] }) => (
  <dl>
    {list.map(({ label, value, warns }, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two processes may have the same name
      <div key={at}>
        <dt>{label}</dt>
        <dd className={warns ? styles.warns : undefined}>{value}</dd>
      </div>
    ))}
  </dl>
)

export default function MetricsOverlay() {
  const isVisible = useMetricsStore((state) => state.visible)
  return isVisible && <Panel />
}

function Panel() {
  const { processes, pages, status } = useReadings()
  const widgets = useWidgetStore((state) => state.widgets)
  const wires = useWidgetLinkStore((state) => state.links.length)
  const widgetOf = (guest: number) => {
    const id = deskWebviewByGuest(guest)?.widgetId
    const widget = widgets.find((one) => one.id === id)
    return widget && widgetDisplayTitle(widget)
  }
  return (
    <aside className={styles.panel} aria-label="Performance" data-testid="metrics-overlay">
      <header>
        <SymbolIcon name="speed" size={16} />
        <b>Performance</b>
        <IconButton small icon="close" label="Close" onClick={toggleMetrics} />
      </header>
      {status && (
        <p className={styles.status} role="status">
          {status}
        </p>
      )}
      <Figures list={systemFigures(processes)} />
      <hr />
      <Figures list={deskFigures(widgets, wires)} />
      <hr />
      <p>Top processes by RAM</p>
      <Figures list={largestProcesses(processes, nameProcesses(pages, widgetOf))} />
      <footer>Cmd/Ctrl+Shift+M to toggle. Each browser work widget is its own renderer.</footer>
    </aside>
  )
}
