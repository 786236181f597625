// The table behind a chart or a figure. The store keeps its rows in step with every change, whoever makes it.
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { isReference } from '../../../../shared/cells/references.ts'
import { computeMetric, type MetricBinding, type MetricResult } from '../../../../shared/charts/metric.ts'
import type { Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { useTableStore, withChosen } from '../../lib/stores/tables.ts'
import { givenTitle } from '../../lib/widgetKinds.ts'

const NO_ROWS: readonly TableRow[] = []

export interface Source {
  table: Table | undefined
  /** None while they load. */
  rows: readonly TableRow[]
  isLoaded: boolean
  /** Why it cannot be read. */
  error: string
}

export function useSource(tableId: string | null | undefined): Source {
  const table = useTableStore(({ tables }) => (tableId ? tables[tableId] : undefined))
  const latest = useTableStore((state) => (tableId ? state.rows[tableId] : undefined))
  // Who writes in the table sees the cell first, and the figures worked out anew a moment later.
  const before = useDeferredValue(latest)
  const rows = latest && before?.[0]?.tableId === tableId ? before : latest
  const [fault, setFault] = useState({ tableId: '', error: '' })
  const isKnown = !!table && !!rows
  useEffect(() => {
    if (!tableId || isKnown) return
    let isCurrent = true
    const fail = (error: string) => isCurrent && setFault({ tableId, error })
    const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
    ensureTableLoaded(tableId)
      .then(async (found) => {
        if (found) await ensureRowsLoaded(tableId)
        else fail('it is gone or in the Trash')
      })
      .catch((error) => fail(error instanceof Error ? error.message : String(error)))
    return () => {
      isCurrent = false
    }
  }, [tableId, isKnown])
  return { table, rows: rows ?? NO_ROWS, isLoaded: isKnown, error: !isKnown && fault.tableId === tableId ? fault.error : '' }
}

/** The same rows for a chart that calls its groups by a column: where that refers to records, documents or files, by their names. */
export function useNamedRows(column: TableColumn | undefined, rows: readonly TableRow[]): readonly TableRow[] {
  const tableId = column && isReference(column) ? rows[0]?.tableId : undefined
  const linkedId = tableId && column?.type === 'relation' ? column.config.tableId : undefined
  const [named, setNamed] = useState(NO_ROWS)
  const [renamed, setRenamed] = useState(0)
  useEffect(
    () => (linkedId ? api.tables.onRowsChanged((id) => id === linkedId && setRenamed((count) => count + 1)) : undefined),
    [linkedId],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are read again when a row has changed, here or in the linked table
  useEffect(() => {
    if (!tableId) return
    let isCurrent = true
    api.tables.listNamedRows(tableId).then(
      (found) => isCurrent && setNamed(found),
      (error) => console.error('[tables] the names of a column could not be read', error),
    )
    return () => {
      isCurrent = false
    }
  }, [tableId, rows, renamed])
  return tableId ? named : rows
}

/** Rows keep what a deleted column held, for whoever brings it back. Until then that is no figure any more. */
export const lacksColumn = (table: Table | undefined, ids: readonly (string | undefined)[]): boolean =>
  !!table && ids.some((id) => id !== undefined && !table.schema.columns.some((column) => column.id === id))

interface Measured extends Source {
  result: MetricResult | null
  /** A column that it measures or asks about was deleted. */
  isCut: boolean
}

export function useMeasured(binding: MetricBinding | undefined): Measured {
  const source = useSource(binding?.source.tableId)
  const { table } = source
  const isAsked = ({ id }: TableColumn) => binding?.filters?.some(({ columnId }) => columnId === id)
  // A condition names a record, while its cells hold ids.
  const asked = table?.schema.columns.find((column) => isReference(column) && isAsked(column))
  const rows = useNamedRows(asked, source.rows)
  const isLoaded = source.isLoaded && rows[0]?.tableId === source.rows[0]?.tableId
  // Bindings are read anew from the content with every change of the widget.
  const key = JSON.stringify(binding)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the binding
  const result = useMemo(
    () => (binding && isLoaded ? computeMetric(rows, binding, table?.schema.columns) : null),
    [key, rows, isLoaded, table?.schema],
  )
  const measured = binding?.agg === 'count' ? undefined : binding?.columnId
  const isCut = lacksColumn(table, [measured, ...(binding?.filters ?? []).map(({ columnId }) => columnId)])
  return { ...source, isLoaded, result: isCut ? null : result, isCut }
}

/**
 * Every table there is, read again each time somebody is about to choose one, and the chosen one, which may lie in the trash. The desk
 * tells apart what has no name of its own.
 */
export function useTableChoices(isWanted: boolean, chosen: Table | undefined): readonly Table[] {
  const [tables, setTables] = useState<readonly Table[]>([])
  useEffect(() => {
    if (!isWanted) return
    let isCurrent = true
    api.tables.list().then(
      (list) => {
        if (!isCurrent) return
        setTables(list)
        // So that a chart knows its table as soon as it is chosen.
        useTableStore.setState(({ tables: known }) => ({ tables: { ...Object.fromEntries(list.map((one) => [one.id, one])), ...known } }))
      },
      (error) => {
        console.error('[tables] the list of tables could not be read', error)
        if (isCurrent) setTables([])
      },
    )
    return () => {
      isCurrent = false
    }
  }, [isWanted])
  return withChosen(tables, chosen).map((table) => ({
    ...table,
    title: tableLabel({ ...table, title: givenTitle(table.title) || 'Table' }),
  }))
}
