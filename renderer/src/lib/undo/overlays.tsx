import type { Overlay } from '../view/overlay.ts'
import { useUndoStore } from './undo.ts'

const useOpen = () => useUndoStore((state) => state.toast !== null)

export const overlays: Overlay[] = [{ name: 'undo-toast', layer: 'notice', load: () => import('./UndoToast.tsx'), useOpen }]
