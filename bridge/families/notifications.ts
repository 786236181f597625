// Notifications on their way to the user.
import { call, object, type Page } from '../family.ts'

export const notifications = {
  post: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly notifications: Page<typeof notifications>
  }
}
