import { useWebPanel } from '../lib/stores/webPanel.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useDeskPopups } from './popups/popups.ts'

export const overlays: Overlay[] = [
  {
    name: 'desk-popups',
    layer: 'smart-stack',
    load: () => import('./popups/DeskPopupLayer.tsx'),
    useOpen: () => useDeskPopups(({ popups }) => popups.length > 0),
  },
  {
    name: 'web-panel',
    layer: 'panel',
    load: () => import('./panel/WebSidePanel.tsx'),
    useOpen: () => useWebPanel(({ open }) => open),
  },
]
