import { keepInterruptedAudio, sweepMeetingAudio } from './audio.ts'

export async function sweepRecordings(): Promise<void> {
  await keepInterruptedAudio()
  await sweepMeetingAudio()
}
