// biome-ignore-all lint/style/noNonNullAssertion: indexes stay below `size`, which never passes the arrays' length
const SAME = 1e-9

/** A queue of search states: the least estimate first, of equal ones the state that has come furthest. */
export class Heap {
  size = 0
  /** Of the entry taken last. */
  cost = 0
  private capacity = 1024
  private f = new Float64Array(this.capacity)
  private g = new Float64Array(this.capacity)
  private state = new Int32Array(this.capacity)

  push(f: number, g: number, state: number): void {
    if (this.size === this.capacity) this.grow()
    let at = this.size++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (!this.before(f, g, this.f[parent]!, this.g[parent]!)) break
      this.copy(parent, at)
      at = parent
    }
    this.f[at] = f
    this.g[at] = g
    this.state[at] = state
  }

  /** The state at the top, or -1; its cost is in `cost`. */
  pop(): number {
    if (this.size === 0) return -1
    const top = this.state[0]!
    this.cost = this.g[0]!
    const last = --this.size
    const f = this.f[last]!
    const g = this.g[last]!
    const state = this.state[last]!
    let at = 0
    for (;;) {
      let child = 2 * at + 1
      if (child >= last) break
      const right = child + 1
      if (right < last && this.before(this.f[right]!, this.g[right]!, this.f[child]!, this.g[child]!)) child = right
      if (!this.before(this.f[child]!, this.g[child]!, f, g)) break
      this.copy(child, at)
      at = child
    }
    this.f[at] = f
    this.g[at] = g
    this.state[at] = state
    return top
  }

  private before(f1: number, g1: number, f2: number, g2: number): boolean {
    const by = f1 - f2
    return by < -SAME || (by <= SAME && g1 > g2)
  }

  private copy(from: number, to: number): void {
    this.f[to] = this.f[from]!
    this.g[to] = this.g[from]!
    this.state[to] = this.state[from]!
  }

  private grow(): void {
    this.capacity *= 2
    const f = new Float64Array(this.capacity)
    const g = new Float64Array(this.capacity)
    const state = new Int32Array(this.capacity)
    f.set(this.f)
    g.set(this.g)
    state.set(this.state)
    this.f = f
    this.g = g
    this.state = state
  }
}
