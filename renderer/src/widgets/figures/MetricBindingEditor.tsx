// Sets what a figure measures: by describing it in words, or piece by piece.
import { type ReactNode, type RefObject, useState } from 'react'
import {
  AGGS,
  BUCKETS,
  describeMetricBinding,
  type MetricAgg,
  type MetricBinding,
  type MetricBucket,
  type MetricFilter,
  OPERATORS,
  readBinding,
  takesValue,
} from '../../../../shared/charts/metric.ts'
import type { FieldType, TableColumn } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { TypedValue } from '../fields/TypedValue.tsx'
import styles from './figures.module.css'
import { useSource, useTableChoices } from './useSource.ts'

const NUMBERS: readonly FieldType[] = ['number']
/** The columns that each way of adding up can be asked of; any of them when none are named. */
const MEASURED: Partial<Record<MetricAgg, readonly FieldType[]>> = {
  sum: NUMBERS,
  avg: NUMBERS,
  min: NUMBERS,
  max: NUMBERS,
  countTrue: ['checkbox'],
}
const NO_COLUMNS: readonly TableColumn[] = []
const optionsOf = (names: Readonly<Record<string, string>>) => Object.entries(names).map(([value, label]) => ({ value, label }))
const columnOptions = (columns: readonly TableColumn[]) => columns.map(({ id, label }) => ({ value: id, label: label || 'Untitled' }))

interface MetricBindingEditorProps {
  /** A small card has no room for it: it opens beside the figure, which follows every change. */
  anchor: RefObject<Element | null>
  binding: MetricBinding | undefined
  /** Undefined: the figure is typed in again. */
  onChange: (binding: MetricBinding | undefined, label?: string) => void
  onClose: () => void
  /** What can be set beside the source. */
  children?: ReactNode
}

export function MetricBindingEditor({ anchor, binding, onChange, onClose, children }: MetricBindingEditorProps) {
  const { table, error } = useSource(binding?.source.tableId)
  const tables = useTableChoices(true, table)
  const columns = (table?.schema.columns ?? NO_COLUMNS).filter(({ type }) => type !== 'button')
  const change = (part: Partial<MetricBinding>) => binding && onChange({ ...binding, ...part })
  const measurable = (agg: MetricAgg) => columns.filter(({ type }) => !MEASURED[agg] || MEASURED[agg].includes(type))
  const grouped = columns.find(({ id }) => id === binding?.groupBy?.columnId)
  return (
    <Popover anchor={anchor} side="right" align="start" label="What the figure shows" className={styles.editor} onClose={onClose}>
      {children}
      <Described onBuilt={onChange} />
      <SelectField
        label="Table"
        value={binding?.source.tableId ?? ''}
        onChange={(tableId) => onChange(tableId ? { source: { kind: 'table', tableId }, agg: 'count' } : undefined)}
        options={[
          { value: '', label: 'Choose a table…' },
          ...tables.map(({ id, title }) => ({ value: id, label: title || 'Untitled table' })),
        ]}
      />
      {binding && !table && error && (
        <p className={styles.sentence} role="alert">
          {/gone/.test(error) ? 'That table is no longer there.' : `That table could not be read: ${error}.`}
        </p>
      )}
      {binding && table && (
        <>
          <div className={styles.pair}>
            <SelectField
              label="Figure"
              value={binding.agg}
              onChange={(next) => {
                const agg = next as MetricAgg
                const fitting = measurable(agg)
                const columnId = fitting.find(({ id }) => id === binding.columnId)?.id ?? fitting[0]?.id
                change({ agg, columnId: agg === 'count' ? undefined : columnId })
              }}
              options={optionsOf(AGGS).map((option) => ({
                ...option,
                disabled: option.value !== 'count' && !measurable(option.value as MetricAgg).length,
              }))}
            />
            {binding.agg !== 'count' && (
              <SelectField
                label="Of"
                value={binding.columnId ?? ''}
                onChange={(columnId) => change({ columnId })}
                options={columnOptions(measurable(binding.agg))}
              />
            )}
          </div>
          {!measurable('sum').length && (
            <p className={styles.sentence}>This table has no column of numbers, so sum, average, least and most can’t be worked out.</p>
          )}
          <Filters
            columns={columns}
            filters={binding.filters ?? []}
            onChange={(filters) => change({ filters: filters.length ? filters : undefined })}
          />
          <div className={styles.pair}>
            <SelectField
              label="Trend by"
              value={grouped?.id ?? ''}
              onChange={(columnId) => {
                const isDate = columns.find(({ id }) => id === columnId)?.type === 'date'
                change({ groupBy: columnId ? { columnId, ...(isDate && { bucket: 'month' as const }) } : undefined })
              }}
              options={[{ value: '', label: 'No trend' }, ...columnOptions(columns)]}
            />
            {grouped?.type === 'date' && (
              <SelectField
                label="Each"
                value={binding.groupBy?.bucket ?? 'day'}
                onChange={(bucket) => change({ groupBy: { columnId: grouped.id, bucket: bucket as MetricBucket } })}
                options={BUCKETS.map((bucket) => ({ value: bucket, label: bucket }))}
              />
            )}
          </div>
          <div className={styles.pair}>
            <SelectField
              label="Written as"
              value={binding.format ?? 'plain'}
              onChange={(format) => change({ format: format as MetricBinding['format'] })}
              options={optionsOf({ plain: 'Number', currency: 'Money', percent: 'Percent' })}
            />
            <SelectField
              label="Decimals"
              value={binding.decimals === undefined ? '' : String(binding.decimals)}
              onChange={(decimals) => change({ decimals: decimals ? Number(decimals) : undefined })}
              options={[{ value: '', label: 'As needed' }, ...['0', '1', '2', '3', '4'].map((value) => ({ value, label: value }))]}
            />
            <Check label="Short: 12K" checked={!!binding.compact} onChange={(compact) => change({ compact })} />
          </div>
          <p className={styles.sentence}>{describeMetricBinding(binding, table)}</p>
        </>
      )}
      <Button className={styles.done} onClick={onClose}>
        Done
      </Button>
    </Popover>
  )
}

function Described({ onBuilt }: { onBuilt: MetricBindingEditorProps['onChange'] }) {
  const [request, setRequest, , spendRequest] = useKeptWords('figure to be made', '')
  const [isBusy, setBusy] = useState(false)
  const [answer, setAnswer] = useState({ text: '', isError: false })
  const build = async () => {
    const wanted = request.trim()
    if (!wanted || isBusy) return
    setBusy(true)
    setAnswer({ text: '', isError: false })
    try {
      const reply = await api.metricBindings.build(wanted)
      const binding = reply.ok ? readBinding(reply.binding) : undefined
      if (reply.ok && binding) {
        spendRequest()
        onBuilt(binding, reply.title || undefined)
      }
      const text = reply.ok ? (binding ? reply.note : 'No figure could be made of that.') : reply.error
      setAnswer({ text, isError: !binding })
    } catch {
      setAnswer({ text: 'That cannot be worked out here. Choose the table below instead.', isError: true })
    } finally {
      setBusy(false)
    }
  }
  return (
    <div className={styles.described}>
      <TextField
        label="What should it show?"
        placeholder="e.g. the sum of open invoices, by month"
        value={request}
        error={answer.isError && answer.text}
        hint={answer.text}
        onChange={setRequest}
        onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && void build()}
      />
      <Button icon="auto_awesome" disabled={!request.trim() || isBusy} onClick={() => void build()}>
        {isBusy ? 'Working it out…' : 'Work it out'}
      </Button>
    </div>
  )
}

interface FiltersProps {
  columns: readonly TableColumn[]
  filters: readonly MetricFilter[]
  onChange: (filters: MetricFilter[]) => void
}
function Filters({ columns, filters, onChange }: FiltersProps) {
  const [first] = columns
  const typeOf = (columnId: string) => columns.find(({ id }) => id === columnId)?.type
  const set = (at: number, part: Partial<MetricFilter>) => onChange(filters.map((one, index) => (index === at ? { ...one, ...part } : one)))
  return (
    <div className={styles.values}>
      <header>
        <SectionLabel>Only rows where</SectionLabel>
        <Button
          small
          tone="plain"
          icon="add"
          disabled={!first}
          onClick={() => first && onChange([...filters, { columnId: first.id, op: 'notEmpty' }])}
        >
          Add condition
        </Button>
      </header>
      {filters.map(({ columnId, op, value }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may be the same
        <div key={at} className={styles.line}>
          <SelectField aria-label="Column" value={columnId} onChange={(id) => set(at, { columnId: id })} options={columnOptions(columns)} />
          <SelectField aria-label="Condition" value={op} onChange={(next) => set(at, { op: next })} options={optionsOf(OPERATORS)} />
          {takesValue(op) &&
            (typeOf(columnId) === 'number' ? (
              <TypedValue key={columnId} type="number" value={value} onChange={(next) => set(at, { value: next ?? '' })} />
            ) : (
              <TextField
                aria-label="Value"
                placeholder="Value"
                type={typeOf(columnId) === 'date' ? 'date' : 'text'}
                value={value == null ? '' : String(value)}
                onChange={(text) => set(at, { value: text })}
              />
            ))}
          <IconButton small icon="close" label="Remove condition" onClick={() => onChange(filters.filter((_, index) => index !== at))} />
        </div>
      ))}
    </div>
  )
}
