import { sweepMeetingAudio } from './audio.ts'

export async function sweepRecordings(): Promise<void> {
  await sweepMeetingAudio()
}
