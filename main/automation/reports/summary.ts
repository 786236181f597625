// What the tables of a report hold, in words that need no AI.
import { filledRows } from '../../../shared/cells/filledRows.ts'
import { readableCellValue } from '../../../shared/cellValues.ts'
import type { Table, TableColumn, TableRow } from '../../../shared/records/table.ts'
import { tablesInTrash } from '../../db/shown.ts'
import { getTable, listRows, listTables } from '../../db/tables.ts'

const counted = (count: number, one: string) => `${count} ${one}${count === 1 ? '' : 's'}`
const nameOf = ({ id, label }: TableColumn) => label || id

/** How often each choice was made, by its label. Null when nobody made one. */
function countChoices(column: TableColumn, rows: readonly TableRow[]): string | null {
  const counts = new Map<string, number>()
  for (const { cells } of rows) {
    const stored = cells[column.id]
    if (typeof stored !== 'string' || !stored) continue
    const label = String(readableCellValue(column, stored))
    if (!label) continue
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  if (!counts.size) return null
  return `By ${nameOf(column)}: ${Array.from(counts, ([label, count]) => `${label}: ${count}`).join(', ')}.`
}

function describeTable({ id, title, schema: { columns } }: Table): string[] {
  const rows = filledRows(listRows(id), columns)
  const lines = [`## ${title || 'Untitled table'}`, `${counted(rows.length, 'row')}, ${counted(columns.length, 'column')}.`]
  if (columns.length) lines.push(`Columns: ${columns.map(nameOf).join(', ')}.`)
  for (const column of columns) {
    const choices = column.type === 'single-select' ? countChoices(column, rows) : null
    if (choices) lines.push(choices)
  }
  return [...lines, '']
}

/** Without ids: of every table. */
export function buildDataSummary(tableIds: readonly string[]): string {
  const chosen = [...new Set(tableIds)]
  const gone = tablesInTrash()
  const known = (id: string) => (gone.has(id) ? null : getTable(id))
  const tables = chosen.length ? chosen.map(known).filter((table) => table !== null) : listTables()
  if (!tables.length) {
    return chosen.length
      ? 'Every table this report was built on has since been deleted, so there is no data to report on.'
      : 'No tables exist yet, so there is no data to report on.'
  }
  const missing = chosen.length ? chosen.length - tables.length : 0
  const opening = missing ? [`${missing} of the ${chosen.length} selected tables no longer exist and were skipped.`, ''] : []
  return [...opening, ...tables.flatMap(describeTable)].join('\n')
}
