import type { Overlay } from '../view/overlay.ts'
import { useCopyManually } from './copyManually.ts'

export const overlays: Overlay[] = [
  {
    name: 'copy-manually',
    layer: 'dialog',
    load: () => import('./CopyManually.tsx'),
    useOpen: () => useCopyManually((state) => state.shown !== null),
  },
]
