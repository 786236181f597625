// What the core reminds of while the user is at the window. Each thing has one card, which waits until it is seen to.
import { isObject } from '../../../../shared/records/common.ts'
import { isSettled } from '../../../../shared/records/timeBlock.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import type { Reminder } from '../../../../shared/workItems/notices.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { api } from '../../lib/api/index.ts'
import { playSonarPing } from '../../lib/sound/sounds.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

interface Placed extends Reminder {
  /** Whose calendar it stands in; absent on its way here. */
  orgId?: string
}
export interface WaitingReminder extends Placed {
  key: string
}
interface ReminderState {
  /** The newest last. */
  waiting: readonly WaitingReminder[]
  show(reminder: Placed): void
  dismiss(key: string): void
}

/** A meeting that began that long ago needs no card any more. What is to be done does. */
const STALE_MS = 20 * 60_000

export const useReminderStore = createWindowStore<ReminderState>((set, get) => ({
  waiting: [],
  show(reminder) {
    const key = reminder.ref ?? `${reminder.title} ${reminder.body}`
    const shown = { orgId: useOrgStore.getState().activeOrgId, ...reminder, key }
    // "Starts now" takes the place of "Starts in 5 minutes".
    set({ waiting: [...get().waiting.filter((one) => one.key !== key), shown] })
    if (reminder.about === 'time') {
      setTimeout(() => set({ waiting: get().waiting.filter((one) => one !== shown) }), STALE_MS)
    }
  },
  dismiss: (key) => set({ waiting: get().waiting.filter((one) => one.key !== key) }),
}))

const isClosed = (id: string | null): boolean =>
  useWorkItemStore.getState().items.some((item) => item.id === id && isTerminalWorkItemState(item.workItemState))

/** False once it is long under way, settled, called off or moved: its new time is announced anew. What cannot be read stays. */
export async function isStillWanted({ ref, title, startMs, orgId }: Placed): Promise<boolean> {
  if (startMs === null) return true
  // A computer that sleeps stops the timer, too.
  if (Date.now() - startMs >= STALE_MS) return false
  if (orgId !== useOrgStore.getState().activeOrgId) return true
  const within = [startMs, startMs + 1] as const
  const read = Promise.all([api.timeBlocks.list(...within), api.externalCalendars.listEvents(...within)])
  const found = await read.catch(() => null)
  if (!found) return true
  const [blocks, events] = found
  const booked = [
    ...blocks.filter((block) => !isSettled(block) && !isClosed(block.taskId)),
    ...events.filter(({ status }) => status?.toLowerCase() !== 'cancelled'),
  ]
  // Events of linked calendars are read anew now and then, and may have other ids by now.
  return booked.some((one) => one.startMs === startMs && (one.id === ref || one.title === title))
}

const KEY = 'zv.reminders.waiting'
const isReminder = (one: unknown): one is Reminder => isObject(one) && typeof one.title === 'string' && typeof one.body === 'string'

/** Cards that nobody had seen to when the window ended, unless they have settled themselves since. */
async function bringBack(): Promise<void> {
  const kept = readStored(KEY)
  for (const reminder of Array.isArray(kept) ? kept.filter(isReminder) : []) {
    const { about, ref, startMs } = reminder
    const item = about === 'item' && ref ? await api.workItems.get(ref).catch(() => null) : null
    const isWanted =
      about === 'time' ? startMs !== null && (await isStillWanted(reminder)) : about !== 'item' || (item && isLiveWorkItem(item))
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
