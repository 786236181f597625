// Flows, reports and forms for the tools of outside agents. Their stores tell the windows of every change.
import type { Flow } from '../../../shared/automation/flows.ts'
import { runCalledFlow, runFlow } from '../../automation/flows/run.ts'
import { createFlow, getFlow as findFlow, listFlows, updateFlow } from '../../automation/flows/store.ts'
import { createForm, listForms } from '../../automation/forms/store.ts'
import { generateReport } from '../../automation/reports/generate.ts'
import { createReport, listReports } from '../../automation/reports/store.ts'
import { isOwn } from './own.ts'

export { createFlow, createForm, createReport, generateReport, listFlows, listForms, listReports, runCalledFlow, runFlow, updateFlow }

export const getFlow = (id: string): Flow | null => (isOwn('zv_flows', id) ? findFlow(id) : null)
