// The kept recordings of a meeting as a transcript. All of it happens on this device.
import { meetingLinkFor, parseMeetingLink } from '../../../../shared/meetings/link.ts'
import {
  type MeetingBrief,
  type MeetingRecord,
  type SegmentDraft,
  type TranscriptSegment,
  transcriptText,
} from '../../../../shared/meetings/records.ts'
import type { Result } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { transcribeRecording } from '../audio/transcribe.ts'
import { itemsOf, matchSegments } from './model.ts'

export interface Retranscribed {
  segments: TranscriptSegment[]
  transcript: string
  summary: string | null
  record: MeetingBrief | null
}

export async function transcribeTakes(meeting: MeetingRecord, tell: (progress: string) => void): Promise<Result<Retranscribed>> {
  tell('Loading the saved audio…')
  const takes = await api.meetings.loadAudioTakes(meeting.id)
  if (!takes.length) return { ok: false, error: 'There is no saved audio for this meeting.' }
  const before = await api.meetings.segments(meeting.id)
  const accounts = new Map(before.map(({ speakerName, speakerAccountId }) => [speakerName, speakerAccountId]))
  const drafts: SegmentDraft[] = []
  for (const [at, { speaker, offsetMs, mimeType, bytes }] of takes.entries()) {
    tell(`Transcribing on-device — ${speaker} (${at + 1} of ${takes.length})…`)
    const heard = await transcribeRecording(bytes, mimeType, { forceLocal: true })
    if (!heard.ok) return heard
    const whole = { startMs: 0, endMs: (heard.durationSec ?? 0) * 1000, text: heard.transcript, confidence: null }
    for (const { startMs, endMs, text, confidence } of heard.segments ?? [whole]) {
      if (!text.trim()) continue
      const times = { startMs: startMs + offsetMs, endMs: endMs + offsetMs }
      drafts.push({ speakerAccountId: accounts.get(speaker) ?? null, speakerName: speaker, ...times, text: text.trim(), confidence })
    }
  }
  if (!drafts.length) return { ok: false, error: 'No words were heard in the saved audio.' }
  const segments = await api.meetings.saveSegments(
    meeting.id,
    drafts.sort((a, b) => a.startMs - b.startMs),
  )
  const matches = matchSegments(before, segments)
  await moveLinks(meeting.id, matches)
  const transcript = transcriptText(segments)
  tell('Summarising…')
  const summary = await api.voiceNote.process({ transcript, mode: 'summary' }).catch(() => null)
  return { ok: true, segments, transcript, summary: summary?.ok ? summary.text : null, record: moveBrief(meeting.record, matches) }
}

type Matches = ReadonlyMap<string, TranscriptSegment>

/** Every line has a new id: what points at an old one follows it. */
function moveBrief(record: MeetingBrief | null, matches: Matches): MeetingBrief | null {
  if (!record) return null
  const spans = record.spans.map((span): MeetingBrief['spans'][number] => {
    if (span.tier !== 'heard') return span
    const found = span.segmentId ? matches.get(span.segmentId) : undefined
    return found ? { ...span, segmentId: found.id, startMs: found.startMs } : { ...span, tier: 'inferred', segmentId: null, startMs: null }
  })
  return { ...record, spans }
}

async function moveLinks(meetingId: string, matches: Matches): Promise<void> {
  const { items, updateFields } = useWorkItemStore.getState()
  for (const { id, sourceUrl } of itemsOf(items, meetingId)) {
    const old = parseMeetingLink(sourceUrl)?.segmentId
    if (old) await updateFields(id, { sourceUrl: meetingLinkFor(meetingId, matches.get(old)?.id) }).catch(() => null)
  }
}
