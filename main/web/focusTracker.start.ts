import { installFocusTracker } from '../localApps/frontProgram.ts'
import { platform } from '../platform/contract.ts'

export function startFocusTracker(): void {
  platform().life.onQuit(installFocusTracker())
}
