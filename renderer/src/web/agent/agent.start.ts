import { provideAssistantHands } from '../../lib/services/assistantHands.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { watchQuestions } from './inSight.ts'
import { keepKeyboard } from './keepKeyboard.ts'
import { offeredSurface } from './pages.ts'
import { useBrowserAgentRuns } from './runs.ts'

const PANEL_WAIT_MS = 8000
const LOOK_AGAIN_MS = 100

/** The assistant means the page in the side panel, which may still be on its way. */
async function panelPage(): Promise<number | null> {
  for (let waited = 0; waited < PANEL_WAIT_MS; waited += LOOK_AGAIN_MS) {
    const page = offeredSurface('web-panel')
    if (page) return page.id
    await new Promise((again) => setTimeout(again, LOOK_AGAIN_MS))
  }
  return null
}

export function offerBrowsing(): void {
  watchQuestions()
  keepKeyboard()
  provideAssistantHands({
    async browse(task) {
      const { open, url } = useWebPanel.getState()
      const id = open ? await panelPage() : useWebPanel.getState().wcId
      if (id === null) return false
      useWebPanel.getState().setWcId(id)
      return (await useBrowserAgentRuns.getState().start({ task, ...(open && url && { startUrl: url }) })) !== null
    },
  })
}
