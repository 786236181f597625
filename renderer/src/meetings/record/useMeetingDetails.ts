// What belongs to a meeting beside its record. It goes as soon as another meeting is shown.
import { useCallback, useEffect, useState } from 'react'
import type { AudioInfo, MeetingPrep, MeetingRecord, TranscriptSegment } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { findMeeting } from '../bookedMeetings.ts'

export interface MeetingDetails {
  /** null until they are read. */
  segments: readonly TranscriptSegment[] | null
  prep: MeetingPrep | null
  audio: AudioInfo | null
}
const nothing: MeetingDetails = { segments: null, prep: null, audio: null }

/** What was to be talked about, and with whom, stands in the calendar. */
async function prepare({ id, seriesId, blockId, createdAt }: Pick<MeetingRecord, 'id' | 'seriesId' | 'blockId' | 'createdAt'>) {
  const meeting = blockId ? (await findMeeting(blockId, createdAt))?.meeting : null
  if (!seriesId && !meeting) return null
  const known = { ...(meeting && { agenda: meeting.agenda ?? undefined, invitees: meeting.invitees }) }
  return api.meetings.prep({ ...(seriesId && { seriesId }), excludeMeetingId: id, ...known })
}

export function useMeetingDetails({ id, seriesId, blockId, createdAt, transcript }: MeetingRecord) {
  const [details, setDetails] = useState(nothing)
  const add = useCallback((part: Partial<MeetingDetails>) => setDetails((before) => ({ ...before, ...part })), [])
  useEffect(() => {
    let isHere = true
    const take = <T>(asked: Promise<T>, use: (found: T | null) => void) =>
      void asked.catch(() => null).then((found) => isHere && use(found))
    take(api.meetings.audioInfo(id), (audio) => add({ audio }))
    take(prepare({ id, seriesId, blockId, createdAt }), (prep) => add({ prep }))
    void useWorkItemStore.getState().refresh()
    return () => {
      isHere = false
    }
  }, [id, seriesId, blockId, createdAt, add])
  // A recording may still be written down while its record is open.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the lines are others when the transcript is
  useEffect(() => {
    let isHere = true
    const take = (segments: readonly TranscriptSegment[]) => isHere && add({ segments })
    const read = () =>
      api.meetings.segments(id).then(take, () => {
        // Shown as a meeting without a transcript, it would be written down a second time.
        if (isHere)
          showNotice({
            text: 'The transcript could not be read. It is still there.',
            icon: 'error',
            action: { label: 'Try again', run: read },
          })
      })
    void read()
    return () => {
      isHere = false
    }
  }, [id, transcript, add])
  return [details, add] as const
}
