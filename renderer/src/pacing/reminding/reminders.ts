// What the core reminds of while the user is at the window. Each thing has one card, which waits until it is seen to.
import type { Reminder } from '../../../../shared/workItems/notices.ts'
import { api } from '../../lib/api/index.ts'
import { playSonarPing } from '../../lib/sound/sounds.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export interface WaitingReminder extends Reminder {
  key: string
}
interface ReminderState {
  /** The newest last. */
  waiting: readonly WaitingReminder[]
  show(reminder: Reminder): void
  dismiss(key: string): void
}

/** A meeting that began that long ago needs no card any more. What is to be done does. */
const STALE_MS = 20 * 60_000

export const useReminderStore = createWindowStore<ReminderState>((set, get) => ({
  waiting: [],
  show(reminder) {
    const key = reminder.ref ?? `${reminder.title} ${reminder.body}`
    const shown = { ...reminder, key }
    // "Starts now" takes the place of "Starts in 5 minutes".
    set({ waiting: [...get().waiting.filter((one) => one.key !== key), shown] })
    if (reminder.about === 'time') {
      setTimeout(() => set({ waiting: get().waiting.filter((one) => one !== shown) }), STALE_MS)
    }
  },
  dismiss: (key) => set({ waiting: get().waiting.filter((one) => one.key !== key) }),
}))

export function followReminders(): () => void {
  return api.notifications.onRemind((reminder) => {
    playSonarPing()
    useReminderStore.getState().show(reminder)
  })
}
