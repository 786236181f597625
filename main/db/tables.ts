// User tables and their rows.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import {
  type Cells,
  ROW_MARK,
  type RowsSince,
  type Table,
  type TableChange,
  type TableColumn,
  type TableDraft,
  type TableRow,
  type TableRowDraft,
  type TableSchema,
} from '../../shared/records/table.ts'
import { withOtherIds } from '../../shared/widgetContent/names.ts'
import { emitAutomationEvent } from './automation.ts'
import { cellsBesideOthers } from './besideOthers.ts'
import { notify } from './notices.ts'
import { isSyncApply } from './origin.ts'
import { getActiveOrgId } from './session.ts'
import { DESK_OF_TABLE, tablesInTrash } from './shown.ts'
import { inTransaction, sql, sqlValue, updateColumns } from './statements.ts'
import { selectWidgets } from './widgetRecords.ts'
import { updateWidget } from './widgets.ts'

interface StoredTable extends Omit<Table, 'schema'> {
  schema: string
}

export function readSchema(text: string): TableSchema {
  const schema = parseJson(text)
  const columns = isObject(schema) && Array.isArray(schema.columns) ? schema.columns : []
  return {
    columns: columns
      .filter((column): column is TableColumn => isObject(column) && typeof column.id === 'string')
      .map((column) => ({ ...column, label: String(column.label ?? ''), config: isObject(column.config) ? column.config : {} })),
  }
}

const selectTables = (rest: string, ...args: unknown[]): Table[] => readTables('task_id', rest, ...args)
const readTables = (desk: string, rest: string, ...args: unknown[]): Table[] =>
  sql<unknown[], StoredTable>(
    `SELECT id, ${desk} AS taskId, title, schema_json AS schema, created_at AS createdAt, updated_at AS updatedAt FROM zv_tables t
     WHERE ${rest}`,
  )
    .all(...args)
    .map((row) => ({ ...row, schema: readSchema(row.schema) }))

/** Each with the desk on which it stands now. */
export function listTables(): Table[] {
  const gone = tablesInTrash()
  const live = readTables(DESK_OF_TABLE, 'org_id = ? AND trashed_at IS NULL ORDER BY updated_at DESC, id', getActiveOrgId())
  return live.filter(({ id }) => !gone.has(id))
}

/** Only a live table. */
export function getTable(id: string): Table | null {
  return selectTables('id = ? AND trashed_at IS NULL', id)[0] ?? null
}

/** An id that exists gives that table unchanged, also from the trash. */
export function createTable(draft: TableDraft): Table {
  const existing = draft.id ? selectTables('id = ?', draft.id)[0] : undefined
  if (existing) return existing
  const id = draft.id || newId()
  const now = Date.now()
  sql('INSERT INTO zv_tables (id, task_id, title, schema_json, created_at, updated_at, org_id) VALUES (?, ?, ?, ?, ?, ?, ?)').run(
    id,
    draft.taskId ?? null,
    draft.title ?? 'Untitled',
    JSON.stringify({ columns: draft.schema?.columns ?? [] }),
    now,
    now,
    getActiveOrgId(),
  )
  notify('tableChanged', id)
  return getTable(id) as Table
}

export function updateTable(id: string, patch: { title?: string; schema?: TableSchema }): Table | null {
  return inTransaction(() => {
    const before = getTable(id)
    if (!before || (patch.title === undefined && patch.schema === undefined)) return before
    const title = patch.title === undefined ? {} : { title: patch.title }
    const schema = patch.schema === undefined ? {} : { schema_json: JSON.stringify(patch.schema) }
    updateColumns('zv_tables', id, { ...title, ...schema, updated_at: Date.now() })
    if (patch.title !== undefined && patch.title !== before.title) renameWidgets(id, before.title, patch.title)
    notify('tableChanged', id)
    return getTable(id)
  })
}

/** Widgets that show the table under its old name take the new one; a name of their own stays. */
function renameWidgets(tableId: string, from: string, to: string): void {
  const widgets = selectWidgets("kind = 'table' AND content = ? AND trashed_at IS NULL AND (trim(title) = '' OR title = ?)", tableId, from)
  for (const widget of widgets) {
    updateWidget(widget.id, { title: to })
    notify('deskChanged', widget.taskId)
  }
}

export function deleteTable(id: string): boolean {
  const changed = sql('UPDATE zv_tables SET trashed_at = ? WHERE id = ? AND trashed_at IS NULL').run(Date.now(), id).changes > 0
  if (changed) notify('tableChanged', id)
  return changed
}

export function restoreTable(id: string): boolean {
  const changed = sql('UPDATE zv_tables SET trashed_at = NULL, updated_at = ? WHERE id = ? AND trashed_at IS NOT NULL').run(Date.now(), id)
  if (changed.changes > 0) notify('tableChanged', id)
  return changed.changes > 0
}

/** Also of a table in the trash. Null when there is none. */
export function rowIdsOfTable(id: string): string[] | null {
  const isThere = sqlValue<[string], number>('SELECT 1 FROM zv_tables WHERE id = ?').get(id)
  return isThere ? sqlValue<[string], string>('SELECT id FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL').all(id) : null
}

export interface StoredTableWithRows {
  title: string
  schema: string
  rows: Pick<StoredRow, 'id' | 'cells' | 'sortOrder'>[]
}
/** Also of a table in the trash. */
export function readStoredTable(id: string): StoredTableWithRows | undefined {
  const table = sql<[string], Omit<StoredTableWithRows, 'rows'>>('SELECT title, schema_json AS schema FROM zv_tables WHERE id = ?').get(id)
  const rows = `SELECT id, cells_json AS cells, sort_order AS sortOrder FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL ${IN_ORDER}`
  return table && { ...table, rows: sql<[string], StoredTableWithRows['rows'][number]>(rows).all(id) }
}

interface CopyPlace {
  taskId: string
  orgId: string
}
/**
 * A table of its own with the same columns and rows, as they are or as they were kept. `ids` has the new ones of the table, of its rows,
 * and of all that they may name.
 */
export function copyTable(id: string, place: CopyPlace, ids: ReadonlyMap<string, string>, table = readStoredTable(id)): void {
  const copy = ids.get(id)
  const now = Date.now()
  if (!copy || !table) return
  sql(
    `INSERT INTO zv_tables (id, task_id, title, schema_json, created_at, updated_at, org_id)
     VALUES (@copy, @taskId, @title, @schema, @now, @now, @orgId)`,
  ).run({ ...place, copy, now, title: table.title, schema: withOtherIds(table.schema, ids) })
  const insert = sql('INSERT INTO zv_rows (id, table_id, cells_json, sort_order, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)')
  for (const row of table.rows) insert.run(ids.get(row.id) ?? newId(), copy, withOtherIds(row.cells, ids), row.sortOrder, now, now)
  notify('tableChanged', copy)
  notify('tableRowsChanged', copy)
}

/** Writes everything the change holds in one go. */
export function changeTable(id: string, change: TableChange): void {
  const { title, schema, cells = [], create = [], remove = [], restore = [], order } = change
  inTransaction(() => {
    const table = getTable(id)
    if (!table) throw new Error(`cannot change table ${id}: it does not exist or is in the trash`)
    const ofWords = new Set(table.schema.columns.filter(({ type }) => type.startsWith('text-')).map((column) => column.id))
    const known = (rowIds: readonly string[]) => rowIds.filter((rowId) => storedRow(rowId)?.tableId === id)
    updateTable(id, { title, schema })
    if (restore.length) restoreRows(known(restore))
    if (create.length) createRows(id, create)
    updateRows(
      cells.flatMap((patch) => {
        const row = storedRow(patch.id)
        if (row?.tableId !== id) return []
        const stored = readCells(row.cells)
        return [{ id: row.id, cells: { ...stored, ...cellsBesideOthers(patch, stored, ofWords) } }]
      }),
    )
    if (remove.length) deleteRows(known(remove))
    if (order) reorderRows(id, order)
  })
}

// ── rows ─────────────────────────────────────────────────────────────────────
interface StoredRow extends Omit<TableRow, 'cells'> {
  cells: string
  trashedAt: number | null
}

export const readCells = (text: string): Cells => {
  const cells = parseJson(text)
  return isObject(cells) ? cells : {}
}
const rowToTableRow = ({ trashedAt: _, ...row }: StoredRow): TableRow => ({ ...row, cells: readCells(row.cells) })

const ROW = `SELECT id, table_id AS tableId, cells_json AS cells, sort_order AS sortOrder, created_at AS createdAt, updated_at AS updatedAt,
  trashed_at AS trashedAt FROM zv_rows`
const IN_ORDER = 'ORDER BY sort_order, created_at, rowid'
const storedRow = (id: string) => sql<[string], StoredRow>(`${ROW} WHERE id = ?`).get(id)

export function listRows(tableId: string, most = -1, from = 0): TableRow[] {
  return sql<[string, number, number], StoredRow>(`${ROW} WHERE table_id = ? AND trashed_at IS NULL ${IN_ORDER} LIMIT ? OFFSET ?`)
    .all(tableId, most, from)
    .map(rowToTableRow)
}

/** What changed in or after that millisecond. A list that does not fit the mark afterwards has to be read anew. */
export function rowsSince(tableId: string, time: number): RowsSince {
  return {
    changed: sql<[string, number], StoredRow>(`${ROW} WHERE table_id = ? AND trashed_at IS NULL AND updated_at >= ? ${IN_ORDER}`)
      .all(tableId, time)
      .map(rowToTableRow),
    gone: sqlValue<[string, number], string>('SELECT id FROM zv_rows WHERE table_id = ? AND trashed_at >= ?').all(tableId, time),
    mark:
      sqlValue<[string], number | null>(
        `SELECT sum(1 + updated_at % ${ROW_MARK}) FROM zv_rows WHERE table_id = ? AND trashed_at IS NULL`,
      ).get(tableId) ?? 0,
  }
}

export function getRow(tableId: string, rowId: string): TableRow | null {
  const row = storedRow(rowId)
  return row && row.tableId === tableId && row.trashedAt === null ? rowToTableRow(row) : null
}

const hasContent = (cells: Cells) =>
  Object.values(cells).some((value) => value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && !value.length))
/** A row that never held anything has no cells at all. That tells it from one that was emptied: only its first content is news. */
const withoutBlanks = (cells: Cells, before: Cells = {}): Cells =>
  Object.keys(before).length || !isObject(cells) || hasContent(cells) ? cells : {}

export function createRow(draft: TableRowDraft): TableRow {
  const [row] = createRows(draft.tableId, [draft])
  return row as TableRow
}

/** Adds the rows at the end, all or none. An id that exists gives that row unchanged. */
export function createRows(tableId: string, drafts: readonly Omit<TableRowDraft, 'tableId'>[]): TableRow[] {
  return inTransaction(() => {
    if (!getTable(tableId)) throw new Error(`cannot add a row: table ${tableId} does not exist or is in the trash`)
    const now = Date.now()
    const last = sqlValue<[string], number | null>('SELECT max(sort_order) FROM zv_rows WHERE table_id = ?').get(tableId)
    let sortOrder = last == null ? 0 : last + 1
    let added = 0
    let isNews = false
    const insert = sql('INSERT INTO zv_rows (id, table_id, cells_json, sort_order, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)')
    const rows = drafts.map((draft): TableRow => {
      const existing = draft.id ? storedRow(draft.id) : undefined
      if (existing) return rowToTableRow(existing)
      const row = { id: draft.id || newId(), tableId, cells: withoutBlanks(draft.cells ?? {}), sortOrder, createdAt: now, updatedAt: now }
      insert.run(row.id, tableId, JSON.stringify(row.cells), sortOrder, now, now)
      sortOrder++
      added++
      isNews ||= hasContent(row.cells)
      return row
    })
    if (added) {
      notify('tableRowsChanged', tableId)
      if (isNews && !isSyncApply()) emitAutomationEvent({ name: 'row-added', tableId })
    }
    return rows
  })
}

/** The given cells replace the row's. Another device sends only the cells it changed: those are laid over the stored ones. */
export function updateRow(id: string, patch: { cells?: Cells; sortOrder?: number }): TableRow | null {
  return updateRows([{ id, ...patch }])[0] ?? null
}

/** Changes many rows, all or none; unknown ones are left out of the result. */
export function updateRows(patches: readonly { id: string; cells?: Cells; sortOrder?: number }[]): TableRow[] {
  return inTransaction(() => {
    const begun = new Set<string>()
    const rows = patches.flatMap((patch) => {
      const stored = storedRow(patch.id)
      if (!stored) return []
      const before = readCells(stored.cells)
      const cells = withoutBlanks(isSyncApply() ? { ...before, ...patch.cells } : (patch.cells ?? before), before)
      if (!Object.keys(before).length && hasContent(cells)) begun.add(stored.tableId)
      const row: TableRow = { ...rowToTableRow(stored), cells, sortOrder: patch.sortOrder ?? stored.sortOrder, updatedAt: Date.now() }
      sql('UPDATE zv_rows SET cells_json = ?, sort_order = ?, updated_at = ? WHERE id = ?').run(
        JSON.stringify(cells),
        row.sortOrder,
        row.updatedAt,
        row.id,
      )
      notify('tableRowsChanged', row.tableId)
      return [row]
    })
    if (!isSyncApply()) for (const tableId of begun) emitAutomationEvent({ name: 'row-added', tableId })
    return rows
  })
}

export function deleteRow(id: string): boolean {
  return deleteRows([id]) > 0
}

/** Moves the rows to the trash; the number that were not there yet. */
export function deleteRows(ids: readonly string[]): number {
  const tables = sqlValue<[number, string], string>(
    'UPDATE zv_rows SET trashed_at = ? WHERE id IN (SELECT value FROM json_each(?)) AND trashed_at IS NULL RETURNING table_id',
  ).all(Date.now(), JSON.stringify(ids))
  for (const tableId of new Set(tables)) notify('tableRowsChanged', tableId)
  return tables.length
}

/** The row comes back at its old place. */
export function restoreRow(id: string): TableRow | null {
  return restoreRows([id])[0] ?? null
}

export function restoreRows(ids: readonly string[]): TableRow[] {
  return inTransaction(() =>
    ids.flatMap((id) => {
      sql('UPDATE zv_rows SET trashed_at = NULL, updated_at = ? WHERE id = ? AND trashed_at IS NOT NULL').run(Date.now(), id)
      const row = storedRow(id)
      if (!row) return []
      notify('tableRowsChanged', row.tableId)
      return [rowToTableRow(row)]
    }),
  )
}

/** Gives the listed rows of the table their positions from 0. */
export function reorderRows(tableId: string, ids: readonly string[]): void {
  inTransaction(() => {
    const move = sql('UPDATE zv_rows SET sort_order = ?, updated_at = ? WHERE id = ? AND table_id = ? AND sort_order <> ?')
    const now = Date.now()
    let moved = 0
    ids.forEach((id, index) => {
      moved += move.run(index, now, id, tableId, index).changes
    })
    if (moved) notify('tableRowsChanged', tableId)
  })
}
