// The steps of one open document that can be undone. Bodies share all that did not change, so that they are kept as they are.
export interface HistoryOptions<Step> {
  limit?: number
  /** Changes of one run, such as the letters of a name, are one step as long as they follow each other within this time. */
  pause?: number
  /** For steps that are taken before it is known whether anything changes. */
  isSame?: (a: Step, b: Step) => boolean
}

/** Until when a run goes on. A name is one step however long somebody thinks about its next letter. */
export const endOfRun = (run: string, now: number, pause: number): number =>
  run.startsWith('naming ') ? Number.POSITIVE_INFINITY : now + pause

export class EditHistory<Step> {
  #past: Step[] = []
  #future: Step[] = []
  #run: { id: string; until: number } | null = null
  readonly #limit: number
  readonly #pause: number
  readonly #isSame: (a: Step, b: Step) => boolean

  constructor({ limit = 200, pause = 1000, isSame = Object.is }: HistoryOptions<Step> = {}) {
    this.#limit = limit
    this.#pause = pause
    this.#isSame = isSame
  }

  get canUndo(): boolean {
    return this.#past.length > 0
  }
  get canRedo(): boolean {
    return this.#future.length > 0
  }

  /** Takes the state before a change. */
  record(step: Step, run?: string, now = Date.now()): void {
    const goesOn = run !== undefined && this.#run?.id === run && now < this.#run.until
    const last = this.#past.at(-1)
    if (!goesOn && !(last !== undefined && this.#isSame(last, step))) this.#past = [...this.#past, step].slice(-this.#limit)
    this.#run = run === undefined ? null : { id: run, until: endOfRun(run, now, this.#pause) }
    this.#future = []
  }
  /** Takes the newest step back out, as if it had never begun. */
  drop(): Step | undefined {
    this.#run = null
    return this.#past.pop()
  }
  endRun(): void {
    this.#run = null
  }
  /** Somebody else's change is put into every step, so that undo takes back only what was done here. */
  takeIn(change: (step: Step) => Step): void {
    this.#past = this.#past.map(change)
    this.#future = this.#future.map(change)
  }

  #travel(from: Step[], to: Step[], current: Step): Step | undefined {
    const step = from.pop()
    if (step === undefined) return undefined
    to.push(current)
    this.#run = null
    return step
  }
  undo(current: Step): Step | undefined {
    return this.#travel(this.#past, this.#future, current)
  }
  redo(current: Step): Step | undefined {
    return this.#travel(this.#future, this.#past, current)
  }
}
