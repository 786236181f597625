// The agent that pursues a goal in rounds: the core asks the model, the window carries out what it says.
import type { AgentStepInput, AgentStepResult, AgentVerdict } from '../../shared/assistant/agent.ts'
import { call, nullable, object, type Page, string } from '../family.ts'

export const agent = {
  step: call<(input: AgentStepInput | null) => AgentStepResult>([nullable(object)]),
  /** `applied`: a line for each action that was carried out. */
  verify: call<(run: { goal: string; applied: string }) => AgentVerdict>([object]),
  /** Ends the request of the run with this goal. */
  stop: call<(goal: string) => void>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly agent: Page<typeof agent>
  }
}
