// Shows what is due as banners of the system.
import { notifications } from '../../bridge/families/notifications.ts'
import { DAY_MS } from '../../shared/workItems/due.ts'
import { tellWindow, tellWindows } from '../calls/events.ts'
import { getActiveOrgId } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { platform } from '../platform/contract.ts'
import { BLOCK_REMINDER_LEAD_MS, type PlannedBlock, scheduleBlockReminders, sweepDeliveries } from '../workItems/notifications.ts'
import { postDeadlineNudges } from '../workItems/nudges.ts'
import { decayLooseThoughts } from '../workItems/store.ts'

export const SWEEP_INTERVAL_MS = 30_000
const BLOCK_LOOKAHEAD_MS = DAY_MS

function plannedBlocks(from: number, to: number): PlannedBlock[] {
  return sql<[string, number, number], PlannedBlock>(
    `SELECT id, title, start_ms AS startMs, status FROM time_blocks
     WHERE org_id = ? AND trashed_at IS NULL AND start_ms < ? AND start_ms + duration_min * 60000 > ?`,
  ).all(getActiveOrgId(), to, from)
}

/** Gives the number of banners. */
export function runSweepOnce(now = Date.now()): number {
  const preparations = {
    'time blocks': () => scheduleBlockReminders(plannedBlocks(now - BLOCK_REMINDER_LEAD_MS, now + BLOCK_LOOKAHEAD_MS), now),
    'fading thoughts': () => decayLooseThoughts(now),
    deadlines: () => postDeadlineNudges(now),
  }
  for (const [what, prepare] of Object.entries(preparations)) {
    try {
      prepare()
    } catch (error) {
      // What is due already goes out all the same.
      console.error(`[notifications] ${what} failed:`, error)
    }
  }
  const deliveries = sweepDeliveries(now)
  for (const { title, body, ref } of deliveries) showBanner(title, body, ref)
  if (deliveries.length) tellWindows(notifications.onDelivered, { count: deliveries.reduce((sum, { count }) => sum + count, 0) })
  return deliveries.length
}

/** Clicking it brings the first window forward and tells it what the notice was about. */
export function showBanner(title: string, body: string, ref: string | null): void {
  try {
    const { system, windows } = platform()
    if (!system.canNotify()) return
    system.notify(title, body, () => {
      const window = windows.all()[0]
      if (!window) return
      void window
        .bringForward()
        .catch(() => {})
        .then(() => tellWindow(window, notifications.onOpen, { ref }))
    })
  } catch {
    // The notice is kept; only its banner is missing.
  }
}
