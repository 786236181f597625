// A recording goes to disk while it is made: a crash in the middle of a meeting costs the last seconds, and nothing is left to carry
// over at its end.
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { MeetingAudioRecorder } from '../audio/recorder.ts'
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
/** Longer than what counts as no recording at all. */
const FIRST_KEPT_MS = 3000
const running = new Set<LiveRecording>()
// One save at a time, or two of them would make two meetings.
onFlush(() => Promise.all([...running].map((recording) => recording.keepSoFar())))

export class LiveRecording {
  readonly recorder = new MeetingAudioRecorder()
  readonly #options: RecordingOptions
  #meeting: { id: string; title: string } | null = null
  #saving: Promise<unknown> = Promise.resolve()
  #stopped: Promise<KeptRecording | null> | null = null
  readonly #first = setTimeout(() => void this.keepSoFar(), FIRST_KEPT_MS)
  readonly #clock = setInterval(() => void this.keepSoFar(), KEEP_EVERY_MS)

  constructor(options: RecordingOptions) {
    this.#options = options
    running.add(this)
  }

  async #findMeeting(): Promise<{ id: string; title: string }> {
    const { create, update } = useMeetingsStore.getState()
    const { durationSec } = this.recorder
    if (this.#meeting && (await update(this.#meeting.id, { durationSec }))) return this.#meeting
    // Somebody may have deleted it meanwhile, and the sound with it; what is said now is still wanted.
    this.recorder.keepAnew()
    this.#meeting = await create({ ...(await this.#options.about()), durationSec })
    return this.#meeting
  }
  async #save(): Promise<void> {
    if (!this.recorder.durationSec) return
    const { id } = await this.#findMeeting()
    // After a time without the core there may be much of it, so each voice goes by itself.
    for (const { part, kept } of await this.recorder.readNew()) {
      await api.meetings.addAudioParts(id, [{ ...part, speaker: this.#options.nameOf(part.speaker) }])
      kept()
    }
  }

  keepSoFar(): Promise<unknown> {
    if (this.#stopped) return this.#stopped.catch(() => null)
    this.#saving = this.#saving
      .then(() => this.#save())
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
    clearTimeout(this.#first)
    clearInterval(this.#clock)
    const stopped = this.recorder.stop()
    await this.#saving
    await stopped
    const { durationSec } = this.recorder
    const isWorthIt = durationSec > 0 && durationSec >= leastSec
    if (isWorthIt || this.#meeting) {
      await this.#save()
      if (this.#meeting) await api.meetings.finishAudio(this.#meeting.id)
    }
    running.delete(this)
    return isWorthIt && this.#meeting ? { meetingId: this.#meeting.id, title: this.#meeting.title, durationSec } : null
  }
}
