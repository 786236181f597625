import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { Overlay } from '../../lib/view/overlay.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** A desk that several people have is open. */
function useOpen(): boolean {
  const deskId = useViewStore(({ view }) => (view.kind === 'task' ? view.taskId : null))
  return useNodeStore(({ nodes }) => deskId !== null && !!nodes.find(({ id }) => id === deskId)?.sharedRootId)
}

export const overlays: Overlay[] = [{ name: 'view-only-desk', layer: 'ground', load: () => import('./ViewOnlyDesk.tsx'), useOpen }]
