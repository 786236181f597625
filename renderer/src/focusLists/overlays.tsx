import type { Overlay } from '../lib/view/overlay.ts'
import { useOpenItemStore } from './openItem.ts'

const useOpen = () => useOpenItemStore((state) => state.itemId !== null)

export const overlays: Overlay[] = [{ name: 'work-item-details', layer: 'dialog', load: () => import('./OpenItemDialog.tsx'), useOpen }]
