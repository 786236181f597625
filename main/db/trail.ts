// The trail of what happened on a desk. Kept on this device only.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { ActivityEvent } from '../../shared/records/focus.ts'
import { getActiveOrgId } from './session.ts'
import { sql, sqlValue } from './statements.ts'

const NAVIGATION = 'browser_nav'

export interface ActivityDraft {
  taskId?: string | null
  kind: string
  payload?: Record<string, unknown>
}

/** Reloading a page, or a page that changes its own address back, is no new step. */
function isRepeated({ taskId = null, kind, payload }: ActivityDraft): boolean {
  if (kind !== NAVIGATION || payload?.url === undefined) return false
  const newest = sqlValue<[string | null, string], string | null>(
    'SELECT payload FROM activity_log WHERE task_id IS ? AND kind = ? ORDER BY ts DESC, rowid DESC LIMIT 1',
  ).get(taskId, NAVIGATION)
  const last = parseJson(newest)
  return isObject(last) && last.url === payload.url
}

/** False when the trail does not take it. */
export function recordActivity(draft: ActivityDraft): boolean {
  if (isRepeated(draft)) return false
  const payload = draft.payload === undefined ? null : JSON.stringify(draft.payload)
  sql('INSERT INTO activity_log (id, task_id, ts, kind, payload, org_id) VALUES (?, ?, ?, ?, ?, ?)').run(
    newId(),
    draft.taskId ?? null,
    Date.now(),
    draft.kind,
    payload,
    getActiveOrgId(),
  )
  return true
}

/** Of the desk, or of the active organisation; newest first. */
export function getRecentActivity(query: { taskId?: string | null; sinceMs?: number; limit?: number } = {}): ActivityEvent[] {
  const { taskId, sinceMs = 0, limit = 80 } = query
  const [column, value] = taskId ? ['task_id', taskId] : ['org_id', getActiveOrgId()]
  const rows = sql<[string, number, number], Omit<ActivityEvent, 'payload'> & { payload: string | null }>(
    `SELECT id, task_id AS taskId, ts, kind, payload FROM activity_log WHERE ${column} = ? AND ts >= ? ORDER BY ts DESC, rowid DESC LIMIT ?`,
  ).all(value, sinceMs, Math.max(0, Math.trunc(limit)))
  return rows.map((row) => {
    const payload = parseJson(row.payload)
    return { ...row, payload: isObject(payload) ? payload : {} }
  })
}
