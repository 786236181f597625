// Meetings for the other areas of the window: recordings as text, and the way to a meeting's record.
export { recordingConsentLine } from './audio/consentLine.ts'
export { endStream, openMicrophone } from './audio/microphone.ts'
export { MeetingAudioRecorder, type RecordedTrack } from './audio/recorder.ts'
export { transcribeRecording } from './audio/transcribe.ts'
export { openMeetingRecord, useMeetingsStore } from './meetingsStore.ts'
export { bySection } from './record/model.ts'
export { LiveRecording } from './run/liveRecording.ts'
export { useWrapupStore } from './run/wrapup.ts'
