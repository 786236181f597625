import { useMailModalStore } from '../lib/stores/mailModal.ts'
import type { Overlay } from '../lib/view/overlay.ts'

export const overlays: Overlay[] = [
  {
    name: 'mail-message',
    layer: 'dialog',
    load: () => import('./reading/MailMessageModal.tsx'),
    useOpen: () => useMailModalStore(({ uid }) => uid !== null),
  },
]
