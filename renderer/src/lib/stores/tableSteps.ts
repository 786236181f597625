// Changes of a table as the window carries them out itself, each with the change that takes it back.
import type { Cells, Table, TableChange, TableRow } from '../../../../shared/records/table.ts'

export interface TableState {
  table: Table | undefined
  rows: readonly TableRow[]
}
/** `rows` are the records that `create` and `restore` bring back into the list. */
export interface TableStep {
  change: TableChange
  rows: readonly TableRow[]
}

const inOrder = (a: TableRow, b: TableRow) => a.sortOrder - b.sortOrder || a.createdAt - b.createdAt
export const sortRows = (rows: Iterable<TableRow>): TableRow[] => [...rows].sort(inOrder)

/** The named rows in that order, then the others as they stand: no row is ever dropped by an order made from an older list. */
export function completeOrder(rows: readonly TableRow[], ids: readonly string[]): string[] {
  const there = new Set(rows.map(({ id }) => id))
  const named = new Set(ids.filter((id) => there.has(id)))
  return [...named, ...[...there].filter((id) => !named.has(id))]
}

export function applyStep({ table, rows }: TableState, { change, rows: brought }: TableStep): TableState {
  const { title, schema, cells, remove, order } = change
  const next: Table | undefined = table && { ...table, ...(title !== undefined && { title }), ...(schema && { schema }) }
  let list: readonly TableRow[] = rows
  if (brought.length) {
    const there = new Set(rows.map(({ id }) => id))
    list = sortRows([...rows, ...brought.filter(({ id }) => !there.has(id))])
  }
  if (cells?.length) {
    const patches = new Map(cells.map((patch) => [patch.id, patch.cells]))
    list = list.map((row) => {
      const patch = patches.get(row.id)
      return patch ? { ...row, cells: { ...row.cells, ...patch } } : row
    })
  }
  if (remove?.length) {
    const gone = new Set(remove)
    list = list.filter(({ id }) => !gone.has(id))
  }
  if (order) {
    const places = new Map(completeOrder(list, order).map((id, index) => [id, index]))
    list = sortRows(list.map((row) => ({ ...row, sortOrder: places.get(row.id) ?? row.sortOrder })))
  }
  return { table: title === undefined && !schema ? table : next, rows: list }
}

/** What the state before the step needs to come back. */
export function inverseOf({ table, rows }: TableState, { change }: TableStep): TableStep {
  const { title, schema, cells = [], create = [], remove = [], restore = [], order } = change
  const named = new Set([...cells.map(({ id }) => id), ...remove])
  const byId = new Map(rows.filter(({ id }) => named.has(id)).map((row) => [row.id, row]))
  const before = (id: string, patch: Cells) => {
    const row = byId.get(id)
    return row ? [{ id, cells: Object.fromEntries(Object.keys(patch).map((key) => [key, row.cells[key] ?? null])) }] : []
  }
  const removed = remove.flatMap((id) => byId.get(id) ?? [])
  return {
    change: {
      ...(title !== undefined && table && { title: table.title }),
      ...(schema && table && { schema: table.schema }),
      cells: cells.flatMap((patch) => before(patch.id, patch.cells)),
      remove: [...create.map(({ id }) => id), ...restore],
      restore: removed.map(({ id }) => id),
      ...((order || removed.length > 0) && { order: rows.map(({ id }) => id) }),
    },
    rows: removed,
  }
}

/** Rows come back to their places by their numbers, unless others have got those since: only then the whole order is written. */
export function withNeededOrder({ rows }: TableState, step: TableStep): TableStep {
  const { order, ...change } = step.change
  if (!order || !step.rows.length) return step
  const numbers = new Map([...step.rows, ...rows].map(({ id, sortOrder }) => [id, sortOrder]))
  const places = completeOrder([...rows, ...step.rows], order).map((id) => numbers.get(id) ?? 0)
  return places.every((place, at) => at === 0 || place > (places[at - 1] ?? 0)) ? { ...step, change } : step
}
