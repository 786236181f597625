import type { Overlay } from '../lib/view/overlay.ts'
import { useConsentStore } from './consent.ts'

const useOpen = () => useConsentStore((state) => state.questions.length > 0)

export const overlays: Overlay[] = [{ name: 'ai-consent', layer: 'floating-card', load: () => import('./ConsentCards.tsx'), useOpen }]
