import { useMailModalStore } from '../lib/stores/mailModal.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useAttachedLetter } from './reading/attachments.ts'

export const overlays: Overlay[] = [
  {
    name: 'mail-message',
    layer: 'dialog',
    load: () => import('./reading/MailMessageModal.tsx'),
    useOpen: () => useMailModalStore(({ uid }) => uid !== null),
  },
  {
    name: 'attached-letter',
    layer: 'dialog',
    load: () => import('./reading/AttachedLetter.tsx'),
    useOpen: () => useAttachedLetter(({ file }) => file !== null),
  },
]
