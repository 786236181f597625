import { SWEEP_MS, sweepMail } from './sweep.ts'

const FIRST_MS = 45_000
let timer: NodeJS.Timeout | null = null

/** Reads the connected mailbox from time to time. Returns what ends it. */
export function startMailSync(): () => void {
  const run = async () => {
    const wait = await sweepMail().catch((error) => {
      console.error('[mail] the sweep failed:', error)
      return SWEEP_MS
    })
    if (timer) timer = setTimeout(run, wait).unref()
  }
  timer ??= setTimeout(run, FIRST_MS).unref()
  return () => {
    if (timer) clearTimeout(timer)
    timer = null
  }
}
