// A desk is as new as the last work on it. The lists of desks learn that when another screen opens: nobody sees them before.
import { useNodeStore } from '../lib/stores/nodes.ts'
import { onShownChange } from '../lib/stores/shownChanges.ts'
import { onWidgetChange } from '../lib/stores/widgetChanges.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

/** What was typed last is only stored as its desk is left. */
const STORED_MS = 1000

export function dateDesks() {
  const worked = new Map<string, number>()
  const tell = () => {
    if (!worked.size) return
    const times = new Map(worked)
    worked.clear()
    useNodeStore.setState(({ nodes }) => ({
      nodes: nodes.map((node) => (times.has(node.id) ? { ...node, updatedAt: Math.max(node.updatedAt, times.get(node.id) ?? 0) } : node)),
    }))
  }
  onWidgetChange(({ taskId }, { type }) => type !== 'loaded' && worked.set(taskId, Date.now()))
  onShownChange(({ taskId }) => worked.set(taskId, Date.now()))
  useViewStore.subscribe(({ view }, before) => {
    if (view === before.view) return
    tell()
    setTimeout(tell, STORED_MS)
  })
}
