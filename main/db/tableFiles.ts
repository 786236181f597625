// Widget files whose text comes from a table: their derived titles, their dates and their search text follow the table.
import { isObject, parseJson } from '../../shared/records/common.ts'
import { notify, onNotice } from './notices.ts'
import { dateShowing } from './shown.ts'
import { sql } from './statements.ts'
import { renewDerivedTitle } from './widgetFiles.ts'

const QUIET_MS = 1500

interface TableFile {
  id: string
  tableId: string
}
/** Files that show one of the tables itself or a chart of it. */
function filesOfTables(tableIds: { has(id: string): boolean }): TableFile[] {
  const files = sql<[], { id: string; kind: string; content: string }>(
    `SELECT id, json_extract(body, '$.kind') AS kind, json_extract(body, '$.content') AS content FROM documents
     WHERE doc_type = 'widget' AND trashed_at IS NULL AND json_valid(body) AND json_extract(body, '$.kind') IN ('table', 'chart')`,
  ).all()
  return files
    .map(({ id, kind, content }) => {
      const chart = kind === 'chart' ? parseJson(content) : null
      return { id, tableId: kind === 'table' ? content : isObject(chart) ? String(chart.tableId) : '' }
    })
    .filter(({ tableId }) => tableIds.has(tableId))
}

/** Starts following the tables; gives the way to stop. */
export function followTables(quietMs = QUIET_MS): () => void {
  /** Tables, and when each was last written. */
  const changed = new Map<string, number>()
  let timer: NodeJS.Timeout | undefined
  const refresh = () => {
    const tables = new Map(changed)
    changed.clear()
    try {
      for (const { id, tableId } of filesOfTables(tables)) {
        renewDerivedTitle(id)
        dateShowing('documents', [id], tables.get(tableId) ?? 0)
        notify('documentChanged', id)
      }
    } catch (error) {
      console.error('[widget-files] the files of a changed table could not be refreshed:', error)
    }
  }
  const stop = onNotice('shownChanged', (id, { type, at }) => {
    if (type !== 'table') return
    changed.set(id, at)
    clearTimeout(timer)
    timer = setTimeout(refresh, quietMs)
    timer.unref()
  })
  return () => {
    clearTimeout(timer)
    stop()
  }
}
