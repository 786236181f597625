// The steps of a query: added, ordered and removed, with the size of what comes out.
import { useState } from 'react'
import type { ValueCondition } from '../../../../shared/sheets/rules.ts'
import { regionOf, settleTyped } from '../../../../shared/sheets/typedText.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { applyQueryStep, columnName, describeQueryStep, type Query, type QueryStep, type QueryTable } from './query.ts'
import styles from './rules.module.css'

const KINDS: Readonly<Record<QueryStep['kind'], string>> = {
  filter: 'Filter rows',
  sort: 'Sort',
  removeColumns: 'Remove column',
  keepColumns: 'Keep only column',
  rename: 'Rename column',
  removeDuplicates: 'Remove duplicates',
  keepTop: 'Keep top rows',
  skip: 'Skip first rows',
  promoteHeaders: 'First row as headers',
  trim: 'Trim spaces',
  changeCase: 'Change case',
}
type FilterOp = Exclude<ValueCondition['op'], 'between'>
const FILTERS: Readonly<Record<FilterOp, string>> = {
  eq: 'equals',
  ne: 'does not equal',
  contains: 'contains',
  gt: 'greater than',
  lt: 'less than',
  ge: 'at least',
  le: 'at most',
  empty: 'is empty',
  notEmpty: 'is not empty',
}
const WITH_COLUMN: readonly QueryStep['kind'][] = ['filter', 'sort', 'removeColumns', 'keepColumns', 'rename', 'trim', 'changeCase']

interface QueryPanelProps {
  columns: readonly string[]
  query: Query | null
  captureSource: () => QueryTable
  onApply: (query: Query) => void
  onClose: () => void
}

export function QueryPanel({ columns, query: given, captureSource, onApply, onClose }: QueryPanelProps) {
  const [query, setQuery] = useState(given)
  const apply = (next: Query) => {
    setQuery(next)
    onApply(next)
  }
  if (!query) {
    return (
      <OfficeDialog title="Query" width={520} onClose={onClose}>
        <div className={styles.form}>
          <p>
            A query takes a snapshot of this sheet as its source, then shapes it with an ordered list of steps. The steps never touch the
            source, so you can refresh or reorder them at any time.
          </p>
          <div className={styles.actions}>
            <Button tone="primary" onClick={() => apply({ source: captureSource(), steps: [] })}>
              Use this sheet as the source
            </Button>
          </div>
        </div>
      </OfficeDialog>
    )
  }
  const { source, steps } = query
  // Each step is named by the columns it really receives.
  const tables = [source]
  for (const step of steps) tables.push(applyQueryStep(tables.at(-1) ?? source, step))
  const output = tables.at(-1) ?? source
  const move = (from: number, to: number) => {
    const next = steps.slice()
    next.splice(to, 0, ...next.splice(from, 1))
    apply({ source, steps: next })
  }
  return (
    <OfficeDialog title="Query" width={520} onClose={onClose}>
      <div className={styles.form}>
        <p>
          Source: {source.columns.length} columns, {source.rows.length} rows. Output after {steps.length} step
          {steps.length === 1 ? '' : 's'}: {output.columns.length} columns, {output.rows.length} rows.
        </p>
        {steps.length === 0 && <p className={styles.hint}>No steps yet. Add one below.</p>}
        <div className={styles.list}>
          {steps.map((step, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place in the list
            <div key={index} className={styles.item}>
              <b>{index + 1}</b>
              <span>{describeQueryStep(step, tables[index]?.columns ?? [])}</span>
              <IconButton icon="arrow_upward" label="Move up" small disabled={index === 0} onClick={() => move(index, index - 1)} />
              <IconButton
                icon="arrow_downward"
                label="Move down"
                small
                disabled={index === steps.length - 1}
                onClick={() => move(index, index + 1)}
              />
              <IconButton icon="close" label="Remove step" small onClick={() => apply({ source, steps: steps.toSpliced(index, 1) })} />
            </div>
          ))}
        </div>
        <AddStep
          columns={output.columns.length ? output.columns : columns}
          last={output.columns.length - 1}
          onAdd={(step) => apply({ source, steps: [...steps, step] })}
        />
        <div className={styles.actions}>
          <Button icon="refresh" onClick={() => apply({ source: captureSource(), steps })}>
            Refresh from sheet
          </Button>
          <Button onClick={onClose}>Close</Button>
        </div>
      </div>
    </OfficeDialog>
  )
}

function AddStep({ columns, last, onAdd }: { columns: readonly string[]; last: number; onAdd: (step: QueryStep) => void }) {
  const [kind, setKind] = useState<QueryStep['kind']>('filter')
  const [column, setColumn] = useState(0)
  const [op, setOp] = useState<FilterOp>('eq')
  const [value, setValue] = useState('')
  const [dir, setDir] = useState<'asc' | 'desc'>('asc')
  const [name, setName] = useState('')
  const [n, setN] = useState('10')
  const [to, setTo] = useState<'upper' | 'lower'>('upper')
  const needsValue = op !== 'empty' && op !== 'notEmpty'

  const build = (): QueryStep | null => {
    const col = Math.min(Math.max(column, 0), Math.max(last, 0))
    switch (kind) {
      case 'filter':
        return { kind, col, op, ...(needsValue && { value: settleTyped(value, regionOf()) }) }
      case 'sort':
        return { kind, col, dir }
      case 'removeColumns':
      case 'keepColumns':
        return { kind, cols: [col] }
      case 'rename':
        return name.trim() ? { kind, col, name: name.trim() } : null
      case 'keepTop':
      case 'skip':
        return { kind, n: Math.max(0, Math.trunc(Number(n)) || 0) }
      case 'trim':
        return { kind, col }
      case 'changeCase':
        return { kind, col, to }
      default:
        return { kind }
    }
  }
  const choice = <T extends string>(label: string, now: T, change: (next: T) => void, options: Readonly<Partial<Record<T, string>>>) => (
    <select className="zv-field" aria-label={label} value={now} onChange={(event) => change(event.target.value as T)}>
      {(Object.entries(options) as [T, string][]).map(([code, words]) => (
        <option key={code} value={code}>
          {words}
        </option>
      ))}
    </select>
  )
  const field = (label: string, now: string, change: (text: string) => void, type = 'text') => (
    <input
      type={type}
      className="zv-field"
      aria-label={label}
      placeholder={label}
      value={now}
      onChange={(event) => change(event.target.value)}
    />
  )
  return (
    <div className={styles.row}>
      {choice('Step', kind, setKind, KINDS)}
      {WITH_COLUMN.includes(kind) && (
        <select className="zv-field" aria-label="Column" value={column} onChange={(event) => setColumn(Number(event.target.value))}>
          {columns.map((_, c) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: columns may have the same name
            <option key={c} value={c}>
              {columnName(columns, c)}
            </option>
          ))}
        </select>
      )}
      {kind === 'filter' && choice('Condition', op, setOp, FILTERS)}
      {kind === 'filter' && needsValue && field('value', value, setValue)}
      {kind === 'sort' && choice('Direction', dir, setDir, { asc: 'ascending', desc: 'descending' })}
      {kind === 'rename' && field('new name', name, setName)}
      {(kind === 'keepTop' || kind === 'skip') && field('rows', n, setN, 'number')}
      {kind === 'changeCase' && choice('Case', to, setTo, { upper: 'UPPERCASE', lower: 'lowercase' })}
      <Button
        icon="add"
        onClick={() => {
          const step = build()
          if (step) onAdd(step)
        }}
      >
        Add step
      </Button>
    </div>
  )
}
