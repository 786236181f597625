// Invitation files with a link to join, and what begins.
import type { CalendarStart } from '../../shared/records/calendar.ts'
import { call, event, object, type Page } from '../family.ts'

export const calendar = {
  /** Opens the meeting with the program that keeps the user's calendar. */
  addMeetingIcs: call<
    (meeting: { roomId: string; title: string; startMs: number; durationMin: number }) => { ok: true } | { ok: false; error: string }
  >([object]),
  onStart: event<[start: CalendarStart]>('calendar:start'),
}

declare module '../api.ts' {
  interface Api {
    readonly calendar: Page<typeof calendar>
  }
}
