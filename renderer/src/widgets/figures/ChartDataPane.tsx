// Which table a chart reads, how its rows are gathered, and which values are drawn.
import { AGGREGATION_CHOICES, CHART_TYPE_CHOICES } from '../../../../shared/charts/chartKinds.ts'
import type { Aggregation, ChartConfig, ChartSeries, Table, TableColumn } from '../../../../shared/records/table.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import styles from './figures.module.css'

interface ChartDataPaneProps<T extends ChartConfig> {
  config: T
  tables: readonly Pick<Table, 'id' | 'title'>[]
  columns: readonly TableColumn[]
  onChange: (config: T) => void
}

export function ChartDataPane<T extends ChartConfig>({ config, tables, columns, onChange }: ChartDataPaneProps<T>) {
  const { tableId, type, xColumnId, series } = config
  const isKpi = type === 'kpi'
  const choices = columns.map(({ id, label }) => ({ value: id, label: label || 'Untitled' }))
  const first = columns.find(({ type }) => type === 'number') ?? columns[0]
  const set = (change: Partial<ChartConfig>) => onChange({ ...config, ...change })
  const setSeries = (at: number, change: Partial<ChartSeries>) =>
    set({ series: series.map((one, index) => (index === at ? { ...one, ...change } : one)) })
  const add = () => {
    if (!first) return
    // Words and days add up to nothing; their rows can be counted.
    const made: ChartSeries = { columnId: first.id, agg: first.type === 'number' ? 'sum' : 'count' }
    set({ series: isKpi ? [made] : [...series, made] })
  }
  return (
    <>
      <SelectField
        label="Table"
        value={tableId ?? ''}
        onChange={(id) => set({ tableId: id || null, xColumnId: null, series: [] })}
        options={[
          { value: '', label: 'Choose a table…' },
          ...tables.map(({ id, title }) => ({ value: id, label: title || 'Untitled table' })),
        ]}
      />
      <Segmented
        label="Type"
        iconsOnly
        value={type}
        options={CHART_TYPE_CHOICES.map((choice) => ({ value: choice.type, label: choice.label, icon: choice.icon }))}
        onChange={(next) => set({ type: next })}
      />
      {!isKpi && (
        <SelectField
          label="Group by"
          disabled={!tableId}
          value={xColumnId ?? ''}
          onChange={(id) => set({ xColumnId: id || null })}
          options={[{ value: '', label: 'All rows (one group)' }, ...choices]}
        />
      )}
      <div className={styles.values}>
        <header>
          <SectionLabel>{isKpi ? 'Metric' : 'Values'}</SectionLabel>
          {!(isKpi && series.length) && (
            <Button small tone="plain" icon="add" disabled={!tableId || !first} onClick={add}>
              Add value
            </Button>
          )}
        </header>
        {!series.length && <p>No value yet. Add one to draw the chart.</p>}
        {(isKpi ? series.slice(0, 1) : series).map(({ agg, columnId }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two values may be the same
          <div key={at} className={styles.line}>
            <SelectField
              aria-label="How it is added up"
              value={agg}
              onChange={(next) => setSeries(at, { agg: next as Aggregation })}
              options={AGGREGATION_CHOICES.map((choice) => ({ value: choice.agg, label: choice.label }))}
            />
            of
            <SelectField aria-label="Column" value={columnId} onChange={(next) => setSeries(at, { columnId: next })} options={choices} />
            <IconButton
              small
              icon="close"
              label="Remove value"
              onClick={() => set({ series: series.filter((_, index) => index !== at) })}
            />
          </div>
        ))}
      </div>
    </>
  )
}
