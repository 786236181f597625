// Widget files whose text comes from a table: their derived titles, their dates and their search text follow the table.
import { FIGURE_KINDS } from '../../shared/charts/shownFigures.ts'
import type { WidgetFile } from '../../shared/records/widgetFile.ts'
import { namesInContent } from '../../shared/widgetContent/names.ts'
import { notify, onNotice } from './notices.ts'
import { dateShowing } from './shown.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { createWidgetFile, getWidgetFile, promoteWidget, renewDerivedTitle } from './widgetFiles.ts'

const QUIET_MS = 1500

/** Files that show one of the tables itself or figures of it, and when that one was last written. */
function filesOfTables(changed: ReadonlyMap<string, number>): { id: string; at: number }[] {
  const files = sql<[], { id: string; kind: string; content: string }>(
    `SELECT id, json_extract(body, '$.kind') AS kind, json_extract(body, '$.content') AS content FROM documents
     WHERE doc_type = 'widget' AND trashed_at IS NULL AND json_valid(body) AND json_extract(body, '$.kind') IN ('table', '${[...FIGURE_KINDS].join("', '")}')`,
  ).all()
  return files.flatMap(({ id, kind, content }) => {
    const times = namesInContent(kind, content).tables.flatMap((table) => changed.get(table) ?? [])
    return times.length ? { id, at: Math.max(...times) } : []
  })
}

/**
 * The table as a work widget of Files: there it is opened and found, and from there it goes on any desk. Made when there is none yet.
 * Null without such a table.
 */
export const fileOfTable = (tableId: string): WidgetFile | null =>
  inTransaction(() => {
    const orgId = sqlValue<[string], string>('SELECT org_id FROM zv_tables WHERE id = ? AND trashed_at IS NULL').get(tableId)
    if (orgId === undefined) return null
    const known = sqlValue<[string], string>(
      `SELECT id FROM documents WHERE doc_type = 'widget' AND trashed_at IS NULL AND archived = 0 AND json_valid(body)
       AND json_extract(body, '$.kind') = 'table' AND json_extract(body, '$.content') = ?`,
    ).get(tableId)
    if (known) return getWidgetFile(known)
    const onDesk = sqlValue<[string], string>("SELECT id FROM widgets WHERE kind = 'table' AND content = ? AND trashed_at IS NULL").get(
      tableId,
    )
    return (onDesk && promoteWidget(onDesk)) || createWidgetFile({ kind: 'table', content: tableId }, { orgId })
  })

/** Starts following the tables; gives the way to stop. */
export function followTables(quietMs = QUIET_MS): () => void {
  /** Tables, and when each was last written. */
  const changed = new Map<string, number>()
  let timer: NodeJS.Timeout | undefined
  const refresh = () => {
    const tables = new Map(changed)
    changed.clear()
    try {
      for (const { id, at } of filesOfTables(tables)) {
        renewDerivedTitle(id)
        dateShowing('documents', [id], at)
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
