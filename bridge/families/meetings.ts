// Meetings: records, transcripts, recordings.
import type { AccessAfter } from '../../shared/meetings/access.ts'
import type {
  AudioInfo,
  AudioPart,
  AudioRetention,
  AudioTake,
  CommitmentAnswer,
  MeetingDraft,
  MeetingPatch,
  MeetingPrep,
  MeetingPrepInput,
  MeetingRecord,
  SegmentDraft,
  SegmentHit,
  SeriesPrefs,
  SpanAnswer,
  TranscriptSegment,
} from '../../shared/meetings/records.ts'
import type { Result } from '../../shared/records/common.ts'
import { any, boolean, call, number, object, optional, type Page, string } from '../family.ts'

type SaidLine = Pick<TranscriptSegment, 'id' | 'startMs' | 'speakerName' | 'text'>
interface AboutMeeting {
  title: string
  notes: string
}

export const meetings = {
  list: call<() => MeetingRecord[]>(null),
  get: call<(id: string) => MeetingRecord | null>([string]),
  create: call<(draft: MeetingDraft) => MeetingRecord>([object]),
  /** Replaces all lines of the meeting. */
  saveSegments: call<(meetingId: string, segments: readonly SegmentDraft[]) => TranscriptSegment[]>([string, any], { large: true }),
  segments: call<(meetingId: string) => TranscriptSegment[]>([string]),
  searchSegments: call<(query: string, limit?: number) => SegmentHit[]>([string, optional(number)]),
  prep: call<(input: MeetingPrepInput) => MeetingPrep>([object]),
  getSeriesPrefs: call<(seriesId: string) => SeriesPrefs>([string]),
  setSeriesPrefs: call<(seriesId: string, patch: Partial<SeriesPrefs>) => SeriesPrefs>([string, object]),
  saveAudioTakes: call<(meetingId: string, takes: readonly AudioTake[]) => { ok: true; path: string }>([string, any], { large: true }),
  addAudioParts: call<(meetingId: string, parts: readonly AudioPart[]) => void>([string, any], { large: true }),
  /** Nothing comes any more: what was added is the recording. */
  finishAudio: call<(meetingId: string) => void>([string]),
  audioInfo: call<(meetingId: string) => AudioInfo>([string]),
  /** All of them, or only the one at this place: an hour of several voices is too much for one message. */
  loadAudioTakes: call<(meetingId: string, at?: number) => AudioTake[]>([string, optional(number)]),
  keepAudio: call<(meetingId: string, keep: boolean) => boolean>([string, boolean]),
  revealAudio: call<(meetingId: string) => boolean>([string]),
  getAudioRetention: call<() => AudioRetention>(null),
  setAudioRetention: call<(mode: AudioRetention) => void>([string]),
  export: call<(meetingId: string, format: 'markdown' | 'json') => Result<{ path: string }>>([string, any]),
  extractCommitments: call<
    (
      input: AboutMeeting & {
        segments: readonly (SaidLine & Pick<TranscriptSegment, 'speakerAccountId'>)[]
        roster: readonly { accountId: string; name: string }[]
        /** Absent: it has just ended. */
        startedAt?: number
      },
    ) => CommitmentAnswer
  >([object], { channel: 'ai:extractCommitments' }),
  enhanceRecord: call<(input: AboutMeeting & { segments: readonly SaidLine[]; sections: readonly string[] }) => SpanAnswer>([object], {
    channel: 'ai:enhanceRecord',
  }),
  update: call<(id: string, patch: MeetingPatch) => MeetingRecord | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  /** What the guests of a meeting lose when it is over. */
  accessToWithdraw: call<() => AccessAfter[]>(null),
  rememberAccess: call<(access: AccessAfter) => void>([object]),
  forgetAccess: call<(access: AccessAfter) => void>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly meetings: Page<typeof meetings>
  }
}
