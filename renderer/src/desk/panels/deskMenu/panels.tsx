import { lazy, Suspense } from 'react'
import type { DeskPanel } from '../panels.ts'
import { closeMakeDesk, useMakeDeskStore } from './makeDesk.ts'

const MakeDeskDialog = lazy(async () => ({ default: (await import('./MakeDeskDialog.tsx')).MakeDeskDialog }))

function MakeDesk() {
  const request = useMakeDeskStore((state) => state.request)
  return (
    request && (
      <Suspense>
        <MakeDeskDialog request={request} onClose={closeMakeDesk} />
      </Suspense>
    )
  )
}

export const panels: DeskPanel[] = [{ name: 'make-desk', everywhere: true, component: MakeDesk }]
