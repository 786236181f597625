// Lets go of old bookkeeping rows. Events are never among them.
import { sql, sqlValue } from './statements.ts'

const DAY = 86_400_000
const KEPT = [
  { target: 'outbox', table: 'event_outbox', time: 'created_at', days: 7 },
  { target: 'activity', table: 'activity_log', time: 'ts', days: 90 },
  { target: 'browsing', table: 'browsing_history', time: 'last_visited_at', days: 365 },
] as const

export interface RetentionOutcome {
  target: (typeof KEPT)[number]['target']
  removed: number
  kept: number
}

/** A sweep that fails is logged and left out. */
export function runRetentionSweep(now = Date.now()): RetentionOutcome[] {
  return KEPT.flatMap(({ target, table, time, days }) => {
    try {
      const removed = sql(`DELETE FROM ${table} WHERE ${time} < ?`).run(now - days * DAY).changes
      return [{ target, removed, kept: sqlValue<[], number>(`SELECT count(*) FROM ${table}`).get() ?? 0 }]
    } catch (error) {
      console.error(`[retention] ${target} failed:`, error)
      return []
    }
  })
}
