/*
 * Registers the completion toast as an overlay that is loaded on demand and open while there is an
 * offer.
 */
import type { Overlay } from '../lib/view/overlay.ts'
import { useCompletionOfferStore } from './completionOffers.ts'

const useOpen = () => useCompletionOfferStore((state) => state.offer !== null)

export const overlays: Overlay[] = [
  { name: 'completion-toast', layer: 'floating-card', load: () => import('./CompletionToast.tsx'), useOpen },
]
