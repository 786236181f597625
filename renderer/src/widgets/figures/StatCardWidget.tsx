// One figure, large, with how it is moving.
import { useRef, useState } from 'react'
import { readStatCard, type StatCardContent, type StatReading } from '../../../../shared/charts/figureContent.ts'
import { describeMetricBinding, formatMetricValue, type MetricBinding, writtenAs } from '../../../../shared/charts/metric.ts'
import { formatTypedFigure, measureTrend, sparklinePath } from '../../../../shared/charts/trend.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { givenTitle } from '../../lib/widgetKinds.ts'
import styles from './figures.module.css'
import { MetricBindingEditor } from './MetricBindingEditor.tsx'
import { NoFigures } from './NoFigures.tsx'
import { useSetupRequest } from './setup.ts'
import { lettersOf, TrendMark } from './TrendMark.tsx'
import { useFigureDraft } from './useFigureDraft.ts'
import { useMeasured } from './useSource.ts'

/** "Sum of Cost in Invoices", until it gets a title. */
function nameOfCard({ title, binding }: StatCardContent): string | undefined {
  const { groupBy: _, ...measured } = binding ?? {}
  const table = binding && useTableStore.getState().tables[binding.source.tableId]
  const own = binding && describeMetricBinding(measured as MetricBinding, table && { ...table, title: givenTitle(table.title) })
  return title?.trim() || own
}

export default function StatCardWidget({ widget }: WidgetBodyProps) {
  const [card, change, flush] = useFigureDraft(widget, readStatCard, nameOfCard)
  const { editable } = usePresentation()
  const [isSettingUp, setIsSettingUp] = useState(false)
  const place = useRef<HTMLDivElement>(null)
  useSetupRequest(widget.id, () => setIsSettingUp(true))
  const { binding, series, title } = card
  const at = Math.max(0, Math.min(series.length - 1, card.activeIndex ?? 0))
  const reading = series[at]
  const set = (part: Partial<typeof card>) => {
    change((before) => ({ ...before, ...part }))
    void flush()
  }
  const connect = () => setIsSettingUp(true)
  return (
    <WidgetBodyFrame
      widget={widget}
      label={title?.trim()}
      accent="sky"
      aside={
        editable &&
        (binding || reading) && (
          <span className={styles.tools} data-no-drag>
            <IconButton small icon="tune" label={binding ? 'Change the data source' : 'Connect this card to a table'} onClick={connect} />
          </span>
        )
      }
    >
      <div ref={place} className={styles.stat}>
        {binding ? (
          <Measured binding={binding} caption={title?.trim() || 'Measured'} name={widget.title.trim()} />
        ) : reading ? (
          <>
            {series.length > 1 && (
              <Segmented
                label="Reading"
                value={String(at)}
                options={series.map(({ label }, index) => ({ value: String(index), label: label || `${index + 1}` }))}
                onChange={(index) => set({ activeIndex: Number(index) })}
              />
            )}
            <Reading {...reading} label={series.length > 1 ? '' : reading.label} name={widget.title.trim()} />
          </>
        ) : (
          <NoFigures icon="monitoring" action="Connect it to a table" onAction={editable ? connect : undefined}>
            This card shows one number, how it is moving, and the readings behind it.
          </NoFigures>
        )}
      </div>
      {editable && isSettingUp && (
        <MetricBindingEditor
          anchor={place}
          binding={binding}
          onChange={(next, label) => set({ binding: next, title: label ?? title })}
          onClose={() => setIsSettingUp(false)}
        >
          <TextField label="Title" value={title ?? ''} onChange={(next) => change((before) => ({ ...before, title: next }))} />
        </MetricBindingEditor>
      )}
    </WidgetBodyFrame>
  )
}

function Measured({ binding, caption, name }: { binding: MetricBinding; caption: string; name: string }) {
  const { result, rows, table, isLoaded, error, isCut } = useMeasured(binding)
  const points = result?.series.map(({ value }) => value) ?? []
  const text = result ? formatMetricValue(result.value, writtenAs(binding, table?.schema.columns)) : '—'
  const status = error
    ? `Could not read the table: ${error}`
    : !isLoaded
      ? ''
      : isCut
        ? 'A column that it needs was deleted'
        : rows.length
          ? `${result?.matched} of ${result?.total} rows`
          : 'The table is empty'
  return (
    <>
      {/* The line above says it already. */}
      {caption !== name && <p className={styles.caption}>{caption}</p>}
      <div className={styles.figure}>
        <strong style={lettersOf(text)}>{text}</strong>
        <TrendMark points={points} digits={1} />
      </div>
      <p className={styles.status}>{status}</p>
      <Sparkline points={points} />
    </>
  )
}

function Reading({ label, caption, display, value, unit, points = [], name }: StatReading & { name: string }) {
  const words = caption || label
  const text = display || (value === undefined ? '—' : formatTypedFigure(value))
  return (
    <>
      {words && words !== name && <p className={styles.caption}>{words}</p>}
      <div className={styles.figure}>
        <strong style={lettersOf(text + (unit ?? ''))}>
          {text}
          {unit && <small>{unit}</small>}
        </strong>
        <TrendMark points={points} digits={1} />
      </div>
      <Sparkline points={points} />
    </>
  )
}

const [WIDTH, HEIGHT, MARGIN] = [300, 100, 6]

function Sparkline({ points }: { points: readonly number[] }) {
  if (points.length < 2) return null
  return (
    <svg
      className={styles.spark}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      aria-hidden="true"
      data-direction={measureTrend(points)?.direction}
    >
      <path d={sparklinePath(points, WIDTH, HEIGHT, MARGIN)} vectorEffect="non-scaling-stroke" />
    </svg>
  )
}
