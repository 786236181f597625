// A question that nobody sees would hold a run for ever: while its panel is out of sight, a notice leads there.
import { showNotice, useNoticeStore, type WindowNotice } from '../../lib/notice/notices.ts'
import { useBrowserAgentRuns } from './runs.ts'

const inSight = new Map<string, number>()
let told: { runId: string; notice: WindowNotice | null } | null = null

function tellUnseen(runId: string): void {
  const run = useBrowserAgentRuns.getState().runs[runId]
  if (!run || run.pendingConsentHost === null || inSight.get(runId) || told?.runId === runId) return
  const text = `Ombrix waits for your answer about ${run.pendingConsentHost}.`
  const show = () => {
    useNoticeStore.getState().clear()
    run.show()
  }
  showNotice({ text, icon: 'help', action: { label: 'Show', run: show } })
  told = { runId, notice: useNoticeStore.getState().notice }
}

/** While the panel of the run is on the screen. */
export function noteInSight(runId: string): () => void {
  inSight.set(runId, (inSight.get(runId) ?? 0) + 1)
  takeBack(runId)
  return () => {
    inSight.set(runId, (inSight.get(runId) ?? 1) - 1)
    // Another panel may take it over in the same moment.
    setTimeout(() => tellUnseen(runId))
  }
}

function takeBack(runId: string): void {
  if (told?.runId !== runId) return
  useNoticeStore.getState().clear(told.notice)
  told = null
}

export function watchQuestions(): void {
  useBrowserAgentRuns.subscribe(({ runs }, before) => {
    for (const [runId, run] of Object.entries(runs)) {
      const asked = before.runs[runId]?.pendingConsentHost ?? null
      if (run.pendingConsentHost === null && asked !== null) takeBack(runId)
      if (run.pendingConsentHost !== null && asked === null) setTimeout(() => tellUnseen(runId))
    }
  })
}
