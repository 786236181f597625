// Keeps an earlier state of a desk some seconds after work on it has paused.
import { api } from '../api/index.ts'

export const SNAPSHOT_DEBOUNCE_MS = 6000
// One for each desk: leaving a desk must not cancel its own.
const timers = new Map<string, ReturnType<typeof setTimeout>>()

export function scheduleDeskSnapshot(deskId: string) {
  clearTimeout(timers.get(deskId))
  timers.set(
    deskId,
    setTimeout(() => {
      timers.delete(deskId)
      api.snapshots.create(deskId).catch((error: unknown) => console.warn('[desk] no snapshot was kept', error))
    }, SNAPSHOT_DEBOUNCE_MS),
  )
}
