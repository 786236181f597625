// Speech to text.
import type { ChatProposal } from '../../shared/assistant/types.ts'
import type {
  LiveText,
  MeetingEndAnswer,
  ProviderAnswer,
  ProviderState,
  RewriteAnswer,
  RewriteMode,
  TranscriptionProvider,
  TranscriptionRequest,
  TranscriptionResult,
} from '../../shared/meetings/transcription.ts'
import type { Result } from '../../shared/records/common.ts'
import { call, object, type Page, string } from '../family.ts'

export const voiceNote = {
  transcribe: call<(input: TranscriptionRequest) => TranscriptionResult>([object], { channel: 'ai:transcribeAudio', large: true }),
  process: call<(input: { transcript: string; mode: RewriteMode }) => RewriteAnswer>([object], { channel: 'ai:processTranscript' }),
  extractActions: call<
    (input: {
      transcript: string
    }) => { ok: true; proposals: ChatProposal[] } | { ok: false; error: string; reason: 'no_key' | 'api' | 'parse' }
  >([object], { channel: 'ai:extractActionsFromTranscript' }),
  processMeetingEnd: call<(input: { transcript: string; meetingTitle?: string }) => MeetingEndAnswer>([object], {
    channel: 'ai:processMeetingEnd',
  }),
  getProvider: call<() => TranscriptionProvider>(null, { channel: 'voice:getProvider' }),
  preloadLocal: call<() => Result>(null, { channel: 'voice:preloadLocal' }),
  /** One block of 16 kHz sound. */
  transcribeLive: call<(samples: Float32Array) => LiveText>(null, { channel: 'voice:transcribeLive', large: true }),
  getProviderState: call<() => ProviderState>(null, { channel: 'voice:getProviderState' }),
  setProvider: call<(provider: string) => ProviderAnswer>([string], { channel: 'voice:setProvider' }),
}

declare module '../api.ts' {
  interface Api {
    readonly voiceNote: Page<typeof voiceNote>
  }
}
