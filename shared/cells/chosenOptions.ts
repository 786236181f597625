import type { SelectOption, TableColumn, TableRow } from '../records/table.ts'

/** The choices of the column that rows have taken and the new list leaves out: these cells would be empty. */
export function chosenBesides(options: readonly SelectOption[], column: TableColumn, rows: readonly TableRow[]): SelectOption[] {
  const chosen = new Set(rows.flatMap(({ cells }) => cells[column.id] ?? []))
  return (column.config.options ?? []).filter(({ id }) => chosen.has(id) && !options.some((option) => option.id === id))
}
