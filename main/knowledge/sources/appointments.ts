// What the user's calendar shows, for the assistant: their own time, and the events of linked calendars.
import { isWholeDays, type TimeBlock } from '../../../shared/records/timeBlock.ts'
import { dayText, localText } from '../../../shared/workItems/localTime.ts'
import { listBlocksInRange } from '../../calendar/blocks.ts'
import { listEvents, midnightOf } from '../../calendar/calendars.ts'
import { getNode } from '../../db/nodeRecords.ts'

export interface Appointment {
  id: string
  title: string
  /** The desk or task that the time is for. */
  taskId: string | null
  startMs: number
  /** By the user's clock; whole days have no hour. */
  when: string
  /** Place, what is to be spoken about, and who comes. */
  about: readonly string[]
}

function ownTime(block: TimeBlock): Appointment {
  const { id, title, taskId, startMs, meeting } = block
  return {
    id,
    // Planned time is mostly named after what it is for.
    title: title || (taskId && getNode(taskId)?.title) || '',
    taskId,
    startMs,
    when: isWholeDays(block) ? dayText(new Date(startMs)) : localText(new Date(startMs)),
    about: meeting ? ['meeting', meeting.location ?? '', meeting.agenda ?? '', ...meeting.invitees] : [],
  }
}

/** Those that overlap the range, the earliest first. */
export function listAppointments(fromMs: number, toMs: number): Appointment[] {
  const own = listBlocksInRange(fromMs, toMs).map(ownTime)
  const known = new Set(own.map(({ title, startMs }) => `${startMs} ${title.trim().toLowerCase()}`))
  const linked = listEvents(fromMs, toMs)
    .filter(({ status, selfResponse }) => selfResponse !== 'declined' && status?.toLowerCase() !== 'cancelled')
    .map(({ id, title, startMs, allDay, location, attendees }): Appointment => {
      const start = allDay ? midnightOf(startMs) : startMs
      const when = allDay ? dayText(new Date(start)) : localText(new Date(start))
      return {
        id,
        title,
        taskId: null,
        startMs: start,
        when,
        about: [location ?? '', ...attendees.map(({ name, email }) => name || email)],
      }
    })
    .filter(({ title, startMs }) => !known.has(`${startMs} ${title.trim().toLowerCase()}`))
  return [...own, ...linked].sort((a, b) => a.startMs - b.startMs)
}
