import type { Overlay } from '../../../lib/view/overlay.ts'
import { useWidgetAiSetupStore } from './widgetAi.ts'

const useOpen = () => useWidgetAiSetupStore((state) => state.open)

export const overlays: Overlay[] = [{ name: 'widget-setup', layer: 'overlay', load: () => import('./WidgetSetupPreview.tsx'), useOpen }]
