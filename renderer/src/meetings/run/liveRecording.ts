// A recording that is on disk before anything else is tried with it, also when the window closes in the middle of a sentence.
import type { AudioTake } from '../../../../shared/meetings/records.ts'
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

const running = new Set<LiveRecording>()
// One save at a time, or two of them would make two meetings.
onFlush(() => Promise.all([...running].map((recording) => recording.keepSoFar())))

export class LiveRecording {
  readonly recorder = new MeetingAudioRecorder()
  readonly #options: RecordingOptions
  #meeting: { id: string; title: string } | null = null
  #saving: Promise<unknown> = Promise.resolve()
  #stopped: Promise<KeptRecording | null> | null = null

  constructor(options: RecordingOptions) {
    this.#options = options
    running.add(this)
  }

  async #keep(takes: readonly AudioTake[], durationSec: number): Promise<KeptRecording> {
    const { create, update } = useMeetingsStore.getState()
    if (this.#meeting) await update(this.#meeting.id, { durationSec })
    else this.#meeting = await create({ ...(await this.#options.about()), durationSec })
    await api.meetings.saveAudioTakes(this.#meeting.id, takes)
    return { meetingId: this.#meeting.id, title: this.#meeting.title, durationSec }
  }
  async #read(read: () => Promise<Awaited<ReturnType<MeetingAudioRecorder['soFar']>>>): Promise<[AudioTake[], number]> {
    const tracks = await read()
    const takes = tracks.map(({ speaker, offsetMs, mimeType, bytes }) => ({
      speaker: this.#options.nameOf(speaker),
      ...{ offsetMs, mimeType, bytes },
    }))
    return [takes, Math.max(0, ...tracks.map(({ offsetMs, durationSec }) => Math.round(offsetMs / 1000) + durationSec))]
  }

  keepSoFar(): Promise<unknown> {
    if (this.#stopped) return this.#stopped.catch(() => null)
    const save = async () => {
      const [takes, durationSec] = await this.#read(() => this.recorder.soFar())
      if (takes.length) await this.#keep(takes, durationSec)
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
    const read = this.#read(() => this.recorder.stop())
    await this.#saving
    const [takes, durationSec] = await read
    const isWorthIt = takes.length > 0 && durationSec >= leastSec
    const kept = isWorthIt || this.#meeting ? await this.#keep(takes, durationSec) : null
    running.delete(this)
    return isWorthIt ? kept : null
  }
}
