import { useCommandPalette } from '../../lib/services/commandPalette.ts'
import type { Overlay } from '../../lib/view/overlay.ts'

const useOpen = () => useCommandPalette((state) => state.open)

export const overlays: Overlay[] = [{ name: 'command-palette', layer: 'dialog', load: () => import('./PaletteOverlay.tsx'), useOpen }]
