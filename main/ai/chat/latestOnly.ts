// For values that replace each other: the first goes out at once, then the latest after each pause.

export function latestOnly<T>(pauseMs: number, send: (value: T) => void): { push(value: T): void; end(): void } {
  let waiting: { value: T } | null = null
  let timer: NodeJS.Timeout | null = null
  function next(): void {
    timer = null
    if (!waiting) return
    const { value } = waiting
    waiting = null
    timer = setTimeout(next, pauseMs)
    send(value)
  }
  return {
    push(value) {
      waiting = { value }
      if (!timer) next()
    },
    /** What still waits is not sent any more. */
    end() {
      if (timer) clearTimeout(timer)
      timer = null
      waiting = null
    },
  }
}
