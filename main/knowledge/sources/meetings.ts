// What was said in meetings, found in their transcripts.
import { getActiveOrgId } from '../../db/session.ts'
import { sql } from '../../db/statements.ts'
import { ftsQuery } from '../chunks/index.ts'
import { scoreOfPlace } from '../passages/index.ts'
import { PASSAGE_GAP, PASSAGE_TEXT_CAP, type RetrievalSource, snippetFor } from '../ranking/index.ts'

const MOST_SEGMENTS = 80
const PER_MEETING = 6

interface Segment {
  id: string
  title: string
  speaker: string
  text: string
}

export function meetingRecallSources(query: string, limit = 6): RetrievalSource[] {
  const match = ftsQuery(query)
  if (!match) return []
  const segments = sql<[string, string], Segment>(
    `SELECT m.id, m.title, s.speaker_name AS speaker, s.text FROM zv_segments_fts f
     JOIN zv_transcript_segments s ON s.rowid = f.rowid JOIN zv_meetings m ON m.id = s.meeting_id
     WHERE f.zv_segments_fts MATCH ? AND m.org_id = ? ORDER BY f.rank LIMIT ${MOST_SEGMENTS}`,
  ).all(match, getActiveOrgId())
  const meetings = new Map<string, { title: string; said: string[] }>()
  for (const { id, title, speaker, text } of segments) {
    const meeting = meetings.get(id) ?? { title, said: [] }
    meetings.set(id, meeting)
    if (meeting.said.length < PER_MEETING) meeting.said.push(speaker ? `${speaker}: ${text}` : text)
  }
  return [...meetings].slice(0, limit).map(([docId, { title, said }], place) => {
    const text = said.join(PASSAGE_GAP).slice(0, PASSAGE_TEXT_CAP)
    const snippet = snippetFor(text, query)
    return { docId, title: title || 'Untitled meeting', docType: 'meeting', snippet, text, score: scoreOfPlace(place) }
  })
}
