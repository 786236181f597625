// Records a meeting, each speaker by themselves, so that the transcript knows who said what.
import type { AudioPart } from '../../../../shared/meetings/records.ts'

/** What one speaker has said since it was last kept, by the speaker's key. */
export interface FreshPart {
  part: AudioPart
  /** It is on disk now. */
  kept(): void
}

const SLICE_MS = 1000
/** Nobody hears the difference in a voice, and an hour of it is 20 MB instead of 55. */
const SPEECH_BITS = 48_000
/** Decoding a longer piece takes more memory than a computer may have to spare. */
const PIECE_MS = 600_000
const LIVE_RATE = 16_000
const LIVE_BUFFER = 4096
/** Words show at most two seconds after they were spoken, and the model takes its part of that. */
const LIVE_SECONDS = 1.25

class Piece {
  readonly #recorder: MediaRecorder
  readonly #chunks: Blob[] = []
  readonly #startedAt = Date.now()
  #stoppedAt: number | null = null
  readonly #stopped: Promise<void>
  readonly #number: number
  /** How many chunks are kept elsewhere already. */
  #kept = 0

  constructor(stream: MediaStream, number: number) {
    this.#number = number
    this.#recorder = new MediaRecorder(stream, { audioBitsPerSecond: SPEECH_BITS })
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
  get #lengthMs(): number {
    return Math.max(0, (this.#stoppedAt ?? Date.now()) - this.#startedAt)
  }
  /** On the recording's clock; 0 without any sound. */
  endMs(clockStart: number): number {
    return this.#chunks.length ? this.#startedAt - clockStart + this.#lengthMs : 0
  }
  async readNew(speaker: string, clockStart: number): Promise<FreshPart | null> {
    const until = this.#chunks.length
    if (until === this.#kept) return null
    const before = this.#chunks.slice(0, this.#kept)
    const part: AudioPart = {
      speaker,
      mimeType: this.#recorder.mimeType || 'audio/webm',
      offsetMs: this.#startedAt - clockStart,
      number: this.#number,
      lengthMs: this.#lengthMs,
      at: before.reduce((sum, { size }) => sum + size, 0),
      bytes: new Uint8Array(await new Blob(this.#chunks.slice(this.#kept, until)).arrayBuffer()),
    }
    return { part, kept: () => (this.#kept = until) }
  }
  keepAnew(): void {
    this.#kept = 0
  }
}

type TakeBlock = (speaker: string, samples: Float32Array) => void

/** What a speaker says right now, in short blocks for words that show at once. */
class LiveBlocks {
  readonly #source: MediaStreamAudioSourceNode
  readonly #processor: ScriptProcessorNode
  #gathered: Float32Array[] = []
  #length = 0

  /** The context runs at the rate that speech models hear, so the browser does the resampling. */
  constructor(context: AudioContext, stream: MediaStream, take: (samples: Float32Array) => void) {
    this.#source = context.createMediaStreamSource(stream)
    this.#processor = context.createScriptProcessor(LIVE_BUFFER, 1, 1)
    this.#processor.onaudioprocess = ({ inputBuffer }) => {
      this.#gathered.push(inputBuffer.getChannelData(0).slice())
      this.#length += inputBuffer.length
      if (this.#length < LIVE_SECONDS * context.sampleRate) return
      const block = new Float32Array(this.#length)
      let at = 0
      for (const piece of this.#gathered) {
        block.set(piece, at)
        at += piece.length
      }
      this.#gathered = []
      this.#length = 0
      take(block)
    }
    // It runs only on the way to the loudspeakers; what it writes there is silence.
    this.#source.connect(this.#processor).connect(context.destination)
  }
  end(): void {
    this.#source.disconnect()
    this.#processor.disconnect()
    this.#processor.onaudioprocess = null
  }
}

interface Tap {
  live: LiveBlocks | null
  stream: MediaStream
  pieces: Piece[]
  running: boolean
}

export class MeetingAudioRecorder {
  readonly startedAt = Date.now()
  readonly #taps = new Map<string, Tap>()
  readonly #turn = setInterval(() => this.#renew(), PIECE_MS)
  #context: AudioContext | null = null
  #takeBlock: TakeBlock | null = null
  #isStopped = false
  #made = 0

  isTapped(speaker: string): boolean {
    return this.#taps.has(speaker)
  }

  /**
   * Takes a speaker in. With another microphone, or after a pause, a new piece begins; what was said before stays.
   * A stream without sound is none, and one that cannot be recorded is left out.
   */
  tap(speaker: string, stream: MediaStream): void {
    const tracks = stream.getAudioTracks()
    const known = this.#taps.get(speaker)
    const isSame = known?.running && known.stream.getAudioTracks().every((track) => tracks.includes(track))
    if (!tracks.length || isSame || this.#isStopped) return
    const sound = new MediaStream(tracks)
    try {
      const piece = new Piece(sound, this.#made++)
      if (known?.running) void known.pieces.at(-1)?.stop()
      if (known) this.#endLive(known)
      this.#taps.set(speaker, { stream: sound, pieces: [...(known?.pieces ?? []), piece], running: true, live: null })
    } catch (fault) {
      console.warn('[meetings] a speaker cannot be recorded:', fault)
    }
    this.#followLive()
  }

  /** Gives everybody's words in short blocks of 16 kHz until `disableLive`. */
  enableLive(take: TakeBlock): void {
    this.#takeBlock = take
    this.#followLive()
  }
  disableLive(): void {
    this.#takeBlock = null
    for (const tap of this.#taps.values()) this.#endLive(tap)
    void this.#context?.close().catch(() => {})
    this.#context = null
  }
  #endLive(tap: Tap): void {
    tap.live?.end()
    tap.live = null
  }
  #followLive(): void {
    if (!this.#takeBlock) return
    for (const [speaker, tap] of this.#taps) {
      if (!tap.running || tap.live) continue
      try {
        this.#context ??= new AudioContext({ sampleRate: LIVE_RATE })
        void this.#context.resume()
        tap.live = new LiveBlocks(this.#context, tap.stream, (samples) => this.#takeBlock?.(speaker, samples))
      } catch (fault) {
        console.warn('[meetings] no live words of a speaker:', fault)
      }
    }
  }

  /** What the speaker said until now stays in the recording. */
  untap(speaker: string): void {
    const tap = this.#taps.get(speaker)
    if (!tap?.running) return
    tap.running = false
    this.#endLive(tap)
    void tap.pieces.at(-1)?.stop()
  }
  #renew(): void {
    for (const tap of this.#taps.values()) {
      const last = tap.pieces.at(-1)
      if (!tap.running || !tap.stream.active) continue
      // The new one first, so that no word falls between them.
      tap.pieces.push(new Piece(tap.stream, this.#made++))
      void last?.stop()
    }
  }
  get #pieces(): Piece[] {
    return [...this.#taps.values()].flatMap(({ pieces }) => pieces)
  }
  /** 0 while nothing was heard. */
  get durationSec(): number {
    return Math.round(Math.max(0, ...this.#pieces.map((piece) => piece.endMs(this.startedAt))) / 1000)
  }
  /** What has been said since this was last kept. */
  async readNew(): Promise<FreshPart[]> {
    const all = [...this.#taps].flatMap(([speaker, { pieces }]) => pieces.map((piece) => piece.readNew(speaker, this.startedAt)))
    return (await Promise.all(all)).filter((part) => part !== null)
  }
  /** What was kept is gone: `readNew` gives everything once more. */
  keepAnew(): void {
    for (const piece of this.#pieces) piece.keepAnew()
  }
  async stop(): Promise<void> {
    this.#isStopped = true
    clearInterval(this.#turn)
    this.disableLive()
    await Promise.all(this.#pieces.map((piece) => piece.stop()))
  }
}
