import type { voiceNote } from '../../bridge/families/voiceNote.ts'
import {
  getTranscriptionProvider,
  preloadLocalWhisper,
  setTranscriptionProvider,
  transcriptionProviderState,
} from '../meetings/provider.ts'
import { extractActionsFromTranscript, processTranscript } from '../meetings/rewrite.ts'
import { transcribeAudio } from '../meetings/speech.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Omit<Handlers<typeof voiceNote>, 'processMeetingEnd' | 'transcribeLive'> = {
  transcribe: (input) => transcribeAudio({ ...input }),
  process: ({ transcript, mode }) => processTranscript(String(transcript ?? ''), mode),
  extractActions: ({ transcript }) => extractActionsFromTranscript(String(transcript ?? '')),
  getProvider: getTranscriptionProvider,
  getProviderState: transcriptionProviderState,
  setProvider: setTranscriptionProvider,
  preloadLocal: preloadLocalWhisper,
}
