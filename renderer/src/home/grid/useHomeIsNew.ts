// Whether there is nothing yet that a card could show.
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useHomeLayouts } from '../layout/layoutStore.ts'
import { type DashboardId, isOwnLayout } from '../layout/storedLayout.ts'

export function useHomeIsNew(dashboard: DashboardId): boolean {
  const hasPlaces = useNodeStore(({ nodes, loaded }) => !loaded || nodes.some((node) => !node.archived))
  const hasItems = useWorkItemStore(({ items }) => items.length > 0)
  // Looked at again when the layout changes.
  useHomeLayouts((state) => state.layouts[dashboard])
  return dashboard === 'home' && !hasPlaces && !hasItems && !isOwnLayout(dashboard)
}
