// Rows on their way into a table: which column each goes to, and which rows are new.
import { isBlank } from '../../../../shared/cells/filledRows.ts'
import { readCell } from '../../../../shared/cellValues.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { defaultFieldConfig, takesText } from '../../../../shared/fieldTypes.ts'
import { type Grid, gridFromCells, guessColumn, regionsOf } from '../../../../shared/grids.ts'
import { newId } from '../../../../shared/newId.ts'
import type { Cells, ColumnConfig, FieldType, TableColumn, TableRow, TableSchema } from '../../../../shared/records/table.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { api } from '../api/index.ts'
import { useTableStore } from '../stores/tables.ts'

interface NewColumn {
  label: string
  type: FieldType
  config?: ColumnConfig
}
export interface ColumnMapping {
  sourceHeader: string
  target: { kind: 'existing'; columnId: string } | ({ kind: 'new'; columnId: string } & NewColumn) | { kind: 'skip' }
}
export interface ImportPlan {
  newColumns: ({ id: string } & NewColumn)[]
  inserts: Cells[]
  updates: { id: string; cells: Cells }[]
  /** How many filled cells the updates leave blank, as the file has them. */
  emptied: number
  rowsSkipped: number
  /** Texts that their columns cannot take, wholly or in part. */
  unread: string[]
}

/** A grid whose first row may be a row like the others. */
export const gridOfRows = (rows: readonly (readonly string[])[], header: boolean, isWritten = false): Grid => ({
  ...gridFromCells(header ? rows : [blankHeader(rows), ...rows]),
  isWritten,
})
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
    const guessed = guessColumn(rows.map((row) => row[header] ?? ''))
    return { sourceHeader: header, target: { kind: 'new', columnId: newColumnId(header, index), label: header, ...guessed } }
  })
}

/**
 * The column by which rows of a file are those of the table: the first that both have. Null where the table has nothing to update; where it
 * is no text, since two orders may have the same price; and where either repeats a value: rows would become one, or take another's place.
 */
export function matchingColumn(
  { rows }: Grid,
  mappings: readonly ColumnMapping[],
  { columns }: TableSchema,
  existingRows: readonly Pick<TableRow, 'cells'>[],
) {
  for (const { sourceHeader, target } of mappings) {
    if (target.kind !== 'existing') continue
    const isText = columns.find(({ id }) => id === target.columnId)?.type.startsWith('text')
    const own = existingRows.map(({ cells }) => normal(String(cells[target.columnId] ?? ''))).filter(Boolean)
    const texts = rows.map((row) => normal(row[sourceHeader] ?? '')).filter(Boolean)
    const isRepeated = [own, texts].some((values) => new Set(values).size < values.length)
    return isText && own.length && !isRepeated ? target.columnId : null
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
  const regions = regionsOf(grid, regionOf())
  const mapped = mappings.flatMap(({ sourceHeader, target }) => {
    if (target.kind === 'skip') return []
    const { type, config = {} } = (target.kind === 'new' ? target : known.get(target.columnId)) ?? { type: 'text-short' }
    // Written as text, the files and records of a row would be gone.
    if (!takesText({ type })) return []
    return [{ sourceHeader, columnId: target.columnId, type, config, region: regions[grid.headers.indexOf(sourceHeader)] }]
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
  const unread: string[] = []
  const keyed = new Map<string, Cells>()
  const unkeyed: Cells[] = []
  for (const row of grid.rows) {
    if (mapped.every(({ sourceHeader }) => !(row[sourceHeader] ?? '').trim())) {
      rowsSkipped++
      continue
    }
    const cells = new Map<string, unknown>()
    for (const { sourceHeader, columnId, region, ...column } of mapped) {
      const text = row[sourceHeader] ?? ''
      const { value, isWhole } = readCell(column, text, region)
      if (!isWhole) unread.push(text)
      if (value !== undefined) cells.set(columnId, value)
    }
    const text = key ? keyText(cells.get(key.columnId)) : ''
    const own = Object.fromEntries(cells)
    if (text) keyed.set(text, { ...keyed.get(text), ...own })
    else unkeyed.push(own)
  }
  const updates: ImportPlan['updates'] = []
  const inserts: Cells[] = []
  for (const [text, cells] of keyed) {
    const id = owners.get(text)
    if (id) updates.push({ id, cells })
    else inserts.push(cells)
  }
  const held = new Map(existingRows.map(({ id, cells }) => [id, cells]))
  const emptied = updates.flatMap(({ id, cells }) =>
    Object.entries(cells).filter(([column, value]) => value !== false && isBlank(value) && !isBlank(held.get(id)?.[column])),
  ).length
  const newColumns = mappings.flatMap(({ target }) =>
    target.kind === 'new' ? [{ id: target.columnId, label: target.label, type: target.type, config: target.config }] : [],
  )
  return { newColumns, inserts: [...inserts, ...unkeyed], updates, emptied, rowsSkipped, unread }
}

const MOST_SHOWN = 40
/** "“ca. 60” and 2 more do not fit their columns" */
export function sayUnread(unread: readonly string[], place?: string): string {
  const [first = ''] = unread
  const named = `“${cutText(first.trim(), MOST_SHOWN)}”`
  if (unread.length === 1) return `${named} does not fit ${place ?? 'its column'}`
  return `${named} and ${unread.length - 1} more do not fit ${place ?? 'their columns'}`
}

export const asColumns = (columns: ImportPlan['newColumns']): TableColumn[] =>
  columns.map((column) => ({ ...column, config: { ...defaultFieldConfig(column.type), ...column.config } }))

/** Adds rows to a table, with the columns it lacks, as one step to undo. */
export async function insertRowsIntoTable(
  tableId: string,
  rows: readonly (readonly string[])[],
  header: boolean,
): Promise<{ ok: true; added: number; unread: readonly string[] } | { ok: false; reason: string }> {
  const { ensureTableLoaded, change } = useTableStore.getState()
  const table = await ensureTableLoaded(tableId)
  if (!table) return { ok: false, reason: 'This table work widget has no table yet. Try again in a moment.' }
  const { schema } = table
  const grid = gridOfRows(rows, header, true)
  const mappings = mapImportColumns(schema, grid).map((mapping, index): ColumnMapping => {
    // Without names, the cells go into the columns as they stand.
    const columnId = header ? undefined : schema.columns[index]?.id
    return columnId ? { sourceHeader: mapping.sourceHeader, target: { kind: 'existing', columnId } } : mapping
  })
  const { newColumns, inserts, unread } = planTableImport({ schema, grid, mappings })
  const count = inserts.length
  if (!count) return { ok: false, reason: 'There are no rows in this to add.' }
  const added = newColumns.length ? { schema: { columns: [...schema.columns, ...asColumns(newColumns)] } } : {}
  await change(tableId, { create: inserts, ...added }, `Add ${count} ${count === 1 ? 'row' : 'rows'}`)
  return { ok: true, added: count, unread }
}

/** Several tables pasted on a desk are told apart by what stands in their heads. */
const nameOf = ({ headers }: Grid) => cutText(headers.slice(0, 3).join(', '), MOST_SHOWN)

/** Null when the rows hold nothing or the table could not be made. Records no step: the widget that shows it does. */
export async function createTableFromRows(
  taskId: string,
  title: string | undefined,
  rows: readonly (readonly string[])[],
  header: boolean,
): Promise<string | null> {
  const grid = gridOfRows(rows, header, true)
  const { newColumns, inserts } = planTableImport({ schema: { columns: [] }, grid, mappings: mapImportColumns({ columns: [] }, grid) })
  if (!newColumns.length) return null
  const { createTable, change } = useTableStore.getState()
  let id: string | null = null
  try {
    ;({ id } = await createTable({
      taskId,
      title: title || (header && nameOf(grid)) || 'Table',
      schema: { columns: asColumns(newColumns) },
    }))
    if (inserts.length) await change(id, { create: inserts })
    return id
  } catch (error) {
    console.error('[tables] pasted rows could not be written', error)
    if (id) await api.tables.delete(id).catch(() => {})
    return null
  }
}
