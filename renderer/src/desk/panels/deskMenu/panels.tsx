import { lazy } from 'react'
import { LateDialog } from '../../../lib/kit/LateDialog.tsx'
import type { DeskPanel } from '../panels.ts'
import { closeMakeDesk, useMakeDeskStore } from './makeDesk.ts'

const MakeDeskDialog = lazy(async () => ({ default: (await import('./MakeDeskDialog.tsx')).MakeDeskDialog }))

function MakeDesk() {
  const request = useMakeDeskStore((state) => state.request)
  return (
    request && (
      <LateDialog>
        <MakeDeskDialog request={request} onClose={closeMakeDesk} />
      </LateDialog>
    )
  )
}

export const panels: DeskPanel[] = [{ name: 'make-desk', everywhere: true, component: MakeDesk }]
