// Which sites may notify.
import { boolean, call, type Page, string } from '../family.ts'

export const webNotifications = {
  get: call<(address: string) => boolean>([string]),
  /** Whether the site may notify now. */
  set: call<(address: string, on: boolean) => boolean>([string, boolean]),
}

declare module '../api.ts' {
  interface Api {
    readonly webNotifications: Page<typeof webNotifications>
  }
}
