// Notices on their way to the user, as callers give them and as the sweep hands them out.
export interface NotificationInput {
  /** What it is about: an item, a time block. */
  ref?: string | null
  /** Too many in one queue within an hour are told as one summary. */
  queue: string
  title: string
  body?: string
  /** Milliseconds; at once when absent. */
  deliverAt?: number
  /** The window has shown it itself. */
  alreadyDelivered?: boolean
  /** A second notice with the same key is dropped. */
  dedupeKey?: string | null
  category?: 'attention' | 'security' | 'activity'
  layer?: 'inbox' | 'interruptive' | 'ambient'
  /** What raised it. */
  trigger: string
  origin?: 'human' | 'ai' | 'system'
  /** Never held back in a summary. */
  critical?: boolean
}
export interface NotificationPosted {
  posted: boolean
  id: string | null
}
export interface NotificationDelivery {
  kind: 'single' | 'summary'
  queue: string
  title: string
  body: string
  ref: string | null
  count: number
}
