// Widget files whose text comes from a table: their derived titles and their search text follow the table.
import { isObject, parseJson } from '../../shared/records/common.ts'
import { notify, onNotice } from './notices.ts'
import { sql } from './statements.ts'
import { renewDerivedTitle } from './widgetFiles.ts'

const QUIET_MS = 1500

/** Files that show the table itself or a chart of it. */
export function filesOfTables(tableIds: ReadonlySet<string>): string[] {
  const files = sql<[], { id: string; kind: string; content: string }>(
    `SELECT id, json_extract(body, '$.kind') AS kind, json_extract(body, '$.content') AS content FROM documents
     WHERE doc_type = 'widget' AND trashed_at IS NULL AND json_valid(body) AND json_extract(body, '$.kind') IN ('table', 'chart')`,
  ).all()
  return files
    .filter(({ kind, content }) => {
      const chart = kind === 'chart' ? parseJson(content) : null
      return tableIds.has(kind === 'table' ? content : isObject(chart) ? String(chart.tableId) : '')
    })
    .map((file) => file.id)
}

/** Starts following the tables; gives the way to stop. */
export function followTables(quietMs = QUIET_MS): () => void {
  const changed = new Set<string>()
  let timer: NodeJS.Timeout | undefined
  const refresh = () => {
    const tables = new Set(changed)
    changed.clear()
    try {
      for (const id of filesOfTables(tables)) {
        renewDerivedTitle(id)
        notify('documentChanged', id)
      }
    } catch (error) {
      console.error('[widget-files] the files of a changed table could not be refreshed:', error)
    }
  }
  const note = (tableId: string) => {
    changed.add(tableId)
    clearTimeout(timer)
    timer = setTimeout(refresh, quietMs)
    timer.unref()
  }
  const stops = [onNotice('tableRowsChanged', note), onNotice('tableChanged', note)]
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
