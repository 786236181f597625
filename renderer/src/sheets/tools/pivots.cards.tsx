// The pivots of a tab, each on a card that follows its cells.
import { useMemo, useRef } from 'react'
import { parseRange } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import type { SheetCards } from '../editor/parts.ts'
import { useSheet, useSheetSession } from '../editor/session.ts'
import styles from './cards.module.css'
import {
  aggregateWriter,
  computePivot,
  keyText,
  type PivotResult,
  type PivotSpec,
  pivotTitle,
  readPivot,
  togglePivotExclusion,
  totalWord,
} from './pivot.ts'

interface Kept {
  spec: string
  results: number
  /** The rows it was computed from; without formulas among them the result holds as long as they do. */
  rows: readonly (readonly string[] | undefined)[]
  hasFormulas: boolean
  result: PivotResult | null
}

/** Computes a pivot again only when its cells may show something else. */
function usePivot(sheet: Sheet, spec: PivotSpec): PivotResult | null {
  const session = useSheetSession()
  const results = useSheet((state) => state.results)
  const kept = useRef<Kept | null>(null)
  const key = JSON.stringify(spec)
  const before = kept.current
  if (before?.spec === key && before.results === results) return before.result
  const rect = parseRange(spec.range)
  const rows = rect ? sheet.rows.slice(rect.r1, rect.r2 + 1) : []
  const isSame =
    before?.spec === key && !before.hasFormulas && before.rows.length === rows.length && rows.every((row, at) => row === before.rows[at])
  const hasFormulas = isSame ? false : rows.some((row) => row.some((text) => text.trimStart().startsWith('=')))
  kept.current = { spec: key, results, rows, hasFormulas, result: isSame ? before.result : computePivot(session.cellText, spec) }
  return kept.current.result
}

interface PivotSlicerProps {
  label: string
  values: readonly string[]
  excluded: readonly string[]
  onToggle: (value: string) => void
}

/** More than these are chosen by the filter of the column. */
const MOST = 200

export const PivotSlicer = ({ label, values, excluded, onToggle }: PivotSlicerProps) => (
  <div className={styles.slicer}>
    <b>{label}</b>
    <div>
      {values.slice(0, MOST).map((value) => (
        <Check key={value} checked={!excluded.includes(value)} label={keyText(value)} onChange={() => onToggle(value)} />
      ))}
    </div>
  </div>
)

interface PivotTableViewProps {
  spec: PivotSpec
  sheet: Sheet
  readOnly: boolean
  onRemove: () => void
  onUpdateSpec: (spec: PivotSpec) => void
}

export function PivotTableView({ spec, sheet, readOnly, onRemove, onUpdateSpec }: PivotTableViewProps) {
  const result = usePivot(sheet, spec)
  const hasColumns = spec.colField !== undefined
  const aggregateText = useMemo(() => (result ? aggregateWriter(result) : () => ''), [result])
  const title = result ? pivotTitle(spec, result) : spec.title || 'Pivot'
  const slicer = (field: number, label: string, values: readonly string[]) => (
    <PivotSlicer
      label={label}
      values={values}
      excluded={spec.filters?.find((filter) => filter.field === field)?.exclude ?? []}
      onToggle={(value) => onUpdateSpec(togglePivotExclusion(spec, field, value))}
    />
  )
  const slicesRows = (result?.rowFieldValues.length ?? 0) > 1
  const slicesColumns = spec.colField !== undefined && (result?.colFieldValues.length ?? 0) > 1
  return (
    <section className={styles.card} aria-label={title}>
      <header>
        <span>{title}</span>
        {!readOnly && <IconButton icon="close" label="Remove pivot" small onClick={onRemove} />}
      </header>
      {!result && <p>Could not read the pivot's source range.</p>}
      {result && (slicesRows || slicesColumns) && (
        <div className={styles.slicers}>
          {slicesRows && slicer(spec.rowField, result.rowFieldLabel, result.rowFieldValues)}
          {slicesColumns && slicer(spec.colField ?? 0, result.colFieldLabel ?? 'Columns', result.colFieldValues)}
        </div>
      )}
      {result && (
        <div className={styles.scroll}>
          <table className={join(styles.table, styles.figures)}>
            <thead>
              <tr>
                <th>{result.rowFieldLabel}</th>
                {hasColumns && result.colKeys.map((key) => <th key={key}>{keyText(key)}</th>)}
                <th>{totalWord(result.agg)}</th>
              </tr>
            </thead>
            <tbody>
              {result.rows.map(({ key, cells, total }) => (
                <tr key={key}>
                  <td>{keyText(key)}</td>
                  {hasColumns && result.colKeys.map((column, at) => <td key={column}>{aggregateText(cells[at] ?? null)}</td>)}
                  <td>
                    <b>{aggregateText(total)}</b>
                  </td>
                </tr>
              ))}
              <tr>
                <td>Grand total</td>
                {hasColumns && result.colKeys.map((key) => <td key={key} />)}
                <td>
                  <b>{aggregateText(result.grandTotal)}</b>
                </td>
              </tr>
            </tbody>
          </table>
        </div>
      )}
    </section>
  )
}

function Pivots({ sheet }: { sheet: Sheet }) {
  const session = useSheetSession()
  return (sheet.pivots ?? []).map((stored) => (
    <PivotTableView
      key={stored.id}
      spec={readPivot(stored)}
      sheet={sheet}
      readOnly={session.readOnly}
      onRemove={() => {
        session.change((now) => ({ ...now, pivots: (now.pivots ?? []).filter(({ id }) => id !== stored.id) }))
        session.focus()
      }}
      onUpdateSpec={(spec) =>
        session.change((now) => ({ ...now, pivots: (now.pivots ?? []).map((one) => (one.id === spec.id ? { ...one, ...spec } : one)) }))
      }
    />
  ))
}
export const cards: SheetCards = { order: 1, count: (sheet) => sheet.pivots?.length ?? 0, Cards: Pivots }
