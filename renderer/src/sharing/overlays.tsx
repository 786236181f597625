import type { Overlay } from '../lib/view/overlay.ts'
import { useShareDialogStore } from './dialog/shareDialogStore.ts'
import { usePublishedDesks } from './webView/publishedDesks.ts'

export const overlays: Overlay[] = [
  {
    name: 'share',
    layer: 'dialog',
    load: () => import('./dialog/ShareDialog.tsx'),
    useOpen: () => useShareDialogStore((state) => state.subject !== null),
  },
  {
    name: 'live-desks',
    layer: 'ground',
    load: () => import('./webView/LiveDeskHosts.tsx'),
    useOpen: () => usePublishedDesks((state) => state.deskIds.length > 0),
  },
]
