import type { Overlay } from '../../lib/view/overlay.ts'
import { useSettingsPanel } from './panelStore.ts'

const useOpen = () => useSettingsPanel((state) => state.open)

export const overlays: Overlay[] = [{ name: 'settings', layer: 'dialog', load: () => import('./SettingsPanel.tsx'), useOpen }]
