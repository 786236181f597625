// Tells when something in the calendar begins: the user's own blocks, and the events of every calendar that is shown.
import { calendar } from '../../bridge/families/calendar.ts'
import type { CalendarStart } from '../../shared/records/calendar.ts'
import { listBlocksInRange } from '../calendar/blocks.ts'
import { listEvents } from '../calendar/calendars.ts'
import { tellWindows } from '../calls/events.ts'
import { getNode } from '../db/nodeRecords.ts'
import { BLOCK_REMINDER_LEAD_MS, postNotification } from '../workItems/notifications.ts'

const MINUTE = 60_000
/** After a sleep, what began before that is no news any more. */
const LATE_MS = 2 * MINUTE

/** Planned time is often named after what it is for. */
export const titleOf = (taskId: string | null): string => (taskId && getNode(taskId)?.title) || ''

function upcoming(from: number, to: number): (CalendarStart & { own: boolean })[] {
  const blocks = listBlocksInRange(from, to)
    .filter(({ status }) => status !== 'done' && status !== 'missed')
    .map(({ id, title, taskId, startMs, meeting }) => ({
      ...{ id, title: title || titleOf(taskId) || 'Focus time', startMs, joinUrl: meeting?.joinUrl ?? null, own: true },
    }))
  const events = listEvents(from, to)
    .filter(({ allDay, status, selfResponse }) => !allDay && selfResponse !== 'declined' && status?.toLowerCase() !== 'cancelled')
    .map(({ id, title, startMs, conferenceUrl }) => ({ id, title: title || 'Untitled event', startMs, joinUrl: conferenceUrl, own: false }))
  return [...blocks, ...events]
}

export function postStarts(now: number): void {
  for (const { own, ...start } of upcoming(now - LATE_MS, now + BLOCK_REMINDER_LEAD_MS + 1)) {
    const { id, title, startMs } = start
    const notice = { ref: id, queue: 'calendar', title, layer: 'interruptive', critical: true } as const
    if (startMs > now) {
      // Blocks are announced ahead by their own reminders, which follow them when they move.
      if (own) continue
      const minutes = Math.max(1, Math.round((startMs - now) / MINUTE))
      const body = `Starts in ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}.`
      postNotification({ ...notice, body, trigger: 'event-lead', dedupeKey: `event-reminder:${id}:${startMs}` }, now)
    } else if (startMs > now - LATE_MS) {
      const told = postNotification({ ...notice, body: 'Starts now.', trigger: 'calendar-start', dedupeKey: `start:${id}:${startMs}` }, now)
      if (told.posted) tellWindows(calendar.onStart, start)
    }
  }
}
