import { sweepSignals } from '../workItems/signals.ts'
import { runSweepOnce, SWEEP_INTERVAL_MS } from './sweep.ts'

let timer: NodeJS.Timeout | null = null

function sweep(): void {
  try {
    runSweepOnce()
  } catch (error) {
    console.error('[notifications] the sweep failed:', error)
  }
}

/** One sweep at once, then every half minute. Returns what ends it. */
export function startNotificationScheduler(): () => void {
  if (!timer) {
    timer = setInterval(sweep, SWEEP_INTERVAL_MS)
    timer.unref()
    sweepSignals()
    sweep()
  }
  return () => {
    if (timer) clearInterval(timer)
    timer = null
  }
}
