import type { agentBrowser } from '../../bridge/families/agentBrowser.ts'
import { stopAgentRun } from '../web/agent/runs.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof agentBrowser> = { stopRun: stopAgentRun }
