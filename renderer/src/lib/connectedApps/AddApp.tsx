// The dialog that connects an application, loaded when it is first opened.
import { lazy } from 'react'
import { LateDialog } from '../kit/LateDialog.tsx'

const AddConnectedAppDialog = lazy(() => import('./AddConnectedAppDialog.tsx'))

interface Props {
  onClose: () => void
  /** It has closed by then. */
  onAdded: (appId: string) => void
}

export const AddApp = ({ onClose, onAdded }: Props) => (
  <LateDialog>
    <AddConnectedAppDialog
      onClose={onClose}
      onAdded={(id) => {
        onClose()
        onAdded(id)
      }}
    />
  </LateDialog>
)
