// For what must be with the service before the next step: a request while a pass runs is answered at once, long before it is done.
import { isSyncing, syncWorkspaceOnce } from './pass.ts'

const LOOK_EVERY_MS = 50
const LONGEST_WAIT_MS = 60_000

async function rest(): Promise<void> {
  const until = Date.now() + LONGEST_WAIT_MS
  while (isSyncing() && Date.now() < until) await new Promise((done) => setTimeout(done, LOOK_EVERY_MS))
}

/** Everything that was there at the call has been sent, as far as the service takes it. */
export async function syncWholeWorkspace(): Promise<void> {
  await rest()
  await syncWorkspaceOnce()
  await rest()
}
