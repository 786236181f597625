// A stream that has fallen silent is given up: nobody should wait minutes for a dead line.

export const SILENCE_MS = 60_000

export class Patience {
  readonly #control = new AbortController()
  readonly #ms: number
  #timer: NodeJS.Timeout | undefined
  /** Ends with the caller's signal, and after a long silence. */
  readonly signal: AbortSignal
  constructor(caller: AbortSignal | undefined, ms = SILENCE_MS) {
    this.#ms = ms
    this.signal = caller ? AbortSignal.any([caller, this.#control.signal]) : this.#control.signal
    this.heard()
  }
  readonly heard = (): void => {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#control.abort(), this.#ms).unref()
  }
  end(): void {
    clearTimeout(this.#timer)
  }
  /** In place of the fault that giving up has caused. */
  faultOf(fault: unknown): unknown {
    return this.#control.signal.aborted ? new Error('The AI provider has stopped answering. Ask again in a moment.') : fault
  }
}
