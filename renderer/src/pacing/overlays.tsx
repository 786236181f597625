import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import type { Overlay } from '../lib/view/overlay.ts'

export const overlays: Overlay[] = [
  {
    name: 'focus-session',
    layer: 'floating-card',
    load: () => import('./session/FocusSessionOverlay.tsx'),
    useOpen: () => useFocusSessionStore(({ active }) => active !== null),
  },
]
