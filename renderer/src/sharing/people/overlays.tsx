import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { Overlay } from '../../lib/view/overlay.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** A desk that several people have is open, or a document that may stand on somebody else's. */
function useOpen(): boolean {
  const view = useViewStore((state) => state.view)
  return useNodeStore(({ nodes }) => {
    if (view.kind === 'document') return nodes.some(({ sharedFromHandle }) => sharedFromHandle)
    return view.kind === 'task' && !!nodes.find(({ id }) => id === view.taskId)?.sharedRootId
  })
}

export const overlays: Overlay[] = [{ name: 'view-only-desk', layer: 'ground', load: () => import('./ViewOnlyDesk.tsx'), useOpen }]
