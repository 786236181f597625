import type { Overlay } from '../lib/view/overlay.ts'
import { useBodyDoubleStore } from './bodyDouble/bodyDoubleStore.ts'
import { useCallStore } from './callStore.ts'
import { useKnockStore } from './knockStore.ts'

const useCall = () => useCallStore(({ status }) => status !== 'idle')
const useKnock = () => useKnockStore(({ incoming }) => incoming !== null)
const useDouble = () => useBodyDoubleStore(({ isOpen, status, toast }) => isOpen || status !== 'idle' || toast !== null)

export const overlays: Overlay[] = [
  { name: 'call', layer: 'floating-card', load: () => import('./CallWindow.tsx'), useOpen: useCall },
  { name: 'knock', layer: 'floating-card', load: () => import('./KnockCard.tsx'), useOpen: useKnock },
  { name: 'body-double', layer: 'floating-card', load: () => import('./bodyDouble/BodyDoubleCard.tsx'), useOpen: useDouble },
]
