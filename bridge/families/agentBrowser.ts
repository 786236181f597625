// Ending a browser agent's run.
import { call, type Page, string } from '../family.ts'

export const agentBrowser = {
  stopRun: call<(runId: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly agentBrowser: Page<typeof agentBrowser>
  }
}
