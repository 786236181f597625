import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import type { Overlay } from '../lib/view/overlay.ts'

export const overlays: Overlay[] = [
  {
    name: 'focus-session',
    layer: 'floating-card',
    load: () => import('./session/FocusSessionOverlay.tsx'),
    useOpen: () => useFocusSessionStore(({ active }) => active !== null),
  },
  // Both look by themselves whether there is something to say.
  { name: 'missed-items', layer: 'dialog', load: () => import('./missed/MissedItemsTriage.tsx') },
  { name: 'pre-task-bridge', layer: 'dialog', load: () => import('./starting/PreTaskBridge.tsx') },
]
