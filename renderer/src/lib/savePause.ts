// When typed words are stored: at a short pause, and after half a second at the latest. Whoever writes on without a pause loses no more
// than that when the program is ended by force. Everything that saves what is typed asks this one.
import { useRef } from 'react'
import { noteUnsaved } from './unsaved.ts'

export const PAUSE_MS = 300
export const LONGEST_UNSAVED_MS = 500
/** Of a body so long that storing it takes its time, more may be lost: typing must not wait for its own saves. */
const RESTS_PER_SAVE = 2
const LONGEST_REST_MS = 2000

export interface SavePauseTimes {
  pause?: number | undefined
  longest?: number
}

/** For words that go into an open document first, whose own pause follows. */
export const IN_PAGE: SavePauseTimes = { pause: 200, longest: 200 }

export class SavePause {
  readonly #run: () => unknown
  readonly #pause: number
  readonly #longest: number
  #timer: ReturnType<typeof setTimeout> | undefined
  #since: number | null = null
  #restsUntil = 0

  /** `run` may answer with a promise that settles once all is stored: what takes long is then done less often. */
  constructor(run: () => unknown, { pause = PAUSE_MS, longest = LONGEST_UNSAVED_MS }: SavePauseTimes = {}) {
    this.#run = run
    this.#pause = pause
    this.#longest = longest
  }

  /** Something was typed. */
  readonly touch = (pause = this.#pause): void => {
    const now = Date.now()
    this.#since ??= now
    noteUnsaved(this, 'saving')
    this.#wait(Math.max(Math.min(pause, this.#since + this.#longest - now), this.#restsUntil - now))
  }

  /** It could not be stored, and nothing before then is worth a try. */
  readonly retry = (after: number): void => {
    this.#restsUntil = Date.now() + after
    noteUnsaved(this, 'waiting')
    this.#wait(after)
  }

  /** It has been saved, or is not to be. */
  readonly clear = (): void => {
    clearTimeout(this.#timer)
    this.#since = null
    noteUnsaved(this, null)
  }

  #wait(milliseconds: number): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.#end, Math.max(0, milliseconds))
  }

  readonly #end = async (): Promise<void> => {
    this.clear()
    const began = Date.now()
    await this.#run()
    const now = Date.now()
    this.#restsUntil = Math.max(this.#restsUntil, now + Math.min((now - began) * RESTS_PER_SAVE, LONGEST_REST_MS))
  }
}

/** For a component; the function of its newest drawing runs. */
export function useSavePause(run: () => unknown, times?: SavePauseTimes): SavePause {
  const newest = useRef(run)
  newest.current = run
  const kept = useRef<SavePause | null>(null)
  kept.current ??= new SavePause(() => newest.current(), times)
  return kept.current
}
