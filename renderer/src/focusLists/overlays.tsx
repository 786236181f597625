import { useOpenItemStore } from '../lib/services/focusItem.ts'
import type { Overlay } from '../lib/view/overlay.ts'

const useOpen = () => useOpenItemStore((state) => state.itemId !== null)

export const overlays: Overlay[] = [{ name: 'work-item-details', layer: 'dialog', load: () => import('./OpenItemDialog.tsx'), useOpen }]
