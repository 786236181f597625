import type { Overlay } from '../lib/view/overlay.ts'
import { useFloatingShown, useFlyoutShown } from './panel/shown.ts'

export const overlays: Overlay[] = [
  { name: 'files-flyout', layer: 'panel', load: () => import('./panel/FilesFlyout.tsx'), useOpen: useFlyoutShown },
  { name: 'files-window', layer: 'panel', load: () => import('./panel/FloatingFilesWindow.tsx'), useOpen: useFloatingShown },
]
