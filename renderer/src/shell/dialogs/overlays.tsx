import { useRelatedDesksStore } from '../../lib/stores/relatedDesks.ts'
import type { Overlay } from '../../lib/view/overlay.ts'
import { useShellDialog } from './shellDialog.ts'

export const overlays: Overlay[] = [
  {
    name: 'shell-dialogs',
    layer: 'dialog',
    load: () => import('./ShellDialogs.tsx'),
    useOpen: () => useShellDialog((state) => state.dialog !== null),
  },
  {
    name: 'related-desks',
    layer: 'dialog',
    load: () => import('./RelatedDesksDialog.tsx'),
    useOpen: () => useRelatedDesksStore((state) => state.open && state.taskId !== null),
  },
]
