// Invitation files with a link to join.
import { call, object, type Page } from '../family.ts'

export const calendar = {
  /** Opens the meeting with the program that keeps the user's calendar. */
  addMeetingIcs: call<
    (meeting: { roomId: string; title: string; startMs: number; durationMin: number }) => { ok: true } | { ok: false; error: string }
  >([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly calendar: Page<typeof calendar>
  }
}
