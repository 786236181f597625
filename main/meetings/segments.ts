// The lines of transcripts: who said what, and when.
import type { SegmentHit, TranscriptSegment } from '../../shared/meetings/records.ts'
import { newId } from '../../shared/newId.ts'
import { isObject } from '../../shared/records/common.ts'
import { getActiveOrgId } from '../db/session.ts'
import { inTransaction, sql } from '../db/statements.ts'
import { ftsQuery } from '../knowledge/chunks/index.ts'

export function listTranscriptSegments(meetingId: string): TranscriptSegment[] {
  return sql<[string], TranscriptSegment>(
    `SELECT id, meeting_id AS meetingId, speaker_account_id AS speakerAccountId, speaker_name AS speakerName, start_ms AS startMs,
     end_ms AS endMs, text, confidence FROM zv_transcript_segments WHERE meeting_id = ? ORDER BY start_ms, rowid`,
  ).all(meetingId)
}

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null)
const wholeMs = (value: unknown) => Math.max(0, Math.round(Number(value) || 0))

/** They are made from the recording: each save replaces them all. */
export function saveTranscriptSegments(meetingId: string, given: unknown): TranscriptSegment[] {
  const segments = (Array.isArray(given) ? given : []).filter(isObject)
  inTransaction(() => {
    sql('DELETE FROM zv_transcript_segments WHERE meeting_id = ?').run(meetingId)
    const insert = sql(
      `INSERT INTO zv_transcript_segments (id, meeting_id, speaker_account_id, speaker_name, start_ms, end_ms, text, confidence, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    const now = Date.now()
    for (const { speakerAccountId, speakerName, startMs, endMs, text, confidence } of segments) {
      insert.run(
        newId(),
        meetingId,
        textOrNull(speakerAccountId),
        textOrNull(speakerName) ?? '',
        wholeMs(startMs),
        wholeMs(endMs),
        textOrNull(text) ?? '',
        typeof confidence === 'number' ? confidence : null,
        now,
      )
    }
  })
  return listTranscriptSegments(meetingId)
}

const MOST_ROWS = 120

/** The best lines of all meetings of the active organisation, a few of each. */
export function searchMeetingSegments(query: string, limit = 12, perMeeting = 4): SegmentHit[] {
  const match = ftsQuery(query)
  if (!match) return []
  const rows = sql<[string, string], SegmentHit>(
    `SELECT s.id AS segmentId, s.meeting_id AS meetingId, m.title AS meetingTitle, s.speaker_account_id AS speakerAccountId,
     s.speaker_name AS speakerName, s.start_ms AS startMs, s.end_ms AS endMs, s.text, bm25(zv_segments_fts) AS rank
     FROM zv_segments_fts JOIN zv_transcript_segments s ON s.rowid = zv_segments_fts.rowid JOIN zv_meetings m ON m.id = s.meeting_id
     WHERE zv_segments_fts MATCH ? AND m.org_id = ? ORDER BY rank LIMIT ${MOST_ROWS}`,
  ).all(match, getActiveOrgId())
  const kept = new Map<string, number>()
  return rows
    .filter(({ meetingId }) => {
      const count = (kept.get(meetingId) ?? 0) + 1
      kept.set(meetingId, count)
      return count <= perMeeting
    })
    .slice(0, limit)
}
