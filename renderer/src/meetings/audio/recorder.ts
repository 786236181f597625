// Records a meeting, each speaker by themselves, so that the transcript knows who said what.
import { withLength } from '../../../../shared/meetings/webmLength.ts'

export interface RecordedTrack {
  speaker: string
  bytes: Uint8Array
  mimeType: string
  /** Its start on the clock of the recording. */
  offsetMs: number
  durationSec: number
}

const SLICE_MS = 1000
/** Decoding a longer piece takes more memory than a computer may have to spare. */
const PIECE_MS = 600_000

class Piece {
  readonly #recorder: MediaRecorder
  readonly #chunks: Blob[] = []
  readonly #startedAt = Date.now()
  #stoppedAt: number | null = null
  readonly #stopped: Promise<void>

  constructor(stream: MediaStream) {
    this.#recorder = new MediaRecorder(stream)
    this.#recorder.ondataavailable = ({ data }) => data.size > 0 && this.#chunks.push(data)
    this.#stopped = new Promise((done) => {
      this.#recorder.onstop = () => {
        this.#stoppedAt = Date.now()
        done()
      }
    })
    this.#recorder.start(SLICE_MS)
  }
  stop(): Promise<void> {
    if (this.#recorder.state !== 'inactive') this.#recorder.stop()
    return this.#stopped
  }
  /** What there is so far; null before the first sound. */
  async read(speaker: string, clockStart: number): Promise<RecordedTrack | null> {
    if (!this.#chunks.length) return null
    const ms = Math.max(0, (this.#stoppedAt ?? Date.now()) - this.#startedAt)
    return {
      speaker,
      bytes: withLength(new Uint8Array(await new Blob(this.#chunks).arrayBuffer()), ms),
      mimeType: this.#recorder.mimeType || 'audio/webm',
      offsetMs: this.#startedAt - clockStart,
      durationSec: Math.round(ms / 1000),
    }
  }
}

interface Tap {
  stream: MediaStream
  pieces: Piece[]
  running: boolean
}

export class MeetingAudioRecorder {
  readonly startedAt = Date.now()
  readonly #taps = new Map<string, Tap>()
  readonly #turn = setInterval(() => this.#renew(), PIECE_MS)

  /** Takes a speaker in, once. A stream without sound is none. */
  tap(speaker: string, stream: MediaStream): void {
    const tracks = stream.getAudioTracks()
    if (!tracks.length || this.#taps.has(speaker)) return
    const sound = new MediaStream(tracks)
    this.#taps.set(speaker, { stream: sound, pieces: [new Piece(sound)], running: true })
  }
  /** What the speaker said until now stays in the recording. */
  untap(speaker: string): void {
    const tap = this.#taps.get(speaker)
    if (!tap?.running) return
    tap.running = false
    void tap.pieces.at(-1)?.stop()
  }
  #renew(): void {
    for (const tap of this.#taps.values()) {
      const last = tap.pieces.at(-1)
      if (!tap.running || !tap.stream.active) continue
      // The new one first, so that no word falls between them.
      tap.pieces.push(new Piece(tap.stream))
      void last?.stop()
    }
  }
  async soFar(): Promise<RecordedTrack[]> {
    const read = [...this.#taps].flatMap(([speaker, { pieces }]) => pieces.map((piece) => piece.read(speaker, this.startedAt)))
    return (await Promise.all(read)).filter((track) => track !== null)
  }
  async stop(): Promise<RecordedTrack[]> {
    clearInterval(this.#turn)
    await Promise.all([...this.#taps.values()].flatMap(({ pieces }) => pieces.map((piece) => piece.stop())))
    return this.soFar()
  }
}
