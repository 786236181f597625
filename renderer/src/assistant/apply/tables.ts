// Tables that the assistant makes and fills.
import { readRow } from '../../../../shared/cellValues.ts'
import type { Cells, Table, TableRow } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind, measureTableWidgetWidth } from '../../lib/widgetKinds.ts'
import { buildColumns, isWrittenSince } from './columns.ts'
import { addWidget } from './onDesk.ts'
import {
  type Asked,
  counted,
  done,
  type Handlers,
  type ProposalApplyContext,
  type ProposalApplyResult,
  reasonOf,
  refused,
  resolveRef,
  writtenSince,
} from './types.ts'

interface NamedTable {
  table: Table
}
/** By its own id, that of a widget which shows it, or the proposal that has made it. */
async function findTable(ref: string, context: ProposalApplyContext, noun: string): Promise<NamedTable | ProposalApplyResult> {
  const resolved = resolveRef(ref, context)
  if (!resolved)
    return refused(
      `${noun} references a table that was not created in this batch${noun === 'Row' ? ' (or the create-table action was rejected first).' : '.'}`,
    )
  const shown = useWidgetStore.getState().widgets.find(({ id, kind }) => id === resolved && kind === 'table')
  const id = shown?.content || resolved
  const table = await useTableStore.getState().ensureTableLoaded(id)
  return table ? { table } : refused(`No table with id ${id.slice(0, 8)}…`)
}

/** Values that say nothing in their column: told, since they are not in the table. */
const unfit = (labels: readonly string[]) => (labels.length ? ` (values that do not fit their column: ${labels.join(', ')})` : '')
const unmapped = (keys: readonly string[]) =>
  refused(keys.length ? `No matching columns for: ${keys.join(', ')}` : 'No cell values provided.')
const isEmpty = (cells: Cells) => !Object.keys(cells).length

/** Whether somebody else has written in one of these cells since the assistant was asked. */
async function isUnread(tableId: string, { id, cells: now }: TableRow, columnIds: readonly string[], { at, rows }: Asked) {
  const then = rows[tableId]?.find((row) => row.id === id)?.cells
  if (then) return columnIds.some((column) => isWrittenSince(column, then, now))
  // The window had not read the table yet.
  return (await api.tables.rowsSince(tableId, at)).changed.some((row) => row.id === id)
}
function noteOwnCells(tableId: string, row: TableRow, cells: Cells, asked: Asked): void {
  const known = asked.rows[tableId] ?? []
  const own = known.find(({ id }) => id === row.id) ?? row
  const others = known.filter(({ id }) => id !== row.id)
  asked.rows = { ...asked.rows, [tableId]: [...others, { ...own, cells: { ...own.cells, ...cells } }] }
}

export const tableHandlers: Handlers<'create-table' | 'add-table-row' | 'set-cell'> = {
  async 'create-table'({ id, title, columns, rows = [] }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first — tables need a canvas.')
    const store = useTableStore.getState()
    const schema = { columns: buildColumns(columns) }
    const table = await store.createTable({ taskId: activeTaskId, title, schema })
    const size = { width: measureTableWidgetWidth(schema.columns.length), height: findWidgetKind('table')?.defaultHeight ?? 440 }
    await addWidget(activeTaskId, { kind: 'table', title, content: table.id, ...size }, size)
    resolvedIds.set(id, table.id)
    const read = rows.map((row) => readRow(schema.columns, row))
    const create = read.map(({ cells }) => cells).filter((cells) => !isEmpty(cells))
    // Undoing the widget takes the table from sight, rows and all: they are no step of their own.
    const added = create.length ? await store.change(table.id, { create }).catch(() => null) : []
    const said = added?.length ? `, ${counted(added.length, 'row')}` : ''
    const lacking = added ? '' : `, but its ${counted(create.length, 'row')} could not be saved: ask for them again`
    const unread = [...new Set(read.flatMap((row) => row.unread))]
    return done(`Added table "${title}" (${counted(columns.length, 'column')}${said})${lacking}${unfit(unread)}`)
  },

  async 'add-table-row'({ tableId, cells: spec }, context) {
    const found = await findTable(tableId, context, 'Row')
    if ('ok' in found) return found
    const { table } = found
    const { cells, unrecognised, unread } = readRow(table.schema.columns, spec)
    if (isEmpty(cells) && unread.length) return refused(`The values do not fit their columns: ${unread.join(', ')}`)
    if (isEmpty(cells)) return unmapped(unrecognised)
    await useTableStore.getState().addRow(table.id, cells)
    const skipped = unrecognised.length ? ` (skipped: ${unrecognised.join(', ')})` : ''
    return done(`Added row to "${table.title}"${skipped}${unfit(unread)}`)
  },

  async 'set-cell'({ tableId, rowId, cells: spec }, context) {
    const found = await findTable(tableId, context, 'Cell')
    if ('ok' in found) return found
    const { table } = found
    const { cells, unrecognised, unread } = readRow(table.schema.columns, spec)
    if (isEmpty(cells) && unread.length) return refused(`The values do not fit their columns: ${unread.join(', ')}`)
    if (isEmpty(cells)) return unmapped(unrecognised)
    const store = useTableStore.getState()
    const said = counted(Object.keys(cells).length, 'cell')
    try {
      const rows = await store.ensureRowsLoaded(table.id)
      const row = rows.find(({ id }) => id === rowId)
      if (!row) return refused('Could not update the row: it is no longer in the table.')
      const { asked } = context
      if (asked && (await isUnread(table.id, row, Object.keys(cells), asked))) return writtenSince(table.title || 'The table')
      await store.change(table.id, { cells: [{ id: rowId, cells }] }, `Update ${said}`)
      if (asked) noteOwnCells(table.id, row, cells, asked)
    } catch (error) {
      return refused(`Could not update the row: ${reasonOf(error)}`)
    }
    return done(`Updated ${said} in "${table.title || 'table'}"${unfit(unread)}`)
  },
}
