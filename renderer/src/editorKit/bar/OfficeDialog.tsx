// The small dialog of the editors: a title with a cross, and any content.
import type { ReactNode } from 'react'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'

export interface OfficeDialogProps {
  title: string
  onClose: () => void
  width?: number
  /** Not over the work, which it shows a preview in. */
  besideWork?: boolean
  children: ReactNode
}

export function OfficeDialog({ title, onClose, width = 340, besideWork, children }: OfficeDialogProps) {
  return (
    <ModalDialog label={title} onClose={onClose} onlyFields {...(besideWork && { besideWork })}>
      <DialogSurface title={title} width={width} corner={<IconButton icon="close" label="Close" small onClick={onClose} />}>
        {children}
      </DialogSurface>
    </ModalDialog>
  )
}
