// Timed sessions of work. Kept on this device only.
import { newId } from '../../shared/newId.ts'
import type { FocusOutcome, FocusSession } from '../../shared/records/focus.ts'
import { getActiveOrgId } from './session.ts'
import { sql } from './statements.ts'

const SELECT = `SELECT id, task_id AS taskId, kind, planned_seconds AS plannedSeconds, started_at AS startedAt, completed_at AS completedAt,
  actual_seconds AS actualSeconds, outcome FROM focus_sessions`

export interface FocusStart {
  taskId?: string | null
  kind?: string
  plannedSeconds: number
}

const getFocusSession = (id: string) => sql<[string], FocusSession>(`${SELECT} WHERE id = ?`).get(id) ?? null

export function startFocusSession({ taskId = null, kind = '5min', plannedSeconds }: FocusStart): FocusSession {
  const id = newId()
  sql('INSERT INTO focus_sessions (id, task_id, kind, planned_seconds, started_at, org_id) VALUES (?, ?, ?, ?, ?, ?)').run(
    id,
    taskId,
    kind,
    Math.round(plannedSeconds),
    Date.now(),
    getActiveOrgId(),
  )
  const session = getFocusSession(id)
  if (!session) throw new Error('The focus session could not be started.')
  return session
}

export function completeFocusSession(id: string, end: { actualSeconds: number; outcome: FocusOutcome }): FocusSession | null {
  sql('UPDATE focus_sessions SET completed_at = ?, actual_seconds = ?, outcome = ? WHERE id = ?').run(
    Date.now(),
    Math.round(end.actualSeconds),
    end.outcome,
    id,
  )
  return getFocusSession(id)
}

export function recentFocusSessions(limit = 30, taskId?: string | null): FocusSession[] {
  const [column, value] = taskId ? ['task_id', taskId] : ['org_id', getActiveOrgId()]
  return sql<[string, number], FocusSession>(`${SELECT} WHERE ${column} = ? ORDER BY started_at DESC, rowid DESC LIMIT ?`).all(
    value,
    Math.max(0, Math.trunc(limit)),
  )
}
