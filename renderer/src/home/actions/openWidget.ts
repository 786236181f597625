// Opens a desk and brings one of its widgets into view as soon as it is there.
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

const STEP_MS = 150
const PATIENCE_MS = 5000

export function openWidgetOnDesk(deskId: string, widgetId: string): void {
  openDeskById(deskId)
  const until = Date.now() + PATIENCE_MS
  const timer = setInterval(() => {
    const { view } = useViewStore.getState()
    // Whoever has gone elsewhere by then is not pulled about.
    if (view.kind !== 'task' || view.taskId !== deskId || Date.now() > until) return clearInterval(timer)
    const { layoutHydratedFor, widgets, focusOn } = useWidgetStore.getState()
    if (layoutHydratedFor !== deskId || !widgets.some(({ id }) => id === widgetId)) return
    clearInterval(timer)
    focusOn(widgetId)
  }, STEP_MS)
}
