// Looks every half minute for what the user has to hear of, and has it told.
import { notifications } from '../../bridge/families/notifications.ts'
import { isWholeDays } from '../../shared/records/timeBlock.ts'
import { DAY_MS } from '../../shared/workItems/due.ts'
import { listBlocksInRange, materializeRecurringBlocks } from '../calendar/blocks.ts'
import { tellWindows } from '../calls/events.ts'
import { BLOCK_REMINDER_LEAD_MS, scheduleBlockReminders, sweepDeliveries } from '../workItems/notifications.ts'
import { postDeadlineNudges } from '../workItems/nudges.ts'
import { decayLooseThoughts } from '../workItems/store.ts'
import { postStarts, titleOf } from './starts.ts'
import { tellUser } from './tell.ts'

export const SWEEP_INTERVAL_MS = 30_000
const BLOCK_LOOKAHEAD_MS = DAY_MS

/** Gives the number of notices. */
export function runSweepOnce(now = Date.now()): number {
  const preparations = {
    'time blocks': () => {
      materializeRecurringBlocks(now)
      const blocks = listBlocksInRange(now - BLOCK_REMINDER_LEAD_MS, now + BLOCK_LOOKAHEAD_MS).filter((block) => !isWholeDays(block))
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
  for (const delivery of deliveries) tellUser(delivery)
  if (deliveries.length) tellWindows(notifications.onDelivered, { count: deliveries.reduce((sum, { count }) => sum + count, 0) })
  return deliveries.length
}
