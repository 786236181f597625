// The dialog that connects an application, loaded when it is first opened.
import { lazy, Suspense } from 'react'

const AddConnectedAppDialog = lazy(() => import('./AddConnectedAppDialog.tsx'))

interface Props {
  onClose: () => void
  /** It has closed by then. */
  onAdded: (appId: string) => void
}

export const AddApp = ({ onClose, onAdded }: Props) => (
  <Suspense>
    <AddConnectedAppDialog
      onClose={onClose}
      onAdded={(id) => {
        onClose()
        onAdded(id)
      }}
    />
  </Suspense>
)
