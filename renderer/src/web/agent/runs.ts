// The browsing runs of this window, made up from what the core tells of them.
import type { BrowserAgentEvent, BrowserAgentOutcome, RunCost } from '../../../../shared/browserAgent/events.ts'
import { type AgentFindings, hasFindings, normalizeFindings } from '../../../../shared/browserAgent/findings.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { deliverFindings, type RunDelivery } from './deliver.ts'
import { offeredPage } from './pages.ts'

export interface BrowserRunRecord {
  runId: string
  /** The page it works on; null until the start has answered. */
  wcId: number | null
  task: string
  outcome: 'running' | 'finished' | BrowserAgentOutcome
  summary: string
  pendingConsentHost: string | null
  pendingConsentRememberable: boolean
  /** The rest of "It wants to …". */
  pendingConsentWants: string
  events: BrowserAgentEvent[]
  cost: RunCost | null
  findings: AgentFindings | null
  delivery: RunDelivery
  show(): void
}
interface BrowserAgentRuns {
  runs: Readonly<Record<string, BrowserRunRecord>>
  /** null when no page is open to work on. */
  /** `wcId`: the page; without it, the one that was offered last. */
  start(input: { task: string; startUrl?: string; wcId?: number | null }): Promise<string | null>
  stop(runId: string): Promise<void>
  steer(runId: string, text: string): Promise<boolean>
  consent(runId: string, granted: boolean, remember: boolean): Promise<void>
  deliver(runId: string, deskId: string): Promise<void>
}

const newRecord = (runId: string, task: string): BrowserRunRecord => ({
  runId,
  wcId: null,
  task,
  outcome: 'running',
  summary: '',
  pendingConsentHost: null,
  pendingConsentRememberable: true,
  pendingConsentWants: '',
  events: [],
  cost: null,
  findings: null,
  delivery: { state: 'idle', message: '', destination: null },
  show: () => {},
})

export function foldEvent(known: BrowserRunRecord | undefined, event: BrowserAgentEvent): BrowserRunRecord {
  const before = known ?? newRecord(event.runId, event.kind === 'started' ? event.task : '')
  const run = { ...before, events: [...before.events, event] }
  if (event.kind === 'consent_required') {
    const { host, rememberable, wants } = event
    return { ...run, pendingConsentHost: host, pendingConsentRememberable: rememberable !== false, pendingConsentWants: wants ?? '' }
  }
  if (event.kind === 'acted') return { ...run, cost: event.cost ?? run.cost }
  if (event.kind !== 'finished') return run
  const findings = normalizeFindings(event.findings)
  return {
    ...run,
    outcome: event.outcome ?? 'finished',
    summary: event.summary ?? '',
    findings: hasFindings(findings) ? findings : null,
    pendingConsentHost: null,
    cost: event.cost ?? null,
  }
}

export const useBrowserAgentRuns = createWindowStore<BrowserAgentRuns>((set, get) => {
  const change = (runId: string, part: Partial<BrowserRunRecord>) => {
    const run = get().runs[runId]
    if (run) set({ runs: { ...get().runs, [runId]: { ...run, ...part } } })
  }
  api.browserAgent.onEvent((event) => {
    set({ runs: { ...get().runs, [event.runId]: foldEvent(get().runs[event.runId], event) } })
    const { activeRunId, setActiveRun } = useWebPanel.getState()
    if (event.kind === 'finished' && activeRunId === event.runId) setActiveRun(null)
  })
  return {
    runs: {},
    async start({ task, startUrl, wcId: given }) {
      const { wcId: last, setActiveRun } = useWebPanel.getState()
      const wcId = given ?? last
      if (wcId === null) return null
      const { runId } = await api.browserAgent.start({ wcId, task, ...(startUrl && { startUrl }) })
      // Its first events may have come before this answer.
      const known = get().runs[runId] ?? newRecord(runId, task)
      const show = offeredPage(wcId)?.show ?? known.show
      set({ runs: { ...get().runs, [runId]: { ...known, task, wcId, show } } })
      if (known.outcome === 'running') setActiveRun(runId)
      return runId
    },
    stop: async (runId) => void (await api.browserAgent.stop(runId)),
    async steer(runId, text) {
      const remark = text.trim()
      return remark !== '' && api.browserAgent.steer(runId, remark)
    },
    async consent(runId, granted, remember) {
      await api.browserAgent.consent(runId, granted, remember)
      change(runId, { pendingConsentHost: null })
    },
    async deliver(runId, deskId) {
      const run = get().runs[runId]
      if (!run?.findings) return
      await deliverFindings(run.findings, run.task, deskId, (delivery) => change(runId, { delivery }))
    },
  }
})
Object.assign(globalThis, { __zvBrowserAgent: useBrowserAgentRuns })

/** The last run on a page, also when it has ended: its summary and what it has found are still wanted. */
export const lastRunOn = (runs: BrowserAgentRuns['runs'], wcId: number | null): BrowserRunRecord | undefined =>
  Object.values(runs).findLast((run) => run.wcId !== null && run.wcId === wcId)
export const isDriven = (wcId: number): boolean => lastRunOn(useBrowserAgentRuns.getState().runs, wcId)?.outcome === 'running'
