// Rows that say something. An empty one, as Enter adds it below the last entry, waits for the next entry and counts nowhere.
import type { Cells } from '../records/table.ts'

/** A box that is not ticked says nothing by itself. */
export const isBlank = (value: unknown): boolean =>
  value == null || value === false || (typeof value === 'string' ? !value.trim() : Array.isArray(value) && !value.length)

/** With the columns of the table, since rows keep what a deleted one held. */
export function filledRows<Row extends { readonly cells: Cells }>(
  rows: readonly Row[],
  columns: readonly { id: string }[],
): readonly Row[] {
  const isFilled = columns.length
    ? ({ cells }: Row) => columns.some(({ id }) => !isBlank(cells[id]))
    : ({ cells }: Row) => Object.values(cells).some((value) => !isBlank(value))
  return rows.every(isFilled) ? rows : rows.filter(isFilled)
}
