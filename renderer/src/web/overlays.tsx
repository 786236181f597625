import { useWebPanel } from '../lib/stores/webPanel.ts'
import type { Overlay } from '../lib/view/overlay.ts'

export const overlays: Overlay[] = [
  {
    name: 'web-panel',
    layer: 'panel',
    load: () => import('./panel/WebSidePanel.tsx'),
    useOpen: () => useWebPanel(({ open }) => open),
  },
]
