// The one place from which the user is reminded of anything: tasks, meetings, planned time. The window that they are looking at shows it;
// when there is none, the system does. Never both.
import { notifications } from '../../bridge/families/notifications.ts'
import type { NotificationDelivery, Reminder } from '../../shared/workItems/notices.ts'
import { tellWindow } from '../calls/events.ts'
import { platform } from '../platform/contract.ts'
import { beginningOf } from './starts.ts'

const ABOUT: Readonly<Record<string, Reminder['about']>> = {
  'time-block-lead': 'time',
  'event-lead': 'time',
  'calendar-start': 'time',
  'deadline-proximity': 'item',
}

export function tellUser({ kind, queue, title, body, ref, trigger }: NotificationDelivery): void {
  const window = platform().windows.focused()
  if (!window) {
    showBanner(title, body, ref)
    return
  }
  const summed = queue === 'calendar' ? 'time' : 'list'
  const about = kind === 'summary' ? summed : (ABOUT[trigger] ?? 'other')
  const beginning = about === 'time' && ref ? beginningOf(ref) : { startMs: null, joinUrl: null }
  tellWindow(window, notifications.onRemind, { ref, title, body, about, ...beginning })
}

/** Clicking it brings the first window forward and tells it what the notice was about. */
function showBanner(title: string, body: string, ref: string | null): void {
  try {
    const { system, windows } = platform()
    if (!system.canNotify()) return
    system.notify(title, body, () => {
      const window = windows.all()[0]
      if (!window) return
      void window
        .bringForward()
        .catch(() => {})
        .then(() => tellWindow(window, notifications.onOpen, { ref }))
    })
  } catch {
    // The notice is kept; only its banner is missing.
  }
}
