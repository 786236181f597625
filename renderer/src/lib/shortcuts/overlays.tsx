import type { Overlay } from '../view/overlay.ts'
import { useShortcutsOverlay } from './overlay.ts'

const useOpen = () => useShortcutsOverlay((state) => state.open)

export const overlays: Overlay[] = [{ name: 'keyboard-shortcuts', layer: 'dialog', load: () => import('./ShortcutsOverlay.tsx'), useOpen }]
