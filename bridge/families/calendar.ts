// Calendar files: invitations with a link to join, and what others send.
import type { CalendarFile } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { call, object, type Page, string } from '../family.ts'

export const calendar = {
  /** Opens the meeting with the program that keeps the user's calendar. */
  addMeetingIcs: call<
    (meeting: { roomId: string; title: string; startMs: number; durationMin: number }) => { ok: true } | { ok: false; error: string }
  >([object]),
  /** Changes nothing. */
  readFile: call<(text: string) => Result<{ file: CalendarFile }>>([string], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly calendar: Page<typeof calendar>
  }
}
