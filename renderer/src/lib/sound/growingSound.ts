// What is being recorded goes to the disk every few seconds. Whoever has kept the whole elsewhere forgets it here.
import { newId } from '../../../../shared/newId.ts'
import { api } from '../api/index.ts'

const EVERY_MS = 5000
/** All that this window has begun. */
export const recordedHere = new Set<string>()

export class GrowingSound {
  readonly #id = newId()
  readonly #startedAt = Date.now()
  readonly #slices: readonly Blob[]
  readonly #mimeType: string
  readonly #widgetId: string | null
  #clock: ReturnType<typeof setInterval> | undefined
  #last: Promise<unknown> = Promise.resolve()
  /** How many slices are on the disk, and how long they are. */
  #written = { slices: 0, bytes: 0 }

  /** `slices` grows while the recording goes on. */
  constructor(slices: readonly Blob[], mimeType: string, widgetId: string | null = null) {
    this.#slices = slices
    this.#mimeType = mimeType
    this.#widgetId = widgetId
    recordedHere.add(this.#id)
    this.#run()
  }

  #run(): void {
    clearInterval(this.#clock)
    this.#clock = setInterval(() => void this.#inTurn(() => this.#grow()), EVERY_MS)
  }
  #inTurn(work: () => Promise<unknown>): Promise<unknown> {
    this.#last = this.#last.then(work).catch((fault: unknown) => console.warn('[recordings] a recording is not on the disk:', fault))
    return this.#last
  }
  async #grow(): Promise<void> {
    const { slices, bytes: at } = this.#written
    const until = this.#slices.length
    if (until === slices) return
    const bytes = new Uint8Array(await new Blob(this.#slices.slice(slices, until)).arrayBuffer())
    const lengthMs = Date.now() - this.#startedAt
    await api.recordings.grow({ id: this.#id, widgetId: this.#widgetId, mimeType: this.#mimeType, lengthMs, at, bytes })
    this.#written = { slices: until, bytes: at + bytes.length }
  }

  /** The recording has ended; what is on the disk stays there until it is forgotten. */
  stop(): void {
    clearInterval(this.#clock)
    this.#clock = undefined
  }
  /** All of it so far is kept elsewhere, or not wanted. A recording that goes on is written anew. */
  async forget(): Promise<void> {
    if (this.#clock !== undefined) this.#run()
    await this.#inTurn(async () => {
      this.#written = { slices: 0, bytes: 0 }
      await api.recordings.forget(this.#id)
    })
  }
}
