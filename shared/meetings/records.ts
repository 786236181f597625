// Meetings as both processes know them: the record with its Brief, the transcript's lines, and the kept sound.
import { isObject, parseJson, type Result } from '../records/common.ts'

export type BriefTier = 'yours' | 'heard' | 'inferred'
export interface BriefSpan {
  /** "yours": the attendee's own notes; "heard": drawn from one line of the transcript; "inferred": the model's reading. */
  tier: BriefTier
  text: string
  segmentId: string | null
  startMs: number | null
  section: string | null
}
export interface MeetingBrief {
  spans: BriefSpan[]
  generatedAt: number
}
export interface MeetingRecord {
  id: string
  title: string
  transcript: string
  summary: string
  actionItems: string[]
  durationSec: number | null
  record: MeetingBrief | null
  deskNodeId: string | null
  seriesId: string | null
  blockId: string | null
  createdAt: number
  updatedAt: number
}
export type MeetingDraft = Partial<
  Pick<MeetingRecord, 'title' | 'transcript' | 'summary' | 'actionItems' | 'durationSec' | 'seriesId' | 'blockId' | 'createdAt'>
>
/** For texts and lists null means "as it is"; for the others it clears. */
export interface MeetingPatch extends Partial<Pick<MeetingRecord, 'durationSec' | 'record' | 'deskNodeId'>> {
  title?: string | null
  transcript?: string | null
  summary?: string | null
  actionItems?: string[] | null
}

export interface TranscriptSegment {
  id: string
  meetingId: string
  /** null for the local user and for unknown speakers. */
  speakerAccountId: string | null
  speakerName: string
  startMs: number
  endMs: number
  text: string
  /** From 0 to 1, or null where the engine gives none. */
  confidence: number | null
}
export type SegmentDraft = Omit<TranscriptSegment, 'id' | 'meetingId'>
export interface SegmentHit extends Omit<TranscriptSegment, 'id' | 'confidence'> {
  segmentId: string
  meetingTitle: string
  /** Lower is better. */
  rank: number
}

export interface AudioTake {
  speaker: string
  /** Its start on the clock of the recording. */
  offsetMs: number
  mimeType: string
  bytes: Uint8Array
}
/** What has come since the part before it, of a recording that goes on: a crash costs the last seconds alone. */
export interface AudioPart extends AudioTake {
  /** Of the take it belongs to. */
  number: number
  /** Of the take until now. */
  lengthMs: number
  /** How many bytes of the take come before it: sent twice, it stands there once. */
  at: number
}
export interface AudioInfo {
  present: boolean
  files: number
  bytes: number
  kept: boolean
  path: string
}
/** Days that recordings are kept. */
export const AUDIO_RETENTION = ['0', '7', '30', '90', 'keep'] as const
export type AudioRetention = (typeof AUDIO_RETENTION)[number]

export interface CarriedItem {
  id: string
  title: string
  state: string
  intentClass: string | null
  dueAt: string | null
}
export interface MeetingPrep {
  agenda: string | null
  lastMeeting: { id: string; title: string; createdAt: number } | null
  carried: CarriedItem[]
  attendees: { invitee: string; items: CarriedItem[] }[]
}
export interface MeetingPrepInput {
  seriesId?: string | null
  excludeMeetingId?: string | null
  agenda?: string | null
  invitees?: string[]
}
export interface SeriesPrefs {
  briefs: boolean
  shareBriefs: boolean
  followBriefs: boolean | null
}
export type SpanAnswer = Result<{ spans: unknown[] }>
export type CommitmentAnswer = Result<{ commitments: unknown[] }>

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null)

/** The stored Brief; null for anything that has no list of spans. */
export function parseBrief(stored: unknown): MeetingBrief | null {
  const value = parseJson(stored)
  if (!isObject(value) || !Array.isArray(value.spans)) return null
  const spans = value.spans.flatMap((span): BriefSpan[] => {
    if (!isObject(span) || typeof span.text !== 'string') return []
    const segmentId = textOrNull(span.segmentId)
    const tier = span.tier === 'yours' || (span.tier === 'heard' && segmentId) ? span.tier : 'inferred'
    return [
      {
        tier,
        text: span.text,
        segmentId,
        startMs: typeof span.startMs === 'number' ? span.startMs : null,
        section: textOrNull(span.section),
      },
    ]
  })
  return { spans, generatedAt: Number(value.generatedAt) || 0 }
}

/** 61,499 ms is "1:01": whole seconds, rounded down. */
export function formatElapsed(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** A transcript as one text, a line a segment. */
export const transcriptText = (segments: readonly Pick<TranscriptSegment, 'startMs' | 'speakerName' | 'text'>[]): string =>
  segments.map(({ startMs, speakerName, text }) => `[${formatElapsed(startMs)}] ${speakerName.trim() || 'Speaker'}: ${text}`).join('\n')
