// The browsing runs under way: which page each drives, what its user has said meanwhile, and whether it was stopped.
import { type Guest, platform, type Remove } from '../../platform/contract.ts'

const MOST_REMARKS = 8
const MOST_REMARK = 2000

export interface AgentRun {
  readonly id: string
  readonly wcId: number
  /** Ends waits and requests under way the moment the run is stopped. */
  readonly stop: AbortController
  /** Operations on the page so far. */
  steps: number
  remarks: string[]
  /** Hosts of this computer or its network that the user has named, with their port: behind another one stands something else. */
  readonly named: Set<string>
  /** This computer or its network has sent the page that is shown. */
  isInside: boolean
  /** Boxes that the site has shown since the last round. */
  boxes: string[]
  waiter: ((answer: ConsentAnswer) => void) | null
  release: Remove
}
export interface ConsentAnswer {
  granted: boolean
  remember: boolean
}

const runs = new Map<string, AgentRun>()

export const findRun = (id: string): AgentRun | undefined => runs.get(id)
export const isAgentDriven = (wcId: number): boolean => [...runs.values()].some((run) => run.wcId === wcId && !run.stop.signal.aborted)

export function createAgentRun(guest: Guest): AgentRun {
  for (const run of runs.values()) if (run.wcId === guest.id) stopAgentRun(run.id)
  const run: AgentRun = {
    id: crypto.randomUUID(),
    wcId: guest.id,
    stop: new AbortController(),
    steps: 0,
    remarks: [],
    named: new Set(),
    isInside: false,
    boxes: [],
    waiter: null,
    release: () => {},
  }
  const removals = [
    guest.dismissBoxes((what, text) => run.boxes.push(what === 'files' ? 'a choice of files, which is the user’s' : text.slice(0, 300))),
    guest.onSender((isInside) => {
      run.isInside = isInside
    }),
    // Nobody could answer any more.
    guest.onGone(() => answerConsent(run.id, { granted: false, remember: false })),
  ]
  run.release = () => {
    for (const remove of removals) remove()
  }
  runs.set(run.id, run)
  return run
}

export function endAgentRun(run: AgentRun): void {
  run.release()
  runs.delete(run.id)
}

export function steerAgentRun(id: string, text: string): boolean {
  const run = runs.get(id)
  const remark = text.trim().slice(0, MOST_REMARK)
  if (!run || run.stop.signal.aborted || !remark) return false
  run.remarks = [...run.remarks, remark].slice(-MOST_REMARKS)
  return true
}

export function answerConsent(id: string, answer: ConsentAnswer): boolean {
  const run = runs.get(id)
  const waiter = run?.waiter
  if (!run || !waiter) return false
  run.waiter = null
  waiter(answer)
  return true
}

export function stopAgentRun(id: string): boolean {
  const run = runs.get(id)
  if (!run) return false
  run.stop.abort()
  answerConsent(id, { granted: false, remember: false })
  return true
}

/** Ends at once when the run is stopped. */
export function waitInRun({ stop: { signal } }: AgentRun, ms: number): Promise<void> {
  return new Promise((done) => {
    if (signal.aborted) return done()
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      done()
    }
    const timer = setTimeout(end, ms)
    signal.addEventListener('abort', end)
  })
}

export const guestOfRun = ({ wcId }: AgentRun): Guest | null => {
  const guest = platform().guests.get(wcId)
  return guest && !guest.gone ? guest : null
}
