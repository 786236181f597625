// Which agents are at work, and what they propose until the user has decided on it.
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

export interface AgentAttribution {
  invocationId: string
  agentSlug: string
}
interface AgentRuns {
  running: Readonly<Record<string, true>>
  proposals: Readonly<Record<string, readonly ChatProposal[]>>
  /** The recorded run that the proposals come from. */
  attribution: Readonly<Record<string, AgentAttribution>>
  setRunning(id: string, on: boolean): void
  setProposals(id: string, proposals: readonly ChatProposal[], attribution?: AgentAttribution): void
  clearProposals(id: string): void
}

const without = <T>(map: Readonly<Record<string, T>>, id: string) => Object.fromEntries(Object.entries(map).filter(([key]) => key !== id))

export const useAgentRunStore = createWindowStore<AgentRuns>((set, get) => ({
  running: {},
  proposals: {},
  attribution: {},
  setRunning: (id, on) => set(({ running }) => ({ running: on ? { ...running, [id]: true } : without(running, id) })),
  setProposals: (id, proposals, attribution) =>
    set((state) => ({
      proposals: { ...state.proposals, [id]: proposals },
      ...(attribution && { attribution: { ...state.attribution, [id]: attribution } }),
    })),
  clearProposals(id) {
    const { proposals, attribution } = get()
    if (id in proposals) set({ proposals: without(proposals, id), attribution: without(attribution, id) })
  },
}))

Object.assign(globalThis, { __zvAgentRun: useAgentRunStore })
