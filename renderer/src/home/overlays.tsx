import type { Overlay } from '../lib/view/overlay.ts'
import { useSetUpQuestion } from './grid/setUp.ts'

export const overlays: Overlay[] = [
  {
    name: 'home-set-up',
    layer: 'picker',
    load: () => import('./grid/SetUpDialog.tsx'),
    useOpen: () => useSetUpQuestion((state) => state.widget !== null),
  },
]
