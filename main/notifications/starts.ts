// Tells when something in the calendar begins: the user's own blocks, and the events of every calendar that is shown.
import { roomLinkFor } from '../../shared/meetings/room.ts'
import { type BlockMeeting, isWholeDays, type TimeBlock } from '../../shared/records/timeBlock.ts'
import type { Reminder } from '../../shared/workItems/notices.ts'
import { getTimeBlock, listBlocksInRange } from '../calendar/blocks.ts'
import { listEvents } from '../calendar/calendars.ts'
import { getNode } from '../db/nodeRecords.ts'
import { sql } from '../db/statements.ts'
import { BLOCK_REMINDER_LEAD_MS, isOpen, postNotification } from '../workItems/notifications.ts'

const MINUTE = 60_000
/** After a sleep, what began before that is no news any more. */
const LATE_MS = 2 * MINUTE

/** Planned time is often named after what it is for. */
export const titleOf = (taskId: string | null): string => (taskId && getNode(taskId)?.title) || ''

/** Whoever meets at a place goes there. */
function wayInto({ joinUrl, location, roomId }: BlockMeeting): string | null {
  if (joinUrl) return joinUrl
  return roomId && !location ? roomLinkFor(roomId) : null
}

/** When a block or an event begins, and the way into it, if one leads there. */
export function beginningOf(id: string): Pick<Reminder, 'startMs' | 'joinUrl'> {
  const block = getTimeBlock(id)
  if (block) return { startMs: block.startMs, joinUrl: block.meeting && wayInto(block.meeting) }
  const event = sql<[string], Pick<Reminder, 'startMs' | 'joinUrl'>>(
    'SELECT start_ms AS startMs, conference_url AS joinUrl FROM external_events WHERE id = ?',
  ).get(id)
  return event ?? { startMs: null, joinUrl: null }
}

interface Start {
  id: string
  title: string
  startMs: number
  own: boolean
}
/** A whole day has no hour to be ready for, and what is finished or thrown away needs no time any more. */
export const isAnnounced = (block: TimeBlock): boolean =>
  block.status === 'planned' && !isWholeDays(block) && (!block.taskId || isOpen(block.taskId))

function upcoming(from: number, to: number): Start[] {
  const blocks = listBlocksInRange(from, to)
    .filter((block) => isAnnounced(block))
    .map(({ id, title, taskId, startMs }) => ({ id, title: title || titleOf(taskId) || 'Focus time', startMs, own: true }))
  const events = listEvents(from, to)
    .filter(({ allDay, status, selfResponse }) => !allDay && selfResponse !== 'declined' && status?.toLowerCase() !== 'cancelled')
    .map(({ id, title, startMs }) => ({ id, title: title || 'Untitled event', startMs, own: false }))
  // The same meeting often stands in two calendars, such as the own one and the team's.
  const known = new Set<string>()
  return [...blocks, ...events].filter(({ title, startMs }) => {
    const key = `${startMs} ${title.trim().toLowerCase()}`
    return !known.has(key) && known.add(key)
  })
}

export function postStarts(now: number): void {
  for (const { id, title, startMs, own } of upcoming(now - LATE_MS, now + BLOCK_REMINDER_LEAD_MS + 1)) {
    const notice = { ref: id, queue: 'calendar', title, layer: 'interruptive', critical: true } as const
    if (startMs > now) {
      // Blocks are announced ahead by their own reminders, which follow them when they move.
      if (own) continue
      const minutes = Math.max(1, Math.round((startMs - now) / MINUTE))
      const body = `Starts in ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}.`
      postNotification({ ...notice, body, trigger: 'event-lead', dedupeKey: `event-reminder:${id}:${startMs}` }, now)
    } else if (startMs > now - LATE_MS) {
      postNotification({ ...notice, body: 'Starts now.', trigger: 'calendar-start', dedupeKey: `start:${id}:${startMs}` }, now)
    }
  }
}
