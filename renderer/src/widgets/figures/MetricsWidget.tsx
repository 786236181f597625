// A few numbers that are read together, typed in or measured from tables.
import { useRef, useState } from 'react'
import { readNumber } from '../../../../shared/cellValues.ts'
import { type MetricCell, type MetricsContent, readMetrics } from '../../../../shared/charts/figureContent.ts'
import { formatMetricValue, writtenAs } from '../../../../shared/charts/metric.ts'
import { formatTypedFigure } from '../../../../shared/charts/trend.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './figures.module.css'
import { MetricBindingEditor } from './MetricBindingEditor.tsx'
import { NoFigures } from './NoFigures.tsx'
import { useSetupRequest } from './setup.ts'
import { lettersOf, TrendMark } from './TrendMark.tsx'
import { useFigureDraft } from './useFigureDraft.ts'
import { useMeasured } from './useSource.ts'

/** Without a name of its own it would be called by its first figure. */
const nameOfMetrics = ({ title, cells }: MetricsContent) => title?.trim() || (cells.length ? 'Metrics' : undefined)

const NEW_FIGURE = 'New figure'

export default function MetricsWidget({ widget }: WidgetBodyProps) {
  const [metrics, change, flush] = useFigureDraft(widget, readMetrics, nameOfMetrics)
  const { editable } = usePresentation()
  const place = useRef<HTMLDivElement>(null)
  const { cells, bars = [], barsLabel, source } = metrics
  // Stored, so that it is open again after a restart. What somebody else opens on a desk that both have must not take the keyboard here.
  const [open, setOpen] = useState(metrics.editingCell)
  const [count, setCount] = useState(cells.length)
  if (count !== cells.length) {
    setCount(cells.length)
    // One was taken away, and another may stand in the place of the open one.
    if (count > cells.length) setOpen(null)
  }
  const set = (make: (before: MetricsContent) => Partial<MetricsContent>) => {
    change((before) => ({ ...before, ...make(before) }))
    void flush()
  }
  const edit = (at: number | null) => {
    set(() => ({ editingCell: at }))
    setOpen(at)
  }
  const add = () => {
    set((before) => ({ cells: [...before.cells, { label: NEW_FIGURE, value: 0 }], editingCell: before.cells.length }))
    setOpen(cells.length)
  }
  useSetupRequest(widget.id, add)
  const setCell = (part: Partial<MetricCell>) =>
    change((before) => ({ ...before, cells: before.cells.map((cell, at) => (at === open ? { ...cell, ...part } : cell)) }))
  const edited = editable && open !== null ? cells[open] : undefined
  const highest = bars.reduce((most, bar) => Math.max(most, bar), 1)
  return (
    <WidgetBodyFrame widget={widget} label={nameOfMetrics(metrics) ?? 'Metrics'} accent="indigo">
      <div ref={place} className={styles.metrics}>
        {cells.length ? (
          <>
            <div className={styles.cells}>
              {cells.map((cell, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: figures are known by their place
                <Cell key={at} cell={cell} onEdit={editable ? () => edit(at) : undefined} />
              ))}
            </div>
            {editable && (
              <button type="button" className={styles.add} onClick={add}>
                + Add a number
              </button>
            )}
          </>
        ) : (
          <NoFigures icon="insights" action="Add a number" onAction={editable ? add : undefined}>
            A few numbers that are read together, each with the readings behind it.
          </NoFigures>
        )}
        {bars.length > 0 && (
          <figure className={styles.bars}>
            {barsLabel && <figcaption>{barsLabel}</figcaption>}
            <div>
              {bars.map((bar, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: bars are known by their place
                <i key={at} title={String(bar)} style={{ height: `${Math.max(4, (bar / highest) * 100)}%` }} />
              ))}
            </div>
          </figure>
        )}
        {source && (
          <p className={styles.source} title={source}>
            {source}
          </p>
        )}
      </div>
      {edited && (
        <MetricBindingEditor
          anchor={place}
          binding={edited.binding}
          onChange={(binding, label) => setCell({ binding, ...(label && { label }) })}
          onClose={() => edit(null)}
        >
          <div className={styles.pair}>
            <TextField
              label="Name"
              value={edited.label}
              autoFocus={edited.label === NEW_FIGURE}
              onFocus={({ target }) => edited.label === NEW_FIGURE && target.select()}
              onChange={(label) => setCell({ label })}
            />
            {!edited.binding && (
              <TextField
                label="Value"
                inputMode="decimal"
                value={edited.display ?? String(edited.value ?? '')}
                onChange={(text) => {
                  const value = readNumber(text, regionOf()) ?? undefined
                  // What is no plain number is shown as it was written.
                  setCell({ value, display: String(value) === text ? undefined : text })
                }}
              />
            )}
            <IconButton
              icon="delete"
              label="Remove this number"
              onClick={() => {
                set((before) => ({ cells: before.cells.filter((_, at) => at !== open), editingCell: null }))
                setOpen(null)
              }}
            />
          </div>
        </MetricBindingEditor>
      )}
    </WidgetBodyFrame>
  )
}

function Cell({ cell, onEdit }: { cell: MetricCell; onEdit?: () => void }) {
  const { label, value, display, binding } = cell
  const { result, rows, table, isLoaded, isCut } = useMeasured(binding)
  const typed = display || (value === undefined ? '—' : formatTypedFigure(value))
  const text = binding ? formatMetricValue(result?.value ?? null, writtenAs(binding, table?.schema.columns)) : typed
  const points = (binding ? result?.series.map((point) => point.value) : cell.points) ?? []
  const counted = rows.length ? `${result?.matched}/${result?.total} rows` : isLoaded && 'no rows'
  const note = binding && (isCut ? 'its column was deleted' : counted)
  return (
    <section className={styles.cell} aria-label={label}>
      <header>
        <span title={label}>{label}</span>
        {onEdit && (
          <IconButton
            small
            iconSize={14}
            icon="tune"
            label={binding ? 'Change this cell’s data source' : 'Connect this cell to a table'}
            className={styles.tune}
            onClick={onEdit}
          />
        )}
      </header>
      <div className={styles.figure}>
        <strong style={lettersOf(text)}>{text}</strong>
        <TrendMark points={points} digits={0} />
      </div>
      {note && <small>{note}</small>}
    </section>
  )
}
