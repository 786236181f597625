// Starts flows by what happens in the workspace, and flows and reports by the clock.
import { setAutomationDispatcher } from '../db/automation.ts'
import { getDb } from '../db/database.ts'

export function followWorkspaceEvents(): void {
  setAutomationDispatcher(async (event) => {
    const { runFlowsForEvent } = await import('./flows/run.ts')
    await runFlowsForEvent(event)
  })
}

/** Many people have none. What runs them brings half of the assistant along, which would then stay in memory for nothing. */
const hasAny = (table: 'zv_flows' | 'zv_reports') => getDb().prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() !== undefined

/** Neither waits for the other. */
export function runDueAutomation(): void {
  if (hasAny('zv_flows'))
    import('./flows/run.ts').then(({ runDueFlows }) => runDueFlows()).catch((error) => console.error('[scheduler] flows:', error))
  if (hasAny('zv_reports'))
    import('./reports/generate.ts')
      .then(({ runDueReports }) => runDueReports())
      .catch((error) => console.error('[scheduler] reports:', error))
}
