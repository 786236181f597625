// Starts flows by what happens in the workspace, and flows and reports by the clock.
import { setAutomationDispatcher } from '../db/automation.ts'

export function followWorkspaceEvents(): void {
  setAutomationDispatcher(async (event) => {
    const { runFlowsForEvent } = await import('./flows/run.ts')
    await runFlowsForEvent(event)
  })
}

/** Neither waits for the other. */
export function runDueAutomation(): void {
  import('./flows/run.ts').then(({ runDueFlows }) => runDueFlows()).catch((error) => console.error('[scheduler] flows:', error))
  import('./reports/generate.ts')
    .then(({ runDueReports }) => runDueReports())
    .catch((error) => console.error('[scheduler] reports:', error))
}
