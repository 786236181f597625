// Booked time, linked calendars and meetings for the tools of outside agents.
import type { MeetingDraft, MeetingRecord } from '../../../shared/meetings/records.ts'
import type { TimeBlock, TimeBlockDraft, TimeBlockPatch } from '../../../shared/records/timeBlock.ts'
import {
  listBlocksInRange as findBlocks,
  createTimeBlock as makeBlock,
  materializeRecurringBlocks,
  updateTimeBlock as writeBlock,
} from '../../calendar/blocks.ts'
import { listEvents, listLinkedCalendars } from '../../calendar/calendars.ts'
import { listTranscriptSegments, searchMeetingSegments } from '../../meetings/segments.ts'
import { getMeeting as findMeeting, listMeetings, createMeeting as makeMeeting } from '../../meetings/store.ts'
import { tellWritten } from './notices.ts'
import { isOwn } from './own.ts'

export {
  listEvents as listExternalEvents,
  listLinkedCalendars as listExternalCalendars,
  listMeetings,
  listTranscriptSegments as listSegments,
}

export function listBlocksInRange(fromMs: number, toMs: number): TimeBlock[] {
  materializeRecurringBlocks(Date.now(), toMs)
  return findBlocks(fromMs, toMs)
}

export function createTimeBlock(draft: TimeBlockDraft): TimeBlock {
  const block = makeBlock(draft)
  tellWritten('timeBlocks')
  return block
}

export function updateTimeBlock(id: string, patch: TimeBlockPatch): TimeBlock | null {
  if (!isOwn('time_blocks', id)) return null
  const block = writeBlock(id, patch)
  tellWritten('timeBlocks')
  return block
}

export const getMeeting = (id: string): MeetingRecord | null => (isOwn('zv_meetings', id) ? findMeeting(id) : null)

export function createMeeting(draft: MeetingDraft): MeetingRecord {
  const meeting = makeMeeting(draft)
  tellWritten('meetings')
  return meeting
}

/** None when the words cannot be searched for. */
export function searchSegments(query: string, limit: number) {
  try {
    return searchMeetingSegments(query, limit)
  } catch (error) {
    console.warn('[localApi] the transcripts were not searched:', error)
    return []
  }
}
