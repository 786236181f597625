import type { Overlay } from '../../lib/view/overlay.ts'
import { useAiAssistStore } from '../assist/assistStore.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { usePinTrayStore } from './pinTrayStore.ts'
import { useOverlayHidden } from './useOverlayHidden.ts'

export const overlays: Overlay[] = [
  {
    name: 'ai-assist',
    layer: 'overlay',
    load: () => import('../assist/AiAssist.tsx'),
    useOpen: () => useAiAssistStore((state) => state.request !== null),
  },
  {
    name: 'assistant-launcher',
    layer: 'panel',
    load: () => import('./Launcher.tsx'),
    useOpen() {
      const isHidden = useOverlayHidden()
      return !useAssistantPanelStore((state) => state.open) && !isHidden
    },
  },
  {
    name: 'pin-tray',
    layer: 'panel',
    load: () => import('./PinTray.tsx'),
    useOpen: () => usePinTrayStore((state) => state.items.length > 0),
  },
]
