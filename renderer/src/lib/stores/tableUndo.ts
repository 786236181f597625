// Undo and redo in a table take back what was done here, and leave what others have done since.
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import type { Cells, Table, TableChange, TableRow, TableSchema } from '../../../../shared/records/table.ts'
import type { TableState, TableStep } from './tableSteps.ts'

/** What a step has left in a table. */
interface Left extends Pick<TableChange, 'cells'> {
  schema: TableSchema | undefined
  /** Those that it has made or brought back. */
  rows: readonly TableRow[]
  /** The columns that it has made. */
  added: ReadonlySet<string>
}
/** With those columns that stay as they are now, at their places. */
function withKept(schema: TableSchema, now: TableSchema, isKept: (id: string) => boolean): TableSchema {
  const columns = [...schema.columns]
  const there = new Set(columns.map(({ id }) => id))
  for (const [at, column] of now.columns.entries()) if (!there.has(column.id) && isKept(column.id)) columns.splice(at, 0, column)
  return { ...schema, columns }
}
const isFilled = (value: unknown) => !!value && (!Array.isArray(value) || value.length > 0)
const isSameCell = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

const wordColumns = (table: Table | undefined) =>
  new Set(table?.schema.columns.flatMap((column) => (column.type.startsWith('text-') ? column.id : [])))

/** The texts without what others have joined to them since: that is there already, and would come a second time. */
export function asWritten(table: Table | undefined, next: TableStep, { change: { cells = [] } }: TableStep): TableStep {
  const ofWords = wordColumns(table)
  const written = new Map(cells.map((patch) => [patch.id, Object.entries(patch.cells).filter(([column]) => ofWords.has(column))]))
  const own = next.change.cells?.map((patch) => ({
    ...patch,
    cells: { ...patch.cells, ...Object.fromEntries(written.get(patch.id) ?? []) },
  }))
  return { ...next, change: { ...next.change, ...(own && { cells: own }) } }
}

/**
 * Takes back what `from` says and no more: columns and values that others have set since stay, and rows and columns that it made and they
 * have written in. Words are joined as they are stored.
 */
export function besideSince({ table, rows: list }: TableState, step: TableStep, from: Left): TableStep {
  const { schema, cells, remove } = step.change
  const columns = table?.schema
  const ofWords = wordColumns(table)
  const rows = new Map(list.map((row) => [row.id, row.cells]))
  const left = new Map<string, Cells>()
  for (const patch of from.cells ?? []) left.set(patch.id, { ...left.get(patch.id), ...patch.cells })
  const besideOthers = (rowId: string, [column, value]: [string, unknown]): [string, unknown][] => {
    const [there, wrote] = [rows.get(rowId), left.get(rowId)]
    if (ofWords.has(column) || !there || !wrote || !(column in wrote)) return [[column, value]]
    const [now, own] = [there[column], wrote[column]]
    if (isSameCell(now, own)) return [[column, value]]
    return Array.isArray(now) && Array.isArray(own) ? [[column, mergeBodies(own, Array.isArray(value) ? value : [], now)]] : []
  }
  const own = cells?.map((patch) => ({
    ...patch,
    cells: Object.fromEntries(Object.entries(patch.cells).flatMap((cell) => besideOthers(patch.id, cell))),
  }))
  const made = new Map(from.rows.map((row) => [row.id, { ...row.cells, ...left.get(row.id) }]))
  const isOthers = (rowId: string, column: string) => {
    const value = rows.get(rowId)?.[column]
    return isFilled(value) && !isSameCell(value, (made.get(rowId) ?? left.get(rowId))?.[column])
  }
  const gone = remove?.filter((rowId) => !made.has(rowId) || !Object.keys(rows.get(rowId) ?? {}).some((column) => isOthers(rowId, column)))
  const isKept = (column: string) => from.added.has(column) && [...rows.keys()].some((rowId) => isOthers(rowId, column))
  const merged = schema && from.schema && columns ? withKept(mergeBodies(from.schema, schema, columns), columns, isKept) : schema
  const change = { ...step.change, ...(merged && { schema: merged }), ...(own && { cells: own }), ...(gone && { remove: gone }) }
  return { ...step, change }
}
