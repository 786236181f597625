// Rows gathered by what one of their columns holds.

import { cellDay, formatDateCell } from '../../../../../shared/cells/cellDates.ts'
import type { TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import { PLAIN_OPTION_COLOUR } from '../../fields/options.tsx'
import type { ArrangedRows, RowGroup, TableGroup, TableViewConfig } from '../types.ts'
import { filterRows, isEmptyCell } from './rules.ts'

const NOT_GROUPED: ReadonlySet<string> = new Set(['button', 'text-long', 'text-rich'])
export const isGroupable = ({ type }: Pick<TableColumn, 'type'>): boolean => !NOT_GROUPED.has(type)

const COUNTED: ReadonlySet<string> = new Set(['relation', 'attachment', 'doc-ref'])

interface GroupKey {
  key: string
  label: string
  colour?: string
}
const EMPTY: GroupKey = { key: '∅', label: 'Empty' }

export function groupKeyOf(column: TableColumn, value: unknown): GroupKey {
  const { type, config } = column
  if (isEmptyCell(column, value)) return EMPTY
  switch (type) {
    case 'checkbox':
      return value === true ? { key: 'true', label: 'Checked' } : { key: 'false', label: 'Unchecked' }
    case 'single-select': {
      const option = config.options?.find(({ id }) => id === value)
      return option
        ? { key: option.id, label: option.label, colour: option.color || PLAIN_OPTION_COLOUR }
        : { key: String(value), label: String(value) }
    }
    case 'multi-select': {
      const ids = [value].flat().map(String).sort()
      const labels = new Map(config.options?.map(({ id, label }) => [id, label]))
      return { key: ids.join('|'), label: ids.map((id) => labels.get(id) ?? id).join(', ') }
    }
    case 'date': {
      const day = cellDay(column, value)
      return day === null ? EMPTY : { key: String(day), label: formatDateCell({ config: {} }, day) }
    }
    case 'relation':
    case 'attachment':
    case 'doc-ref': {
      const count = Array.isArray(value) ? value.length : 1
      return { key: String(count), label: count === 1 ? '1 item' : `${count} items` }
    }
    default:
      return { key: String(value), label: String(value) }
  }
}

/** What a new row needs to stand in the group of another. Groups by how many things are linked have nothing to pass on. */
export function cellsOfGroup(columns: readonly TableColumn[], { columnId }: TableGroup, { cells }: TableRow): TableRow['cells'] {
  const column = columns.find(({ id }) => id === columnId)
  const isPassedOn = column && !COUNTED.has(column.type) && !isEmptyCell(column, cells[columnId])
  return isPassedOn ? { [columnId]: cells[columnId] } : {}
}

/** Made once: asked for by each comparison, it would take longer than everything else. */
const { compare } = new Intl.Collator(undefined, { numeric: true })
const BY_NUMBER: ReadonlySet<string> = new Set(['date', 'number', ...COUNTED])

function inOrder({ type, config }: TableColumn): (a: RowGroup, b: RowGroup) => number {
  if (type === 'checkbox') return (a, b) => b.key.localeCompare(a.key)
  if (BY_NUMBER.has(type)) return (a, b) => Number(a.key) - Number(b.key)
  const byLabel = (a: RowGroup, b: RowGroup) => compare(a.label, b.label)
  if (type !== 'single-select') return byLabel
  const places = new Map(config.options?.map(({ id }, index) => [id, index]))
  const placeOf = ({ key }: RowGroup) => places.get(key) ?? places.size
  return (a, b) => placeOf(a) - placeOf(b) || byLabel(a, b)
}

/** "Empty" stands last in either direction. */
export function groupRows(rows: readonly TableRow[], column: TableColumn, direction: TableGroup['direction']): RowGroup[] {
  const groups = new Map<string, GroupKey & { rows: TableRow[] }>()
  const known = new Map<unknown, GroupKey>()
  for (const row of rows) {
    const value = row.cells[column.id]
    const found = known.get(value) ?? groupKeyOf(column, value)
    known.set(value, found)
    const group = groups.get(found.key) ?? { ...found, rows: [] }
    group.rows.push(row)
    groups.set(found.key, group)
  }
  const empty = groups.get(EMPTY.key)
  groups.delete(EMPTY.key)
  const sorted = [...groups.values()].sort(inOrder(column))
  if (direction === 'desc') sorted.reverse()
  return empty ? [...sorted, empty] : sorted
}

/** What one widget shows of a table. Choices about columns that are gone are left aside, and the filter hides none of `kept`. */
export function arrangeRows(
  columns: readonly TableColumn[],
  all: readonly TableRow[],
  { filter, group }: TableViewConfig,
  kept?: ReadonlySet<string>,
): ArrangedRows {
  const passing = filterRows(columns, all, filter)
  const passed = kept?.size ? new Set(passing) : null
  const rows = passed ? all.filter((row) => passed.has(row) || kept?.has(row.id)) : passing
  const column = group && columns.find(({ id }) => id === group.columnId)
  return { rows, groups: column ? groupRows(rows, column, group.direction) : null }
}

/** As they are now, in the places that `before` gave them. */
export function keepPlaces(
  columns: readonly TableColumn[],
  all: readonly TableRow[],
  config: TableViewConfig,
  before: readonly TableRow[],
  kept?: ReadonlySet<string>,
) {
  const known = new Map(before.map((row) => [row.id, row]))
  const newest = new Map(all.map((row) => [row.id, row]))
  const places = all.map((row) => known.get(row.id) ?? row)
  const { rows, groups } = arrangeRows(columns, places, config, kept)
  const asNow = (list: readonly TableRow[]) => list.map((row) => newest.get(row.id) ?? row)
  return { rows: asNow(rows), groups: groups?.map((one) => ({ ...one, rows: asNow(one.rows) })) ?? null }
}
