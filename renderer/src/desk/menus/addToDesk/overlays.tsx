import type { Overlay } from '../../../lib/view/overlay.ts'
import { useDeskQuestionStore } from './deskQuestion.ts'

const useOpen = () => useDeskQuestionStore((state) => state.question !== null)

export const overlays: Overlay[] = [{ name: 'add-to-desk', layer: 'overlay-picker', load: () => import('./AddToDesk.tsx'), useOpen }]
