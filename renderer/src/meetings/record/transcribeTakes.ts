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
import { loadTakes } from './loadTakes.ts'
import { itemsOf, matchSegments } from './model.ts'

/** Who spoke, by the name in the recording. */
export type AccountsByName = ReadonlyMap<string, string | null>
export interface Heard {
  segments: TranscriptSegment[]
  transcript: string
  durationSec: number
  record: MeetingBrief | null
}
export interface Retranscribed {
  segments: TranscriptSegment[]
  transcript: string
  summary: string | null
  record: MeetingBrief | null
}

/** Without words it is an empty transcript. */
export async function hearTakes(
  meeting: Pick<MeetingRecord, 'id' | 'record'>,
  tell: (progress: string) => void,
  known: AccountsByName = new Map(),
): Promise<Result<Heard> & { speaker?: string }> {
  const { files } = await api.meetings.audioInfo(meeting.id)
  const before = await api.meetings.segments(meeting.id)
  const accounts = new Map([...known, ...before.map(({ speakerName, speakerAccountId }) => [speakerName, speakerAccountId] as const)])
  let lengthMs = 0
  const drafts: SegmentDraft[] = []
  let count = 0
  for await (const { speaker, offsetMs, mimeType, bytes } of loadTakes(meeting.id)) {
    count++
    tell(`Transcribing on-device — ${speaker} (${count} of ${Math.max(count, files)})…`)
    const heard = await transcribeRecording(bytes, mimeType, { forceLocal: true })
    if (!heard.ok) return { ...heard, speaker }
    lengthMs = Math.max(lengthMs, offsetMs + (heard.durationSec ?? 0) * 1000)
    const whole = { startMs: 0, endMs: (heard.durationSec ?? 0) * 1000, text: heard.transcript, confidence: null }
    for (const { startMs, endMs, text, confidence } of heard.segments ?? [whole]) {
      if (!text.trim()) continue
      const times = { startMs: startMs + offsetMs, endMs: endMs + offsetMs }
      drafts.push({ speakerAccountId: accounts.get(speaker) ?? null, speakerName: speaker, ...times, text: text.trim(), confidence })
    }
  }
  if (!count) return { ok: false, error: 'There is no saved audio for this meeting.' }
  const durationSec = Math.round(lengthMs / 1000)
  if (!drafts.length) return { ok: true, segments: [], transcript: '', durationSec, record: meeting.record }
  const segments = await api.meetings.saveSegments(
    meeting.id,
    drafts.sort((a, b) => a.startMs - b.startMs),
  )
  const matches = matchSegments(before, segments)
  await moveLinks(meeting.id, matches)
  return { ok: true, segments, transcript: transcriptText(segments), durationSec, record: moveBrief(meeting.record, matches) }
}

export async function transcribeTakes(meeting: MeetingRecord, tell: (progress: string) => void): Promise<Result<Retranscribed>> {
  tell('Loading the saved audio…')
  const heard = await hearTakes(meeting, tell)
  if (!heard.ok) return heard
  const { segments, transcript, record } = heard
  if (!segments.length) return { ok: false, error: 'No words were heard in the saved audio.' }
  tell('Summarising…')
  const summary = await api.voiceNote.process({ transcript, mode: 'summary' }).catch(() => null)
  return { ok: true, segments, transcript, summary: summary?.ok ? summary.text : null, record }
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
