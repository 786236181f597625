// Recorded errors as rows of `crash_events`, the newest 200.
import type { CrashEvent } from '../../bridge/families/crash.ts'
import { databaseIsOpen, getDb } from '../db/database.ts'

const CAP = 200

/** Opening the database only for this would create it in the wrong folder, or again while the application ends. */
export function storeCrashes(events: readonly CrashEvent[]): boolean {
  if (!databaseIsOpen()) return false
  const db = getDb()
  db.transaction(() => {
    const insert = db.prepare(
      `INSERT INTO crash_events (id, ts, source, kind, message, stack, component_stack, app_version, context)
       VALUES (@id, @ts, @source, @kind, @message, @stack, @componentStack, @appVersion, @context)`,
    )
    for (const event of events) insert.run(event)
    db.prepare('DELETE FROM crash_events WHERE rowid NOT IN (SELECT rowid FROM crash_events ORDER BY ts DESC, rowid DESC LIMIT ?)').run(CAP)
  })()
  return true
}

function rowToCrashEvent(row: Record<string, unknown>): CrashEvent {
  const { component_stack: componentStack, app_version: appVersion, ...rest } = row
  return { ...rest, componentStack, appVersion } as CrashEvent
}

function list(where: string, order: 'ASC' | 'DESC', limit: unknown): CrashEvent[] {
  const most = Math.min(CAP, Math.max(1, Math.floor(Number(limit ?? 50)) || 50))
  try {
    const rows = getDb()
      .prepare(
        `SELECT id, ts, source, kind, message, stack, component_stack, app_version, context
         FROM crash_events ${where} ORDER BY ts ${order}, rowid ${order} LIMIT ?`,
      )
      .all(most)
    return (rows as Record<string, unknown>[]).map(rowToCrashEvent)
  } catch {
    return []
  }
}
export const listCrashes = (limit?: unknown): CrashEvent[] => list('', 'DESC', limit)
export const listUnforwarded = (limit?: unknown): CrashEvent[] => list('WHERE forwarded = 0', 'ASC', limit)

export function markForwarded(given: unknown): void {
  const ids = Array.isArray(given) ? given.filter((id) => typeof id === 'string') : []
  if (!ids.length) return
  try {
    const db = getDb()
    const mark = db.prepare('UPDATE crash_events SET forwarded = 1 WHERE id = ?')
    db.transaction(() => ids.forEach((id) => void mark.run(id)))()
  } catch (error) {
    console.error('[crash] could not mark as sent:', error)
  }
}
