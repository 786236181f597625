import type { flows } from '../../bridge/families/flows.ts'
import { runDueFlows, runFlow } from '../automation/flows/run.ts'
import { createFlow, deleteFlow, getFlow, listFlows, updateFlow } from '../automation/flows/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof flows> = {
  list: listFlows,
  get: getFlow,
  create: createFlow,
  update: updateFlow,
  delete: deleteFlow,
  run: runFlow,
  runDue: () => runDueFlows(),
}
