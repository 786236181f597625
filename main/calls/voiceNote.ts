import type { voiceNote } from '../../bridge/families/voiceNote.ts'
import { processMeetingEnd } from '../ai/features/meetingEnd.ts'
import { enqueueLiveChunk } from '../meetings/liveSpeech.ts'
import { getTranscriptionProvider, setTranscriptionProvider, transcriptionProviderState } from '../meetings/provider.ts'
import { extractActionsFromTranscript, processTranscript } from '../meetings/rewrite.ts'
import { samplesOf, transcribeAudio } from '../meetings/speech.ts'
import { prepareRecording } from '../meetings/speechModels.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof voiceNote> = {
  transcribe: (input) => transcribeAudio({ ...input }),
  transcribeLive: (samples) => enqueueLiveChunk(samplesOf(samples) ?? new Float32Array()),
  process: ({ transcript, mode }) => processTranscript(String(transcript ?? ''), mode),
  extractActions: ({ transcript }) => extractActionsFromTranscript(String(transcript ?? '')),
  processMeetingEnd: (input) => processMeetingEnd({ ...input }),
  getProvider: getTranscriptionProvider,
  getProviderState: transcriptionProviderState,
  setProvider: setTranscriptionProvider,
  preloadLocal: prepareRecording,
}
