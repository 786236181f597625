import { useAccountStore } from '../lib/stores/account.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useBodyDoubleStore } from './bodyDouble/bodyDoubleStore.ts'
import { useCallStore } from './callStore.ts'
import { useKnockStore } from './knockStore.ts'
import { useReturnStore } from './returnStore.ts'

const useCall = () => useCallStore(({ status }) => status !== 'idle')
const useKnock = () => useKnockStore(({ incoming }) => incoming !== null)
const useDouble = () => useBodyDoubleStore(({ isOpen, status, toast }) => isOpen || status !== 'idle' || toast !== null)

function useWayBack() {
  const isKnown = useReturnStore(({ room, call }) => room !== null || call !== null)
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  return isKnown && isSignedIn
}

export const overlays: Overlay[] = [
  { name: 'call', layer: 'floating-card', load: () => import('./CallWindow.tsx'), useOpen: useCall },
  { name: 'way-back', layer: 'floating-card', load: () => import('./ReturnCard.tsx'), useOpen: useWayBack },
  { name: 'knock', layer: 'floating-card', load: () => import('./KnockCard.tsx'), useOpen: useKnock },
  { name: 'body-double', layer: 'floating-card', load: () => import('./bodyDouble/BodyDoubleCard.tsx'), useOpen: useDouble },
]
