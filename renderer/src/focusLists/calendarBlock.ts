// The block on the user's calendar that belongs to a meeting item.
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { api } from '../lib/api/index.ts'
import { offerLetterToGuests } from '../lib/services/meetingGuests.ts'
import { emitTimeBlock, emitTimeBlockCreate } from '../lib/storeKit/syncEmitter.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { buildMeetingBlockDraft } from '../workItems/index.ts'
import { type ItemEdits, isWholeDay, meetingPatch } from './itemEdits.ts'

/** Says what happened in a sentence. */
export async function reserveMeetingOnCalendar(item: WorkItem, edits: ItemEdits, booked: TimeBlock | null): Promise<string> {
  if (!isWholeDay(edits.meetDay)) return 'That date is not complete yet.'
  // Whoever was invited has the link to the room.
  const roomId = () => booked?.meeting?.roomId ?? crypto.randomUUID()
  const meeting = buildMeetingBlockDraft({ ...item, title: edits.title.trim(), ...meetingPatch(edits) }, roomId)
  if (!meeting.ok) return meeting.reason
  const { draft } = meeting
  // Where the user's answer is asked for, somebody else invites.
  const tell = (before: TimeBlock | null, now: TimeBlock) => !edits.meetRsvp && offerLetterToGuests(before, now)
  try {
    if (booked) {
      const { title, startMs, durationMin } = draft
      const meeting = { ...booked.meeting, ...draft.meeting }
      // Nothing comes back when it was deleted meanwhile: the meeting then gets a new place.
      const now = await api.timeBlocks.update(booked.id, { title, startMs, durationMin, meeting })
      if (now) {
        emitTimeBlock(booked.id, { title, startMs, durationMin })
        tell(booked, now)
        void useTimeBlockStore.getState().reload()
        return 'Calendar updated.'
      }
    }
    const block = await api.timeBlocks.create(draft)
    emitTimeBlockCreate(block)
    tell(null, block)
    void useTimeBlockStore.getState().reload()
    return 'On your calendar.'
  } catch (error) {
    return (error instanceof Error && error.message) || 'Could not reach the calendar.'
  }
}
