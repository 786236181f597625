// A recording that is on disk before anything else is tried with it, and nearly all of it while it still goes on: a crash in the middle
// of a meeting costs the last seconds.
import type { AudioTake } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { MeetingAudioRecorder, type RecordedTrack } from '../audio/recorder.ts'
import { useMeetingsStore } from '../meetingsStore.ts'

interface About {
  title: string
  seriesId?: string | null
  blockId?: string | null
}
export interface RecordingOptions {
  /** Asked when the meeting is made, since its title may come later than the first word. */
  about(): About | Promise<About>
  /** The display name of a speaker's key. */
  nameOf(speaker: string): string
}
export interface KeptRecording {
  meetingId: string
  title: string
  durationSec: number
}

const KEEP_EVERY_MS = 15_000
const running = new Set<LiveRecording>()
// One save at a time, or two of them would make two meetings.
onFlush(() => Promise.all([...running].map((recording) => recording.keepSoFar())))

const lengthOf = (tracks: readonly RecordedTrack[]): number =>
  Math.max(0, ...tracks.map(({ offsetMs, durationSec }) => Math.round(offsetMs / 1000) + durationSec))

export class LiveRecording {
  readonly recorder = new MeetingAudioRecorder()
  readonly #options: RecordingOptions
  #meeting: { id: string; title: string } | null = null
  #saving: Promise<unknown> = Promise.resolve()
  #stopped: Promise<KeptRecording | null> | null = null
  readonly #clock = setInterval(() => void this.keepSoFar(), KEEP_EVERY_MS)

  constructor(options: RecordingOptions) {
    this.#options = options
    running.add(this)
  }

  async #findMeeting(durationSec: number): Promise<{ id: string; title: string }> {
    const { create, update } = useMeetingsStore.getState()
    // Somebody may have deleted it meanwhile; what is said now is still wanted.
    const isThere = this.#meeting !== null && (await update(this.#meeting.id, { durationSec })) !== null
    if (!isThere || !this.#meeting) this.#meeting = await create({ ...(await this.#options.about()), durationSec })
    return this.#meeting
  }
  #takeOf({ speaker, offsetMs, mimeType, bytes }: RecordedTrack): AudioTake {
    return { speaker: this.#options.nameOf(speaker), offsetMs, mimeType, bytes }
  }

  keepSoFar(): Promise<unknown> {
    if (this.#stopped) return this.#stopped.catch(() => null)
    const save = async () => {
      const fresh = await this.recorder.readNew()
      if (!fresh.length) return
      const { id } = await this.#findMeeting(lengthOf(fresh.map(({ part }) => part)))
      await api.meetings.addAudioParts(
        id,
        fresh.map(({ part }) => ({ ...this.#takeOf(part), number: part.number, lengthMs: part.lengthMs })),
      )
      for (const { kept } of fresh) kept()
    }
    this.#saving = this.#saving
      .then(save)
      .catch((fault: unknown) => console.warn('[meetings] the recording so far could not be saved:', fault))
    return this.#saving
  }

  /** Ends the recording; null when nothing was heard for at least `leastSec`. When saving fails, asking again tries again. */
  finish(leastSec = 0): Promise<KeptRecording | null> {
    this.#stopped ??= this.#finish(leastSec).catch((fault: unknown) => {
      this.#stopped = null
      throw fault
    })
    return this.#stopped
  }
  async #finish(leastSec: number): Promise<KeptRecording | null> {
    // The recorder at once: nobody is heard any more while an earlier save goes on.
    clearInterval(this.#clock)
    const read = this.recorder.stop()
    await this.#saving
    const tracks = await read
    const durationSec = lengthOf(tracks)
    const isWorthIt = tracks.length > 0 && durationSec >= leastSec
    if (isWorthIt || this.#meeting) {
      const { id } = await this.#findMeeting(durationSec)
      await api.meetings.saveAudioTakes(
        id,
        tracks.map((track) => this.#takeOf(track)),
      )
    }
    running.delete(this)
    return isWorthIt && this.#meeting ? { meetingId: this.#meeting.id, title: this.#meeting.title, durationSec } : null
  }
}
