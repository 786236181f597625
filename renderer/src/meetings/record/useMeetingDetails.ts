// What belongs to a meeting beside its record. It goes as soon as another meeting is shown.
import { useCallback, useEffect, useState } from 'react'
import type { AudioInfo, MeetingPrep, MeetingRecord, TranscriptSegment } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

export interface MeetingDetails {
  /** null until they are read. */
  segments: readonly TranscriptSegment[] | null
  prep: MeetingPrep | null
  audio: AudioInfo | null
}
const nothing: MeetingDetails = { segments: null, prep: null, audio: null }

export function useMeetingDetails({ id, seriesId }: MeetingRecord) {
  const [details, setDetails] = useState(nothing)
  const add = useCallback((part: Partial<MeetingDetails>) => setDetails((before) => ({ ...before, ...part })), [])
  useEffect(() => {
    let isHere = true
    const take = <T>(asked: Promise<T>, use: (found: T | null) => void) =>
      void asked.catch(() => null).then((found) => isHere && use(found))
    take(api.meetings.segments(id), (segments) => add({ segments: segments ?? [] }))
    take(api.meetings.audioInfo(id), (audio) => add({ audio }))
    if (seriesId) take(api.meetings.prep({ seriesId, excludeMeetingId: id }), (prep) => add({ prep }))
    void useWorkItemStore.getState().refresh()
    return () => {
      isHere = false
    }
  }, [id, seriesId, add])
  return [details, add] as const
}
