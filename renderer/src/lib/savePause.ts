// When typed words are stored: at a pause, and after three seconds at the latest. Whoever writes on without a pause loses no more than
// that when the power fails. Everything that saves what is typed asks this one.
import { useRef } from 'react'

export const PAUSE_MS = 600
export const LONGEST_UNSAVED_MS = 3000

export class SavePause {
  readonly #run: () => unknown
  readonly #pause: number
  #timer: ReturnType<typeof setTimeout> | undefined
  #since: number | null = null

  constructor(run: () => unknown, pause = PAUSE_MS) {
    this.#run = run
    this.#pause = pause
  }

  /** Something was typed. */
  readonly touch = (pause = this.#pause): void => {
    clearTimeout(this.#timer)
    this.#since ??= Date.now()
    const left = this.#since + LONGEST_UNSAVED_MS - Date.now()
    this.#timer = setTimeout(this.#end, Math.max(0, Math.min(pause, left)))
  }

  /** It has been saved, or is not to be. */
  readonly clear = (): void => {
    clearTimeout(this.#timer)
    this.#since = null
  }

  readonly #end = (): void => {
    this.clear()
    this.#run()
  }
}

/** For a component; the function of its newest drawing runs. */
export function useSavePause(run: () => unknown, pause?: number): SavePause {
  const newest = useRef(run)
  newest.current = run
  const kept = useRef<SavePause | null>(null)
  kept.current ??= new SavePause(() => newest.current(), pause)
  return kept.current
}
