// What was said in meetings, found in their transcripts.
import { formatElapsed, type SegmentHit } from '../../../shared/meetings/records.ts'
import { searchMeetingSegments } from '../../meetings/segments.ts'
import { PASSAGE_TEXT_CAP, type RetrievalSource } from '../ranking/index.ts'

const PER_MEETING = 3
const SECOND = 1000

const lineOf = ({ startMs, speakerName, text }: SegmentHit) =>
  `[${formatElapsed(Math.round(startMs / SECOND) * SECOND)}] ${speakerName || 'Unknown'}: ${text}`

/** One source a meeting, the one with the best line first. */
export function meetingRecallSources(query: string, limit = 6): RetrievalSource[] {
  const meetings = new Map<string, SegmentHit[]>()
  for (const hit of searchMeetingSegments(query, limit * PER_MEETING, PER_MEETING)) {
    meetings.set(hit.meetingId, [...(meetings.get(hit.meetingId) ?? []), hit])
  }
  return [...meetings].slice(0, limit).map(([docId, hits], place) => {
    const lines = hits.map(lineOf)
    const text = lines.join('\n').slice(0, PASSAGE_TEXT_CAP)
    return { docId, title: hits[0]?.meetingTitle || 'Meeting', docType: 'meeting', snippet: lines[0] ?? '', text, score: 1 - place / 100 }
  })
}
