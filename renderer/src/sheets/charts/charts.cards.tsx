// The charts of a tab, each on a card that follows its cells.
import { Suspense } from 'react'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { ChartView } from '../../editorKit/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { SheetCards } from '../editor/parts.ts'
import { useSheet, useSheetSession } from '../editor/session.ts'
import styles from '../tools/cards.module.css'
import { type ChartSpec, chartDataFromRange, chartTitle, readChart } from './chartSpec.ts'

const HEIGHT = 220

interface SheetChartCardProps {
  spec: ChartSpec
  cellText: (r: number, c: number) => string
  columns: readonly string[]
  /** Both are absent where the sheet can only be read. */
  onRename?: ((title: string) => void) | undefined
  onRemove?: (() => void) | undefined
  /** It has its name: the keyboard goes back to the cells. */
  onNamed?: () => void
}

export function SheetChartCard({ spec, cellText, columns, onRename, onRemove, onNamed }: SheetChartCardProps) {
  const data = chartDataFromRange(spec, cellText, columns)
  const title = chartTitle(spec)
  return (
    <section className={styles.card} aria-label={title} data-chart-id={spec.id}>
      <header>
        {onRename ? (
          <input
            aria-label="Name of the chart"
            placeholder={chartTitle({ type: spec.type })}
            value={spec.title ?? ''}
            onChange={(event) => onRename(event.target.value)}
            onKeyDown={(event) => {
              event.stopPropagation()
              if ((event.key !== 'Enter' && event.key !== 'Escape') || event.nativeEvent.isComposing) return
              // The cells would get the same key.
              event.preventDefault()
              onNamed?.()
            }}
          />
        ) : (
          <span>{title}</span>
        )}
        {onRemove && <IconButton icon="close" label="Remove chart" small onClick={onRemove} />}
      </header>
      {data.series.length > 0 ? (
        <div className={styles.drawing}>
          <Suspense fallback={<div style={{ height: HEIGHT }} />}>
            <ChartView chart={{ type: spec.type, data, stacked: spec.stacked }} label={title} height={HEIGHT} />
          </Suspense>
        </div>
      ) : (
        <p>Could not read the cells of this chart.</p>
      )}
    </section>
  )
}

function Charts({ sheet }: { sheet: Sheet }) {
  const session = useSheetSession()
  useSheet((state) => state.results)
  const rename = (id: string) => (title: string) =>
    session.change(
      (now) => ({
        ...now,
        charts: (now.charts ?? []).map((chart) => {
          const { title: _, ...rest } = chart
          return chart.id === id ? { ...rest, ...(title && { title }) } : chart
        }),
      }),
      { run: `chart ${id}` },
    )
  return (sheet.charts ?? []).map((stored) => (
    <SheetChartCard
      key={stored.id}
      spec={readChart(stored)}
      cellText={session.cellText}
      columns={sheet.columns}
      onRename={session.readOnly ? undefined : rename(stored.id)}
      onRemove={
        session.readOnly
          ? undefined
          : () => {
              session.change((now) => ({ ...now, charts: (now.charts ?? []).filter(({ id }) => id !== stored.id) }))
              session.focus()
            }
      }
      onNamed={() => session.focus()}
    />
  ))
}
export const cards: SheetCards = { order: 0, count: (sheet) => sheet.charts?.length ?? 0, Cards: Charts }
