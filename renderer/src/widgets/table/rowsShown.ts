// A table for paper and files: what its widget shows, in words.
import { cellOnPage } from '../../../../shared/cells/cellText.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { arrangeRows } from './filters/groups.ts'
import { readViewConfig } from './viewConfig.ts'

/** The names of the columns, then the rows that the widget's filter leaves, without the blank ones. Null when the table is gone. */
export async function rowsShown({ content, layout }: Pick<Widget, 'content' | 'layout'>): Promise<string[][] | null> {
  const id = content.trim()
  const [table, rows] = await Promise.all([api.tables.get(id), api.tables.listNamedRows(id)])
  if (!table) return null
  const { columns } = table.schema
  const arranged = arrangeRows(columns, rows, readViewConfig(layout))
  const ordered = arranged.groups?.flatMap((group) => group.rows) ?? arranged.rows
  const words = ordered.map(({ cells }) => columns.map((column) => cellOnPage(column, cells[column.id])))
  return [columns.map(({ label }) => label), ...words.filter((row) => row.some((cell) => cell && cell !== 'No'))]
}
