// Which sites may notify.
import { boolean, call, type Page, string } from '../family.ts'

export const webNotifications = {
  get: call([string]),
  set: call([string, boolean]),
}

declare module '../api.ts' {
  interface Api {
    readonly webNotifications: Page<typeof webNotifications>
  }
}
