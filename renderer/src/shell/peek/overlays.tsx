import { useSourcePeekStore } from '../../lib/services/sourcePeek.ts'
import type { Overlay } from '../../lib/view/overlay.ts'

const useOpen = () => useSourcePeekStore(({ target }) => !!target)

export const overlays: Overlay[] = [{ name: 'source-peek', layer: 'overlay', load: () => import('./SourcePeek.tsx'), useOpen }]
