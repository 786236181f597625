// What the core reminds of while the user is at the window. Each thing has one card, which waits until it is seen to.
import { isObject } from '../../../../shared/records/common.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import type { Reminder } from '../../../../shared/workItems/notices.ts'
import { api } from '../../lib/api/index.ts'
import { playSonarPing } from '../../lib/sound/sounds.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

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

const KEY = 'zv.reminders.waiting'
const isReminder = (one: unknown): one is Reminder => isObject(one) && typeof one.title === 'string' && typeof one.body === 'string'

/** Cards that nobody had seen to when the window ended, unless they have settled themselves since. */
async function bringBack(): Promise<void> {
  const kept = readStored(KEY)
  for (const reminder of Array.isArray(kept) ? kept.filter(isReminder) : []) {
    const { about, ref, startMs } = reminder
    const item = about === 'item' && ref ? await api.workItems.get(ref).catch(() => null) : null
    const isWanted =
      about === 'time' ? startMs !== null && Date.now() - startMs < STALE_MS : about === 'other' || (item && isLiveWorkItem(item))
    if (isWanted) useReminderStore.getState().show(reminder)
  }
}

export async function followReminders(): Promise<() => void> {
  const follow = api.notifications.onRemind((reminder) => {
    playSonarPing()
    useReminderStore.getState().show(reminder)
  })
  await bringBack()
  useReminderStore.subscribe(({ waiting }) => writeStored(KEY, waiting))
  return follow
}
