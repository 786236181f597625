// The pages visited inside the application. Kept on this device only.
import { newId } from '../../shared/newId.ts'
import type { HistoryEntry } from '../../shared/records/focus.ts'
import { getActiveOrgId } from './session.ts'
import { sql } from './statements.ts'

/** Notes a page. Only a real visit counts as one, but a page seen for the first time has been visited once. */
export function recordHistory(url: string, title = '', taskId: string | null = null, countsAsVisit = true): void {
  const address = URL.canParse(url) ? new URL(url) : null
  if (address?.protocol !== 'http:' && address?.protocol !== 'https:') return
  sql(
    `INSERT INTO browsing_history (id, url, title, host, last_visited_at, task_id, org_id) VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (url, org_id) DO UPDATE SET title = coalesce(nullif(excluded.title, ''), title), last_visited_at = excluded.last_visited_at,
     task_id = coalesce(excluded.task_id, task_id), visit_count = visit_count + ?`,
  ).run(newId(), url, title, address.hostname, Date.now(), taskId, getActiveOrgId(), Number(countsAsVisit))
}

const SELECT = 'SELECT url, title, host, visit_count AS visitCount FROM browsing_history WHERE org_id = ?'

/** The desk's newest pages; when these are few, the most visited others follow. */
export function getRecentHistory(limit: number, taskId: string | null = null): HistoryEntry[] {
  const most = Math.max(0, Math.trunc(limit))
  const org = getActiveOrgId()
  const own = taskId
    ? sql<unknown[], HistoryEntry>(`${SELECT} AND task_id = ? ORDER BY last_visited_at DESC LIMIT ?`).all(org, taskId, most)
    : sql<unknown[], HistoryEntry>(`${SELECT} ORDER BY last_visited_at DESC LIMIT ?`).all(org, most)
  if (!taskId || own.length === most) return own
  const others = sql<unknown[], HistoryEntry>(`${SELECT} AND task_id IS NOT ? ORDER BY visit_count DESC, last_visited_at DESC LIMIT ?`).all(
    org,
    taskId,
    most - own.length,
  )
  return [...own, ...others]
}
