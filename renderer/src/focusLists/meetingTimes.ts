// A meeting stands in Focus and on the calendar. Where both say the same of it, both change.
import type { TimeBlock, TimeBlockPatch } from '../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { addDays, dueAtMoment, parseDueValue } from '../../../shared/workItems/due.ts'
import type { WorkItemPatch } from '../../../shared/workItems/items.ts'
import { api } from '../lib/api/index.ts'
import { offerLetterToGuests } from '../lib/services/meetingGuests.ts'
import { emitTimeBlock } from '../lib/storeKit/syncEmitter.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'

/** The coming or last block of this item, within some months. Rejects when the calendar cannot be read: "none" would book it again. */
export async function findItemBlock(itemId: string, now = Date.now()): Promise<TimeBlock | null> {
  const blocks = await api.timeBlocks.list(addDays(now, -30), addDays(now, 180))
  return blocks.findLast((block) => block.taskId === itemId) ?? null
}

const DEFAULT_MINUTES = 30
/** Five o'clock sharp is kept with a second more. */
const isAt = (text: string | null | undefined, ms: number) => !!text && Math.abs(Date.parse(text) - ms) <= 1000

/** A meeting that the calendar has as its item said it changes there with the item. `back`: what the item had. */
export async function changeItemBlock(item: WorkItem, patch: WorkItemPatch, back: WorkItemPatch): Promise<void> {
  if (!['title', 'meetStartAt', 'meetDurationMin'].some((key) => key in patch)) return
  // It may be years away, where a mistyped day has put it.
  const start = Date.parse(back.meetStartAt ?? item.meetStartAt ?? '')
  const block = await findItemBlock(item.id, Number.isFinite(start) ? start : undefined)
  if (!block?.meeting) return
  const change: TimeBlockPatch = {}
  if (patch.title && block.title === back.title) change.title = patch.title
  if (patch.meetStartAt && isAt(back.meetStartAt, block.startMs)) change.startMs = Date.parse(patch.meetStartAt)
  if ('meetDurationMin' in patch && block.durationMin === (back.meetDurationMin || DEFAULT_MINUTES))
    change.durationMin = patch.meetDurationMin || DEFAULT_MINUTES
  const now = Object.keys(change).length && (await api.timeBlocks.update(block.id, change))
  if (!now) return
  emitTimeBlock(block.id, change)
  if (!item.meetRsvp) offerLetterToGuests(block, now)
  await useTimeBlockStore.getState().reload()
}

/** And the other way round: Focus reminds of a meeting when it is, not when it was to be. */
export async function changeItemOfBlock(before: TimeBlock, { taskId, title, startMs, durationMin, meeting }: TimeBlock): Promise<void> {
  const { items, updateFields } = useWorkItemStore.getState()
  const item = meeting && items.find(({ id, kind }) => id === taskId && kind === 'work_item')
  if (!item) return
  const patch: WorkItemPatch = {}
  if (title && title !== before.title && item.title === before.title) patch.title = title
  if (startMs !== before.startMs) {
    if (isAt(item.meetStartAt, before.startMs)) patch.meetStartAt = new Date(startMs).toISOString()
    // Five o'clock may stand for the whole day, which was chosen by itself.
    if (isAt(item.dueAt, before.startMs) && !parseDueValue(item.dueAt)?.allDay) patch.dueAt = dueAtMoment(startMs)
  }
  if (durationMin !== before.durationMin && item.meetDurationMin === before.durationMin) patch.meetDurationMin = durationMin
  if (Object.keys(patch).length) await updateFields(item.id, patch)
}
