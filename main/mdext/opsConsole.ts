// Whether the operations console answers. The page may not ask it itself: it speaks plain http.
import type { OpsConsoleState } from '../../bridge/families/opsConsole.ts'

const ADDRESS = 'http://127.0.0.1:8765'
const PATIENCE_MS = 4000

export async function probeOpsConsole(address = ADDRESS): Promise<OpsConsoleState> {
  try {
    const answer = await fetch(`${address}/api/notify/status`, { signal: AbortSignal.timeout(PATIENCE_MS) })
    await answer.body?.cancel()
    return { address, reason: answer.ok ? null : `The console answered with HTTP ${answer.status}.` }
  } catch {
    return { address, reason: `Nothing is listening at ${address}.` }
  }
}
