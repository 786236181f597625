import type { Overlay } from '../../lib/view/overlay.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { useOverlayHidden } from './useOverlayHidden.ts'

export const overlays: Overlay[] = [
  {
    name: 'assistant-launcher',
    layer: 'panel',
    load: () => import('./Launcher.tsx'),
    useOpen() {
      const isHidden = useOverlayHidden()
      return !useAssistantPanelStore((state) => state.open) && !isHidden
    },
  },
]
