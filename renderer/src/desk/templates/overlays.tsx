import { useNodeDetailsStore } from '../../lib/services/nodeDetails.ts'
import type { Overlay } from '../../lib/view/overlay.ts'

const useOpen = () => useNodeDetailsStore((state) => state.request !== null)

export const overlays: Overlay[] = [{ name: 'node-details', layer: 'dialog', load: () => import('./OpenNodeDetails.tsx'), useOpen }]
