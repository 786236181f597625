import { lazy, Suspense, useEffect } from 'react'
import { provideDeskAction } from '../../../lib/services/deskActions.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { closeDeskDialog, openDeskDialog, useDeskDialog } from '../deskDialog.ts'
import type { DeskPanel } from '../panels.ts'

const DeskHistoryPanel = lazy(async () => ({ default: (await import('./DeskHistoryPanel.tsx')).DeskHistoryPanel }))

function History() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const open = useDeskDialog('history', deskId)
  useEffect(() => {
    provideDeskAction('history', { run: (id) => openDeskDialog('history', id) })
    return () => provideDeskAction('history', null)
  }, [])
  return (
    open && (
      <Suspense>
        <DeskHistoryPanel key={open.deskId} deskId={open.deskId} onClose={closeDeskDialog} />
      </Suspense>
    )
  )
}

export const panels: DeskPanel[] = [{ name: 'history', everywhere: true, component: History }]
