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
  /** What raised it; empty for a summary. */
  trigger: string
}

/** What the window shows, as a card beside the work, when the user is looking at it. */
export interface Reminder {
  ref: string | null
  title: string
  body: string
  /** An item of Focus, something in the calendar, or several things of Focus summed up. */
  about: 'item' | 'time' | 'list' | 'other'
  /** Of what begins. */
  startMs: number | null
  /** The way into what begins. */
  joinUrl: string | null
}
