// Other parts of the window may hold a free hour for the user. The newest grid on the screen shows it; the one before takes over when that goes.
export interface ProposalRequest {
  inMin?: number
  durationMin?: number
  reason?: string
  autoBookInMin?: number
}
export interface Proposal {
  reason: string
  autoBookAtMs: number
}
type Open = (startMs: number, durationMin: number, proposal: Proposal) => void

const grids: Open[] = []

function propose({ inMin = 60, durationMin = 30, autoBookInMin = 20, reason }: ProposalRequest = {}): void {
  const now = Date.now()
  const minutes = `${autoBookInMin} ${autoBookInMin === 1 ? 'minute' : 'minutes'}`
  grids.at(-1)?.(now + inMin * 60_000, durationMin, {
    reason: reason ?? `Ombrix held this for you. Change anything, or leave it — it books itself in ${minutes}.`,
    autoBookAtMs: now + autoBookInMin * 60_000,
  })
}

export function takeProposals(open: Open): () => void {
  grids.push(open)
  Object.assign(globalThis, { __ombrixProposeBlock: propose })
  return () => {
    grids.splice(grids.indexOf(open), 1)
    if (!grids.length) Reflect.deleteProperty(globalThis, '__ombrixProposeBlock')
  }
}
