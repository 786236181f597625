// Long work on the core's thread lets others have their turn.
import { setImmediate as nextTurn } from 'node:timers/promises'

const SLICE_MS = 20

/** Await the returned function between two steps: it waits only when the time is up. */
export function takeBreath(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < SLICE_MS) return
    await nextTurn()
    since = performance.now()
  }
}
