// The steps of documents whose editors were left: whoever looks at another tab and comes back can still undo. They are kept with the
// document as it was left, and are given back only while nobody has changed it since: a step back would take their changes along.

/** As many as there are tabs. */
const MOST_KEPT = 12

interface Kept<Memory> {
  memory: Memory
  weight: number
}

export class KeptSteps<Memory> {
  readonly #kept = new Map<string, Kept<Memory>>()
  readonly #mostWeight: number

  /** `mostWeight`: of all that is kept, in whatever unit `keep` is told. The oldest go first. */
  constructor(mostWeight = Number.POSITIVE_INFINITY) {
    this.#mostWeight = mostWeight
  }

  /** Null when there is no step: what was kept before is out of date then. */
  keep(documentId: string, memory: Memory | null, weight = 0): void {
    this.#kept.delete(documentId)
    if (memory === null || weight > this.#mostWeight) return
    this.#kept.set(documentId, { memory, weight })
    let sum = [...this.#kept.values()].reduce((all, one) => all + one.weight, 0)
    for (const [id, oldest] of this.#kept) {
      if (this.#kept.size <= MOST_KEPT && sum <= this.#mostWeight) break
      this.#kept.delete(id)
      sum -= oldest.weight
    }
  }
  /** They stay here until the editor that asked is on the screen and calls `take`: one that is only drawn may be drawn anew. */
  recall(documentId: string, isUnchanged: (memory: Memory) => boolean): Memory | undefined {
    const kept = this.#kept.get(documentId)
    return kept && isUnchanged(kept.memory) ? kept.memory : undefined
  }
  take(documentId: string): void {
    this.#kept.delete(documentId)
  }
}
