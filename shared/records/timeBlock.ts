// Booked time of the user's day.
import { startOfDay } from '../workItems/due.ts'

export const RECURRENCES = ['daily', 'weekly', 'monthly'] as const
export type Recurrence = (typeof RECURRENCES)[number]

/** The meeting that a block carries, kept as the window gives it. */
export interface BlockMeeting {
  roomId: string
  /** E-mail addresses. */
  invitees: string[]
  joinUrl?: string | null
  location?: string | null
  agenda?: string | null
}

export interface TimeBlock {
  id: string
  /** The desk, task or work item that the time is for. */
  taskId: string | null
  title: string
  startMs: number
  durationMin: number
  /** "planned", "done" or "missed"; any text is kept. */
  status: string
  meeting: BlockMeeting | null
  recurrence: string | null
  /** The id of the series' first block. */
  seriesId: string | null
  /** "auto": the planner placed it. */
  origin: 'manual' | 'auto'
  /** The user wants it to stay where it is. */
  locked: boolean
  pushPolicy: 'push' | 'local'
  /** The own calendar it sits on; null: the default one. */
  calendarId: string | null
  externalEventId: string | null
  externalCalendarId: string | null
  createdAt: number
  updatedAt: number
}

/** The event of a calendar file that a block was made from, and its version: later ones have higher numbers. */
export interface FileOrigin {
  fileUid?: string
  fileSequence?: number
}

export interface TimeBlockDraft extends FileOrigin {
  id?: string
  taskId?: string | null
  title?: string
  startMs: number
  durationMin: number
  meeting?: BlockMeeting | null
  recurrence?: string | null
  origin?: 'manual' | 'auto'
}

export type TimeBlockPatch = Partial<
  Pick<
    TimeBlock,
    | 'taskId'
    | 'title'
    | 'startMs'
    | 'durationMin'
    | 'status'
    | 'meeting'
    | 'locked'
    | 'pushPolicy'
    | 'calendarId'
    | 'externalEventId'
    | 'externalCalendarId'
  >
> &
  FileOrigin

/** Only this block, or it and all later ones of its series. */
export type DeleteScope = 'one' | 'series'

export const blockEnd = ({ startMs, durationMin }: Pick<TimeBlock, 'startMs' | 'durationMin'>): number => startMs + durationMin * 60_000
/** Finished, left out, or moved to another time. */
export const isSettled = ({ status }: Pick<TimeBlock, 'status'>): boolean => ['done', 'missed', 'skipped'].includes(status)
/** From midnight to midnight, such as holidays; a day has 23 hours when the clocks go forward. */
export function isWholeDays(block: Pick<TimeBlock, 'startMs' | 'durationMin'>): boolean {
  const end = blockEnd(block)
  return startOfDay(block.startMs) === block.startMs && startOfDay(end) === end
}
