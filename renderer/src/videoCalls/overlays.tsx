import type { Overlay } from '../lib/view/overlay.ts'
import { useCallStore } from './callStore.ts'
import { useKnockStore } from './knockStore.ts'

const useCall = () => useCallStore(({ status }) => status !== 'idle')
const useKnock = () => useKnockStore(({ incoming }) => incoming !== null)

export const overlays: Overlay[] = [
  { name: 'call', layer: 'floating-card', load: () => import('./CallWindow.tsx'), useOpen: useCall },
  { name: 'knock', layer: 'floating-card', load: () => import('./KnockCard.tsx'), useOpen: useKnock },
]
