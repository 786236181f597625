// A chart that follows one of the user's tables.
import { useMemo, useState } from 'react'
import { computeChartData } from '../../../../shared/charts/chartData.ts'
import { CHART_TYPE_CHOICES } from '../../../../shared/charts/chartKinds.ts'
import { type ChartContent, readChart } from '../../../../shared/charts/figureContent.ts'
import { groupLabeller } from '../../../../shared/charts/groupLabels.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { givenTitle } from '../../lib/widgetKinds.ts'
import { ChartDataPane } from './ChartDataPane.tsx'
import { ChartView } from './ChartView.tsx'
import styles from './figures.module.css'
import { useSetupRequest } from './setup.ts'
import { useFigureDraft } from './useFigureDraft.ts'
import { lacksColumn, useNamedRows, useSource, useTableChoices } from './useSource.ts'

const NO_COLUMNS: readonly TableColumn[] = []

function nameOfChart({ title, tableId }: ChartContent): string | undefined {
  const table = givenTitle((tableId && useTableStore.getState().tables[tableId]?.title) || '')
  return title?.trim() || (table ? `${table} chart` : undefined)
}

export default function ChartWidget({ widget }: WidgetBodyProps) {
  const [config, change, flush] = useFigureDraft(widget, readChart, nameOfChart)
  const { editable } = usePresentation()
  const [isOpen, setIsOpen] = useState(!config.tableId)
  const { table, rows, error } = useSource(config.tableId)
  const isSettingUp = editable && isOpen
  const tables = useTableChoices(isSettingUp, table)
  useSetupRequest(widget.id, () => setIsOpen(true))
  const columns = table?.schema.columns ?? NO_COLUMNS
  const named = useNamedRows(
    columns.find(({ id }) => id === config.xColumnId),
    rows,
  )
  const computed = useMemo(() => computeChartData(config, named, columns, groupLabeller(columns)), [config, named, columns])
  return (
    <WidgetBodyFrame
      widget={widget}
      label={nameOfChart(config) ?? 'Chart'}
      icon={CHART_TYPE_CHOICES.find(({ type }) => type === config.type)?.icon}
      accent="indigo"
      className={styles.chart}
      aside={
        editable && (
          <span className={styles.tools} data-no-drag>
            <IconButton small icon="tune" label="Configure chart data" on={isOpen} onClick={() => setIsOpen(!isOpen)} />
          </span>
        )
      }
    >
      {isSettingUp && (
        <div className={styles.pane}>
          <TextField
            aria-label="Title of the chart"
            placeholder="Untitled chart"
            value={config.title ?? ''}
            onChange={(title) => change((before) => ({ ...before, title }))}
            onBlur={() => void flush()}
          />
          <ChartDataPane
            config={config}
            tables={tables}
            columns={columns}
            onChange={(next) => {
              change(next)
              void flush()
            }}
          />
        </div>
      )}
      {error ? (
        <p className={styles.fault}>The table of this chart could not be read: {error}.</p>
      ) : (
        <ChartView
          {...{ config, columns, computed }}
          isCut={lacksColumn(
            table,
            config.series.map(({ agg, columnId }) => (agg === 'count' ? undefined : columnId)),
          )}
        />
      )}
    </WidgetBodyFrame>
  )
}
