// Whether there is nothing yet that a card could show.
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useHomeLayouts } from '../layout/layoutStore.ts'
import { type DashboardId, isOwnLayout } from '../layout/storedLayout.ts'

/** null for the moment in which nobody knows: showing either would make the page jump. */
export function useHomeIsNew(dashboard: DashboardId): boolean | null {
  const isKnown = useNodeStore(({ loaded, error }) => loaded || error !== null)
  const hasPlaces = useNodeStore(({ nodes, loaded }) => !loaded || nodes.some((node) => !node.archived))
  const hasItems = useWorkItemStore(({ items }) => items.length > 0)
  // Looked at again when the layout changes.
  useHomeLayouts((state) => state.layouts[dashboard])
  if (dashboard !== 'home' || isOwnLayout(dashboard)) return false
  return isKnown ? !hasPlaces && !hasItems : null
}
