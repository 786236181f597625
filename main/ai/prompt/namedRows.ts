// The desk tells the first rows of each table with their ids. Whoever wants another one changed names it, and then its id is needed.
import { readableCellValue } from '../../../shared/cellValues.ts'
import { cutText } from '../../../shared/cutText.ts'
import { getTable } from '../../db/tables.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { queryTerms } from '../../knowledge/ranking/index.ts'
import { readTables, rowsAbout } from '../../knowledge/search/rows.ts'
import { SHOWN_ROWS } from './deskIndex.ts'
import { asOneLine } from './material.ts'

const LABEL = 60

/** Empty when the question names none. */
export async function namedRowsBlock(taskId: string | null, question: string): Promise<string> {
  const terms = queryTerms(question)
  if (!taskId || !terms.length) return ''
  const tableIds = [...new Set(listWidgetsByTask(taskId).flatMap(({ kind, content }) => (kind === 'table' && content ? [content] : [])))]
  await readTables(tableIds)
  const lines = tableIds.flatMap((tableId) => {
    const table = getTable(tableId)
    const rows = table ? rowsAbout(tableId, terms, SHOWN_ROWS).slice(0, SHOWN_ROWS) : []
    if (!table || !rows.length) return []
    const told = rows.map(({ id, cells }) => {
      const said = table.schema.columns.map((column) => readableCellValue(column, cells[column.id])).filter((value) => value)
      return `${id}="${cutText(asOneLine(said.join(' ')), LABEL)}"`
    })
    return [`  tableId=${tableId} "${asOneLine(table.title)}" rowIds: ${told.join(', ')}`]
  })
  return lines.length ? ['', 'More rows of the tables on this desk that the message may mean:', ...lines, ''].join('\n') : ''
}
