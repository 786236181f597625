// Rows on their way into a table: which column each goes to, and which rows are new.
import { coerceCellValue } from '../../../../shared/cellValues.ts'
import { defaultFieldConfig, takesText } from '../../../../shared/fieldTypes.ts'
import { type Grid, gridFromCells, guessColumnType } from '../../../../shared/grids.ts'
import { newId } from '../../../../shared/newId.ts'
import type { Cells, FieldType, TableColumn, TableRow, TableSchema } from '../../../../shared/records/table.ts'
import { api } from '../api/index.ts'
import { useTableStore } from '../stores/tables.ts'

export interface ColumnMapping {
  sourceHeader: string
  target: { kind: 'existing'; columnId: string } | { kind: 'new'; columnId: string; label: string; type: FieldType } | { kind: 'skip' }
}
export interface ImportPlan {
  newColumns: { id: string; label: string; type: FieldType }[]
  inserts: Cells[]
  updates: { id: string; cells: Cells }[]
  rowsSkipped: number
}

/** A grid whose first row may be a row like the others. */
export const gridOfRows = (rows: readonly (readonly string[])[], header: boolean): Grid =>
  gridFromCells(header ? rows : [blankHeader(rows), ...rows])
/** Named as a column without a name would be, so that the row counts as filled. */
const blankHeader = (rows: readonly (readonly string[])[]) =>
  Array.from({ length: rows.reduce((longest, row) => Math.max(longest, row.length), 0) }, (_, index) => `Column ${index + 1}`)

const normal = (text: string) => text.trim().toLowerCase()

export function mapImportColumns(
  { columns }: TableSchema,
  { headers, rows }: Grid,
  newColumnId: (header: string, index: number) => string = () => newId(),
): ColumnMapping[] {
  const byLabel = new Map(columns.toReversed().map((column) => [normal(column.label), column]))
  return headers.map((header, index) => {
    const own = byLabel.get(normal(header))
    if (own) return { sourceHeader: header, target: takesText(own) ? { kind: 'existing', columnId: own.id } : { kind: 'skip' } }
    const type = guessColumnType(rows.map((row) => row[header] ?? ''))
    return { sourceHeader: header, target: { kind: 'new', columnId: newColumnId(header, index), label: header, type } }
  })
}

/**
 * The column by which rows of a file are those of the table: the first that both have. Null where the table has nothing to update, or
 * where the file repeats a value: its rows would become one.
 */
export function matchingColumn({ rows }: Grid, mappings: readonly ColumnMapping[], existingRows: readonly Pick<TableRow, 'cells'>[]) {
  for (const { sourceHeader, target } of mappings) {
    if (target.kind !== 'existing') continue
    const texts = rows.map((row) => normal(row[sourceHeader] ?? '')).filter(Boolean)
    const hasValues = existingRows.some(({ cells }) => (cells[target.columnId] ?? '') !== '')
    return hasValues && new Set(texts).size === texts.length ? target.columnId : null
  }
  return null
}

export function planTableImport(given: {
  schema: TableSchema
  existingRows?: readonly Pick<TableRow, 'id' | 'cells'>[]
  grid: Grid
  mappings: readonly ColumnMapping[]
  /** Rows with the same value in this column are the same row. */
  primaryKeyColumnId?: string | null
}): ImportPlan {
  const { schema, existingRows = [], grid, mappings, primaryKeyColumnId } = given
  const known = new Map(schema.columns.map((column) => [column.id, column]))
  const mapped = mappings.flatMap(({ sourceHeader, target }) => {
    if (target.kind === 'skip') return []
    const column = known.get(target.columnId)
    const type = target.kind === 'new' ? target.type : (column?.type ?? 'text-short')
    // Written as text, the files and records of a row would be gone.
    if (!takesText({ type })) return []
    return [{ sourceHeader, columnId: target.columnId, type, config: column?.config }]
  })
  const keyText = (value: unknown) => (value == null ? '' : normal(String(value)))
  const key = mapped.find(({ columnId }) => columnId === primaryKeyColumnId)
  const owners = new Map<string, string>()
  if (key && known.has(key.columnId)) {
    for (const { id, cells } of existingRows) {
      const text = keyText(cells[key.columnId])
      if (text && !owners.has(text)) owners.set(text, id)
    }
  }

  let rowsSkipped = 0
  const keyed = new Map<string, Cells>()
  const unkeyed: Cells[] = []
  for (const row of grid.rows) {
    if (mapped.every(({ sourceHeader }) => !(row[sourceHeader] ?? '').trim())) {
      rowsSkipped++
      continue
    }
    const cells = Object.fromEntries(
      mapped.map(({ sourceHeader, columnId, type, config }) => [columnId, coerceCellValue(type, row[sourceHeader] ?? '', config)]),
    )
    const text = key ? keyText(cells[key.columnId]) : ''
    if (text) keyed.set(text, { ...keyed.get(text), ...cells })
    else unkeyed.push(cells)
  }
  const updates: ImportPlan['updates'] = []
  const inserts: Cells[] = []
  for (const [text, cells] of keyed) {
    const id = owners.get(text)
    if (id) updates.push({ id, cells })
    else inserts.push(cells)
  }
  const newColumns = mappings.flatMap(({ target }) =>
    target.kind === 'new' ? [{ id: target.columnId, label: target.label, type: target.type }] : [],
  )
  return { newColumns, inserts: [...inserts, ...unkeyed], updates, rowsSkipped }
}

const asColumns = (columns: ImportPlan['newColumns']): TableColumn[] =>
  columns.map((column) => ({ ...column, config: defaultFieldConfig(column.type) }))

/** Adds rows to a table, with the columns it lacks, as one step to undo. */
export async function insertRowsIntoTable(
  tableId: string,
  rows: readonly (readonly string[])[],
  header: boolean,
): Promise<{ ok: true; added: number } | { ok: false; reason: string }> {
  const { ensureTableLoaded, change } = useTableStore.getState()
  const table = await ensureTableLoaded(tableId)
  if (!table) return { ok: false, reason: 'This table work widget has no table yet. Try again in a moment.' }
  const { schema } = table
  const grid = gridOfRows(rows, header)
  const mappings = mapImportColumns(schema, grid).map((mapping, index): ColumnMapping => {
    // Without names, the cells go into the columns as they stand.
    const columnId = header ? undefined : schema.columns[index]?.id
    return columnId ? { sourceHeader: mapping.sourceHeader, target: { kind: 'existing', columnId } } : mapping
  })
  const { newColumns, inserts } = planTableImport({ schema, grid, mappings })
  const count = inserts.length
  if (!count) return { ok: false, reason: 'There are no rows in this to add.' }
  const added = newColumns.length ? { schema: { columns: [...schema.columns, ...asColumns(newColumns)] } } : {}
  await change(tableId, { create: inserts, ...added }, `Add ${count} ${count === 1 ? 'row' : 'rows'}`)
  return { ok: true, added: count }
}

/** Null when the rows hold nothing or the table could not be made. Records no step: the widget that shows it does. */
export async function createTableFromRows(
  taskId: string,
  title: string | undefined,
  rows: readonly (readonly string[])[],
  header: boolean,
): Promise<string | null> {
  const grid = gridOfRows(rows, header)
  const { newColumns, inserts } = planTableImport({ schema: { columns: [] }, grid, mappings: mapImportColumns({ columns: [] }, grid) })
  if (!newColumns.length) return null
  const { createTable, change } = useTableStore.getState()
  let id: string | null = null
  try {
    ;({ id } = await createTable({ taskId, title: title || 'Table', schema: { columns: asColumns(newColumns) } }))
    if (inserts.length) await change(id, { create: inserts })
    return id
  } catch (error) {
    console.error('[tables] pasted rows could not be written', error)
    if (id) await api.tables.delete(id).catch(() => {})
    return null
  }
}
