// What the user was in when the window went away in the middle of it, so that the next start can offer the way back.
import { isObject } from '../../../../shared/records/common.ts'
import { forgetStored, readStored, writeStored } from '../storeKit/stored.ts'

const KEY = 'zv.calls.last'
/** Held while somebody talks: another window that starts meanwhile must not offer what goes on here. */
const LOCK = 'zv.calls.talking'
const SAY_EVERY_MS = 20_000
/** Later the others have gone home. */
const LONGEST_AWAY_MS = 15 * 60_000

let isGoing = false
// Before the talk itself hears of it and ends.
globalThis.addEventListener?.(
  'pagehide',
  () => {
    isGoing = true
  },
  { capture: true },
)

/** Stands as long as the talk does, and outlives the window. */
export class TalkNote<About extends object> {
  #about: About
  readonly #clock = setInterval(() => this.#say(), SAY_EVERY_MS)
  #release = () => {}

  constructor(about: About) {
    this.#about = about
    const over = new Promise<void>((done) => {
      this.#release = done
    })
    void navigator.locks?.request(LOCK, { mode: 'shared' }, () => over)
    this.#say()
  }
  #say(): void {
    writeStored(KEY, { at: Date.now(), about: this.#about })
  }
  change(change: Partial<About>): void {
    this.#about = { ...this.#about, ...change }
    this.#say()
  }
  /** Ended by somebody, so nobody wants to come back. */
  end(): void {
    clearInterval(this.#clock)
    this.#release()
    if (!isGoing) forgetStored(KEY)
  }
}

export interface LastTalk {
  about: Record<string, unknown>
  /** Somebody may still be there. */
  isRecent: boolean
}
/** It stands until `forgetLastTalk`, or the next talk. */
export async function readLastTalk(): Promise<LastTalk | null> {
  const { held = [] } = (await navigator.locks?.query()) ?? {}
  if (held.some(({ name }) => name === LOCK)) return null
  const note = readStored(KEY)
  if (!isObject(note) || !isObject(note.about)) return null
  return { about: note.about, isRecent: Date.now() - Number(note.at) < LONGEST_AWAY_MS }
}
export const forgetLastTalk = (): void => forgetStored(KEY)
