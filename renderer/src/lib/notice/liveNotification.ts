// Puts an event into the record of notifications and, while the window is not in front, also tells it through the system.
import { api } from '../api/index.ts'

export interface LiveNotificationOptions {
  queue?: string
  /** Posting with the same queue and tag again records nothing and replaces what the system shows. */
  tag?: string
  /** Tells it through the system although the window is in front. */
  force?: boolean
  onClick?: () => unknown
}

let available: boolean | undefined

export function postLiveNotification(title: string, body: string, options: LiveNotificationOptions = {}): void {
  const { queue = 'activity', tag, force = false, onClick } = options
  available ??= typeof Notification === 'function'
  if (!available) return
  const inFront = !force && document.hasFocus()
  api.notifications
    .post({
      queue,
      title,
      body,
      dedupeKey: tag ? `live:${queue}:${tag}` : null,
      category: 'activity',
      layer: inFront ? 'ambient' : 'interruptive',
      trigger: 'renderer-live',
      origin: 'system',
      alreadyDelivered: true,
    })
    .catch(() => {})
  if (inFront) return
  try {
    const shown = new Notification(title, { body, tag, silent: false })
    shown.onclick = () => {
      void Promise.resolve(api.app.focusWindow()).catch(() => {})
      onClick?.()
      shown.close()
    }
  } catch {
    // The record remains.
  }
}
