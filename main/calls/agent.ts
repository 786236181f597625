import type { agent } from '../../bridge/families/agent.ts'
import { readAgentStep, runAgentStep, stopAgentRun, verifyAgentGoal } from '../ai/agent/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof agent> = {
  step(input) {
    return runAgentStep(readAgentStep(input))
  },
  verify({ goal, applied }) {
    return verifyAgentGoal({ goal: String(goal ?? ''), applied: String(applied ?? '') })
  },
  stop: stopAgentRun,
}
