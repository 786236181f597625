// What a surface with a page needs so that Ombrix can work there: the page is offered, and its panel opens and closes.
import { useEffect, useRef, useState } from 'react'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { offerPage } from './pages.ts'
import { isDriven, useBrowserAgentRuns } from './runs.ts'

interface AgentPage {
  wcId: number | null
  askOpen: boolean
  setAskOpen(open: boolean): void
  /** For `onPane` of the browser. */
  take(pane: GuestPane | null): void
}

/** `waits`: the page is meant only while its panel is open, as with many pages on one desk. */
export function useAgentPage(surface: string, show: () => void, { waits = false } = {}): AgentPage {
  const [wcId, setWcId] = useState<number | null>(null)
  const [askOpen, setAskOpen] = useState(false)
  const latest = useRef({ show, pane: null as GuestPane | null })
  latest.current.show = show
  const isOffered = wcId !== null && (!waits || askOpen)
  useEffect(() => {
    if (isOffered && wcId !== null) return offerPage({ id: wcId, surface, show: () => latest.current.show() })
  }, [isOffered, wcId, surface])
  return {
    wcId,
    askOpen,
    setAskOpen,
    take(pane) {
      latest.current.pane = pane
      if (!pane) return setWcId(null)
      void pane.id.then((id) => latest.current.pane === pane && setWcId(id))
    },
  }
}

/** For surfaces whose page ends with them. */
export function stopRunsOn(wcId: number | null): void {
  if (wcId === null || !isDriven(wcId)) return
  const { runs, stop } = useBrowserAgentRuns.getState()
  for (const run of Object.values(runs)) if (run.wcId === wcId && run.outcome === 'running') void stop(run.runId)
}
