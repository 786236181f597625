import type { Overlay } from '../../lib/view/overlay.ts'
import { useSmartStackStore } from './smartStackStore.ts'

const useOpen = () => useSmartStackStore((state) => state.open)

export const overlays: Overlay[] = [{ name: 'smart-stack', layer: 'smart-stack', load: () => import('./SmartStackDialog.tsx'), useOpen }]
