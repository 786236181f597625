// Shows what is due as banners of the system.
import { notifications } from '../../bridge/families/notifications.ts'
import { DAY_MS } from '../../shared/workItems/due.ts'
import { listBlocksInRange, materializeRecurringBlocks } from '../calendar/blocks.ts'
import { tellWindow, tellWindows } from '../calls/events.ts'
import { platform } from '../platform/contract.ts'
import { BLOCK_REMINDER_LEAD_MS, scheduleBlockReminders, sweepDeliveries } from '../workItems/notifications.ts'
import { postDeadlineNudges } from '../workItems/nudges.ts'
import { decayLooseThoughts } from '../workItems/store.ts'
import { postStarts, titleOf } from './starts.ts'

export const SWEEP_INTERVAL_MS = 30_000
const BLOCK_LOOKAHEAD_MS = DAY_MS

/** Gives the number of banners. */
export function runSweepOnce(now = Date.now()): number {
  const preparations = {
    'time blocks': () => {
      materializeRecurringBlocks(now)
      const blocks = listBlocksInRange(now - BLOCK_REMINDER_LEAD_MS, now + BLOCK_LOOKAHEAD_MS)
      scheduleBlockReminders(
        blocks.map((block) => ({ ...block, title: block.title || titleOf(block.taskId) })),
        now,
      )
    },
    'what begins': () => postStarts(now),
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
