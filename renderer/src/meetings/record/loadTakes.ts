// The kept sound of a meeting, one voice after another: an hour of several is too much for one message.
import type { AudioTake } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'

export async function* loadTakes(meetingId: string): AsyncGenerator<AudioTake> {
  for (let at = 0; ; at++) {
    const [take] = await api.meetings.loadAudioTakes(meetingId, at)
    if (!take) return
    yield take
  }
}
