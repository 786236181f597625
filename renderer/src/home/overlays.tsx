import type { Overlay } from '../lib/view/overlay.ts'
import { useHomeDialog } from './dialogs/homeDialogs.ts'
import { useSetUpQuestion } from './grid/setUp.ts'

export const overlays: Overlay[] = [
  {
    name: 'home-dialog',
    layer: 'dialog',
    load: () => import('./dialogs/HomeDialog.tsx'),
    useOpen: () => useHomeDialog((state) => state.open !== null),
  },
  {
    name: 'home-set-up',
    layer: 'picker',
    load: () => import('./grid/SetUpDialog.tsx'),
    useOpen: () => useSetUpQuestion((state) => state.widget !== null),
  },
]
