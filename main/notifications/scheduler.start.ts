import { sweepSignals } from '../workItems/signals.ts'
import { runSweepOnce, SWEEP_INTERVAL_MS } from './sweep.ts'

let timer: NodeJS.Timeout | null = null

function sweep(): void {
  // Node stays in the zone in which it began. Told that this may be another one, it looks anew: whoever travels wakes the computer elsewhere.
  if (process.env.TZ === undefined) delete process.env.TZ
  try {
    runSweepOnce()
  } catch (error) {
    console.error('[notifications] the sweep failed:', error)
  }
}

/** On the full and the half minute of the clock, since meetings begin there. */
function waitForNext(): void {
  timer = setTimeout(
    () => {
      waitForNext()
      sweep()
    },
    SWEEP_INTERVAL_MS - (Date.now() % SWEEP_INTERVAL_MS),
  ).unref()
}

/** One sweep at once, then every half minute. Returns what ends it. */
export function startNotificationScheduler(): () => void {
  if (!timer) {
    waitForNext()
    sweepSignals()
    sweep()
  }
  return () => {
    if (timer) clearTimeout(timer)
    timer = null
  }
}
