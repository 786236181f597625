// What a row is called where others name it.
import type { Table, TableRow } from '../records/table.ts'
import { valueInWords } from './cellText.ts'

const SHORT_ID = 6
const IN_WORDS: ReadonlySet<string> = new Set(['date', 'single-select', 'multi-select'])

/** Its display column, else its first text, else whatever it says, else the start of its id. */
export function recordText(
  { schema }: Pick<Table, 'schema'>,
  row: Pick<TableRow, 'id' | 'cells'>,
  displayColumnId?: string | null,
): string {
  const column = schema.columns.find(({ id }) => id === displayColumnId)
  const stored = displayColumnId ? row.cells[displayColumnId] : null
  // Days are stored as numbers, and choices as ids.
  const own = column && IN_WORDS.has(column.type) ? valueInWords(column, stored) : stored
  if ((typeof own === 'string' && own !== '') || typeof own === 'number') return String(own)
  for (const { id, type } of schema.columns) {
    const text = row.cells[id]
    if ((type === 'text-short' || type === 'text-long') && typeof text === 'string' && text) return text
  }
  const told = schema.columns.filter(({ type }) => type !== 'checkbox' && type !== 'button')
  return told.map((column) => valueInWords(column, row.cells[column.id])).find((text) => text) ?? row.id.slice(0, SHORT_ID)
}
