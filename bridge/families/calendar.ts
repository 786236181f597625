// Invitation files with a link to join.
import { call, object, type Page } from '../family.ts'

export const calendar = {
  addMeetingIcs: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly calendar: Page<typeof calendar>
  }
}
