// Notifications on their way to the user.
import type { TimeBlock } from '../../shared/records/timeBlock.ts'
import type { NotificationInput, NotificationPosted, Reminder } from '../../shared/workItems/notices.ts'
import { call, event, object, type Page } from '../family.ts'

export const notifications = {
  post: call<(input: NotificationInput) => NotificationPosted>([object]),
  /** Told to the window in front alone; without one, the system tells it. */
  onRemind: event<[reminder: Reminder]>('notifications:remind'),
  /** Planned time of the last days that slipped past. Whoever asks first after a start gets it, and nobody else. */
  takeMissed: call<() => TimeBlock[]>([]),
  /** The user clicked a banner; `ref` is what it was about. */
  onOpen: event<[{ ref: string | null }]>('zv:notification-open'),
  onDelivered: event<[{ count: number }]>('zv:notifications-delivered'),
}

declare module '../api.ts' {
  interface Api {
    readonly notifications: Page<typeof notifications>
  }
}
