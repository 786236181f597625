// Which agents are at work, and what they propose until the user has decided on it.
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { isObject } from '../../../shared/records/common.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'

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

interface Waiting {
  proposals: readonly ChatProposal[]
  attribution?: AgentAttribution
}
/** An agent may have run while nobody was there: what it proposes still waits after the next start. */
const KEY = 'zv.agents.proposals'
const MOST_KEPT = 50

function readWaiting(): [id: string, waiting: Waiting][] {
  const stored = readStored(KEY)
  return isObject(stored) ? (Object.entries(stored) as [string, Waiting][]).filter(([, one]) => Array.isArray(one?.proposals)) : []
}
/** Read anew each time: another window has agents of its own. */
function keepWaiting(id: string, waiting?: Waiting) {
  const others = readWaiting().filter(([other]) => other !== id)
  writeStored(KEY, Object.fromEntries(waiting ? [...others, [id, waiting] as const].slice(-MOST_KEPT) : others))
}
const first = readWaiting()

const without = <T>(map: Readonly<Record<string, T>>, id: string) => Object.fromEntries(Object.entries(map).filter(([key]) => key !== id))

export const useAgentRunStore = createWindowStore<AgentRuns>((set, get) => ({
  running: {},
  proposals: Object.fromEntries(first.map(([id, { proposals }]) => [id, proposals])),
  attribution: Object.fromEntries(first.flatMap(([id, { attribution }]) => (attribution ? [[id, attribution]] : []))),
  setRunning: (id, on) => set(({ running }) => ({ running: on ? { ...running, [id]: true } : without(running, id) })),
  setProposals(id, proposals, attribution) {
    set((state) => ({
      proposals: { ...state.proposals, [id]: proposals },
      ...(attribution && { attribution: { ...state.attribution, [id]: attribution } }),
    }))
    keepWaiting(id, { proposals, attribution: get().attribution[id] })
  },
  clearProposals(id) {
    const { proposals, attribution } = get()
    if (!(id in proposals)) return
    set({ proposals: without(proposals, id), attribution: without(attribution, id) })
    keepWaiting(id)
  },
}))

Object.assign(globalThis, { __zvAgentRun: useAgentRunStore })
