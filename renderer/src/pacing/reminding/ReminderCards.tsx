// One card for each reminder, beside the work.
import { useEffect } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { formatDueLabel, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { closeItem, openFocusItem, snoozeItem, useNow } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { formatDay, formatTime } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { joinByLink } from '../../lib/services/meetingRoom.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isStillWanted, useReminderStore, type WaitingReminder } from './reminders.ts'

const MOST = 3
const AGAIN_MS = 10 * 60_000

export default function ReminderCards() {
  const waiting = useReminderStore((state) => state.waiting)
  return waiting.slice(-MOST).map((reminder) => <ReminderCard key={reminder.key} reminder={reminder} />)
}

function ReminderCard({ reminder }: { reminder: WaitingReminder }) {
  const { key, title, body, startMs, about, joinUrl } = reminder
  const now = useNow()
  const minutes = startMs === null ? 0 : Math.round((startMs - now) / 60_000)
  const close = () => useReminderStore.getState().dismiss(key)
  useGoneWithItem(reminder)
  useGoneWithTime(reminder, now)
  const item = useWorkItemStore(({ items }) => items.find(({ id }) => about === 'item' && id === reminder.ref))
  const named = useTimeBlockStore(({ blocks }) => blocks.find(({ id }) => id === reminder.ref)?.title) || item?.title
  return (
    <Dialog
      title={named || title}
      width={340}
      waits
      testId="reminder"
      onClose={close}
      corner={<IconButton icon="close" label="Dismiss" onClick={close} />}
      actions={
        <>
          {about === 'item' && <ItemActions reminder={reminder} onDone={close} />}
          {(about === 'time' || about === 'list') && (
            <Button
              onClick={() => {
                close()
                const { go, goAttention } = useViewStore.getState()
                if (about === 'list') goAttention()
                else go({ kind: 'calendar', ...(startMs && { day: startMs }) })
              }}
            >
              Show
            </Button>
          )}
          {joinUrl && (
            <Button
              tone="primary"
              icon="videocam"
              onClick={() => {
                close()
                if (!joinByLink(joinUrl)) void openAddress(joinUrl)
              }}
            >
              Join
            </Button>
          )}
        </>
      }
    >
      <p>{startMs === null ? ((item && sayDue(item, now)) ?? body) : sayStart(startMs, minutes)}</p>
    </Dialog>
  )
}

/** What was done or deleted elsewhere needs no card any more. What has only lost its desk does. */
const isDone = ({ workItemState }: WorkItem) => isTerminalWorkItemState(workItemState)
function useGoneWithItem({ key, about, ref }: WaitingReminder) {
  const item = useWorkItemStore(({ items }) => items.find(({ id }) => id === ref))
  const isOpen = item && !isDone(item)
  useEffect(() => {
    if (about !== 'item' || !ref || isOpen) return
    const close = () => useReminderStore.getState().dismiss(key)
    if (isOpen === false) return close()
    // The list has the items of one workspace only.
    api.workItems.get(ref).then(
      (found) => {
        if (!found || isDone(found)) close()
      },
      () => {},
    )
  }, [key, about, ref, isOpen])
}

function useGoneWithTime(reminder: WaitingReminder, now: number) {
  const blocks = useTimeBlockStore((state) => state.blocks)
  // biome-ignore lint/correctness/useExhaustiveDependencies: looked up again each minute, and when the calendar changes here
  useEffect(() => {
    if (reminder.about !== 'time') return
    void isStillWanted(reminder).then((isWanted) => isWanted || useReminderStore.getState().dismiss(reminder.key))
  }, [reminder, blocks, now])
}

/** The card may have waited for somebody who was away. */
function sayStart(startMs: number, minutes: number): string {
  if (minutes === 0) return 'Starts now.'
  const at = formatTime(startMs)
  return minutes > 0 ? `Starts at ${at}, in ${counted(minutes, 'minute')}.` : `Started at ${at}, ${counted(-minutes, 'minute')} ago.`
}

const JUST_NOW_MS = 90_000
/** Null while the words of the reminder still hold: the card may have waited over night, or the item was given another day. */
function sayDue({ dueAt, intentClass }: WorkItem, now: number): string | null {
  const due = resolveDueInfo(dueAt, now)
  if (!due || intentClass === 'to_know') return null
  if (!due.overdue) return due.days > 1 ? `${formatDueLabel(due)}.` : null
  if (now - due.ms < JUST_NOW_MS) return null
  const day = due.days === -1 ? ' yesterday' : due.days < 0 ? ` on ${formatDay(due.ms, now)}` : ''
  return `It was due${day}${due.allDay ? '' : ` at ${formatTime(due.ms)}`}.`
}

function ItemActions({ reminder: { ref }, onDone }: { reminder: WaitingReminder; onDone(): void }) {
  const item = useWorkItemStore(({ items }) => items.find(({ id }) => id === ref))
  if (!item || !isLiveWorkItem(item)) return null
  const then = (run: () => unknown) => () => {
    onDone()
    void run()
  }
  return (
    <>
      <Button onClick={then(() => openFocusItem(item.id))}>Open</Button>
      <Button onClick={then(() => snoozeItem(item, Date.now() + AGAIN_MS, 'for 10 minutes'))}>In 10 minutes</Button>
      <Button onClick={then(() => closeItem(item))}>{closeActionFor(item.intentClass).label}</Button>
    </>
  )
}
