// The block on the user's calendar that belongs to a meeting item.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { addDays } from '../../../shared/workItems/due.ts'
import { api } from '../lib/api/index.ts'
import { emitTimeBlock, emitTimeBlockCreate } from '../lib/store/syncEmitter.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { buildMeetingBlockDraft } from '../workItems/index.ts'
import { type ItemEdits, meetingPatch } from './itemEdits.ts'

/** The id of the coming or last block of this item, within some months. */
export async function findItemBlock(itemId: string, now = Date.now()): Promise<string | null> {
  const blocks = await api.timeBlocks.list(addDays(now, -30), addDays(now, 180)).catch(() => [])
  return blocks.findLast((block) => block.taskId === itemId)?.id ?? null
}

/** Says what happened in a sentence. */
export async function reserveMeetingOnCalendar(item: WorkItem, edits: ItemEdits, blockId: string | null): Promise<string> {
  const meeting = buildMeetingBlockDraft({ ...item, title: edits.title.trim(), ...meetingPatch(edits) }, () => crypto.randomUUID())
  if (!meeting.ok) return meeting.reason
  const { draft } = meeting
  try {
    if (blockId) {
      const { title, startMs, durationMin } = draft
      await api.timeBlocks.update(blockId, { title, startMs, durationMin, meeting: draft.meeting })
      emitTimeBlock(blockId, { title, startMs, durationMin })
      void useTimeBlockStore.getState().reload()
      return 'Calendar updated.'
    }
    const block = await api.timeBlocks.create(draft)
    emitTimeBlockCreate(block)
    void useTimeBlockStore.getState().reload()
    return 'On your calendar.'
  } catch (error) {
    return (error instanceof Error && error.message) || 'Could not reach the calendar.'
  }
}
