// The agent's current run towards a goal: what it has done so far, and what waits for the user.
import type { AgentStatus } from '../../../../shared/assistant/agent.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export interface AgentActionOutcome {
  kind: string
  ok: boolean
  message: string
  createdId: string | null
  /** Not done, but left to the user. */
  waits?: true
}
export interface AgentStepRecord {
  /** From 0. */
  round: number
  narration: string
  outcomes: readonly AgentActionOutcome[]
  /** The kinds of the actions that wait for the user. */
  deferred: readonly string[]
  status: AgentStatus
  blocker: string | null
}

interface WorkspaceAgentState {
  running: boolean
  /** The run ends as soon as its request and the action under way have ended. */
  stopping: boolean
  goal: string
  steps: readonly AgentStepRecord[]
  finalStatus: AgentStatus | null
  finalBlocker: string | null
  pendingApprovals: readonly ChatProposal[]
  start(goal: string): void
  pushStep(step: AgentStepRecord): void
  finish(status: AgentStatus, blocker: string | null, pendingApprovals: readonly ChatProposal[]): void
  stop(): void
  reset(): void
}

const empty = { steps: [], finalStatus: null, finalBlocker: null, pendingApprovals: [], stopping: false }

export const useWorkspaceAgentStore = createWindowStore<WorkspaceAgentState>((set, get) => ({
  ...empty,
  running: false,
  goal: '',
  start: (goal) => set({ ...empty, running: true, goal }),
  pushStep: (step) => set(({ steps }) => ({ steps: [...steps, step] })),
  finish: (finalStatus, finalBlocker, pendingApprovals) =>
    set({ running: false, stopping: false, finalStatus, finalBlocker, pendingApprovals }),
  stop() {
    set({ stopping: true })
    api.agent.stop(get().goal).catch((error: unknown) => console.warn('[agent] its request could not be ended', error))
  },
  reset: () => set({ ...empty, running: false, goal: '' }),
}))
