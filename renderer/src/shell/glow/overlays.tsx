import { useSyncExternalStore } from 'react'
import type { Overlay } from '../../lib/view/overlay.ts'

const calm = typeof matchMedia === 'function' ? matchMedia('(prefers-reduced-motion: reduce)') : null
const subscribe = (run: () => void) => {
  calm?.addEventListener('change', run)
  return () => calm?.removeEventListener('change', run)
}

export const overlays: Overlay[] = [
  {
    name: 'cursor-glow',
    layer: 'metrics',
    load: () => import('./CursorGlow.tsx'),
    useOpen: () => useSyncExternalStore(subscribe, () => calm !== null && !calm.matches),
  },
]
