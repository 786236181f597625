// The steps that can be undone. Bodies share all that did not change, so that they are kept as they are.
import { sameBody } from '../../lib/documentSaver/sameBody.ts'

export interface HistoryOptions {
  limit?: number
  /** Like changes that follow each other faster are one step. */
  coalesceMs?: number
}

export class DiagramHistory<State> {
  past: State[] = []
  future: State[] = []
  readonly limit: number
  readonly coalesceMs: number
  #lastKey: string | undefined
  #lastAt = 0
  readonly #isSame: (a: State, b: State) => boolean

  constructor({ limit = 200, coalesceMs = 700 }: HistoryOptions = {}, isSame: (a: State, b: State) => boolean = sameBody) {
    this.limit = limit
    this.coalesceMs = coalesceMs
    this.#isSame = isSame
  }

  get canUndo(): boolean {
    return this.past.length > 0
  }
  get canRedo(): boolean {
    return this.future.length > 0
  }

  /** Takes the state before a change; true when that is a step of its own. */
  record(state: State, key?: string, now = Date.now()): boolean {
    this.future = []
    if (key && key === this.#lastKey && now - this.#lastAt < this.coalesceMs) {
      this.#lastAt = now
      return false
    }
    const last = this.past.at(-1)
    if (last !== undefined && this.#isSame(last, state)) return false
    this.past = [...this.past, state].slice(-this.limit)
    this.#lastKey = key
    this.#lastAt = now
    return true
  }

  #travel(from: State[], to: State[], current: State): State | undefined {
    const state = from.pop()
    if (state === undefined) return undefined
    to.push(current)
    this.#lastKey = undefined
    return state
  }
  undo(current: State): State | undefined {
    return this.#travel(this.past, this.future, current)
  }
  redo(current: State): State | undefined {
    return this.#travel(this.future, this.past, current)
  }
  clear(): void {
    this.past = []
    this.future = []
    this.#lastKey = undefined
  }
}
