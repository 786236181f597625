// Notifications on their way to the user.
import type { NotificationInput, NotificationPosted } from '../../shared/workItems/notices.ts'
import { call, event, object, type Page } from '../family.ts'

export const notifications = {
  post: call<(input: NotificationInput) => NotificationPosted>([object]),
  /** The user clicked a banner; `ref` is what it was about. */
  onOpen: event<[{ ref: string | null }]>('zv:notification-open'),
  onDelivered: event<[{ count: number }]>('zv:notifications-delivered'),
}

declare module '../api.ts' {
  interface Api {
    readonly notifications: Page<typeof notifications>
  }
}
