// A streamed answer in the shape of a provider's own stream, for any work that produces one.
import type { AiMessage } from '../../../shared/ai/messages.ts'
import type { AiStream } from './types.ts'

export class LocalMessageStream implements AiStream {
  readonly #listeners: ((piece: string) => void)[] = []
  readonly #control = new AbortController()
  readonly #final: Promise<AiMessage>

  /** The work starts after the current step of its caller, so that listeners added right away miss nothing. */
  constructor(run: (signal: AbortSignal, onText: (piece: string) => void) => Promise<AiMessage>) {
    this.#final = Promise.resolve().then(() =>
      run(this.#control.signal, (piece) => {
        for (const listener of this.#listeners) listener(piece)
      }),
    )
    // Nobody may be waiting for the end.
    this.#final.catch(() => {})
  }

  on(event: 'text', listener: (piece: string) => void): this {
    if (event === 'text') this.#listeners.push(listener)
    return this
  }
  abort(): void {
    this.#control.abort()
  }
  finalMessage(): Promise<AiMessage> {
    return this.#final
  }
}
