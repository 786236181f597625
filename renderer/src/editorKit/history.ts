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

/** A step that stood beside `shown`, as it is beside `now`. */
export type CarryStep<Step> = (shown: Step, step: Step, now: Step) => Step

interface Kept<Step> {
  readonly step: Step
  /** What it stood beside when others changed the document: their changes are put into it once it is the next to be taken. */
  readonly beside?: Step
}

export class EditHistory<Step> {
  #past: Kept<Step>[] = []
  #future: Kept<Step>[] = []
  #carry: CarryStep<Step> = (_, step) => step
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
    if (!goesOn && !(last !== undefined && this.#isSame(last.step, step))) this.#past = [...this.#past, { step }].slice(-this.#limit)
    this.#run = run === undefined ? null : { id: run, until: endOfRun(run, now, this.#pause) }
    this.#future = []
  }
  /** Takes the newest step back out, as if it had never begun. */
  drop(): Step | undefined {
    this.#run = null
    return this.#takeLast(this.#past)
  }
  endRun(): void {
    this.#run = null
  }
  /** Others have made `now` of what was shown. Undo takes back only what was done here. */
  takeIn(shown: Step, now: Step, carry: CarryStep<Step>): void {
    this.#carry = carry
    for (const steps of [this.#past, this.#future]) this.#carryLast(steps, shown, now)
  }

  /** Only the last one: hundreds of steps of a large document would hold up whoever is typing. */
  #carryLast(steps: Kept<Step>[], shown: Step, now: Step): void {
    const last = steps.pop()
    if (!last) return
    const below = steps.pop()
    if (below) steps.push({ beside: last.step, ...below })
    steps.push({ step: this.#carry(shown, last.step, now) })
  }
  #takeLast(steps: Kept<Step>[]): Step | undefined {
    const last = steps.pop()
    const next = steps.at(-1)
    if (last && next?.beside !== undefined) this.#carryLast(steps, next.beside, last.step)
    return last?.step
  }

  #travel(from: Kept<Step>[], to: Kept<Step>[], current: Step): Step | undefined {
    const step = this.#takeLast(from)
    if (step === undefined) return undefined
    to.push({ step: current })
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
