// One thing after another; what somebody waits for goes before what runs in the background.
interface Waiting {
  run: () => Promise<void>
  isBackground: boolean
}

export class TaskLine {
  #waiting: Waiting[] = []
  #isRunning = false

  add<T>(task: () => Promise<T>, isBackground = false): Promise<T> {
    return new Promise<T>((done, fail) => {
      // A rejection goes to the caller through fail, so the promise awaited in #drain still
      // fulfils and the next task gets its turn.
      const run = () => task().then(done, fail)
      // The first background task marks the place: questions stay in order among themselves; -1
      // means the end.
      const behind = isBackground ? -1 : this.#waiting.findIndex((other) => other.isBackground)
      this.#waiting.splice(behind < 0 ? this.#waiting.length : behind, 0, { run, isBackground })
      void this.#drain()
    })
  }

  async #drain(): Promise<void> {
    if (this.#isRunning) return
    this.#isRunning = true
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) await next.run()
    this.#isRunning = false
  }
}
