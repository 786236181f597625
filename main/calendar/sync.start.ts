import { syncAll } from './sync.ts'

const FIRST_MS = 20_000
const EVERY_MS = 900_000
let timer: NodeJS.Timeout | null = null

/** Once soon after the start, then every quarter of an hour. Returns what ends it. */
export function startCalendarSync(): () => void {
  const run = async () => {
    try {
      await syncAll()
    } catch (error) {
      console.error('[calendar] the sync failed:', error)
    }
    if (timer) timer = setTimeout(run, EVERY_MS).unref()
  }
  timer ??= setTimeout(run, FIRST_MS).unref()
  return () => {
    if (timer) clearTimeout(timer)
    timer = null
  }
}
