import { lazy, useEffect } from 'react'
import { LateDialog } from '../../../lib/kit/LateDialog.tsx'
import { provideDeskAction } from '../../../lib/services/deskActions.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { closeDeskDialog, openDeskDialog, useDeskDialog } from '../deskDialog.ts'
import type { DeskPanel } from '../panels.ts'

const ResumeNotePanel = lazy(async () => ({ default: (await import('./ResumeNotePanel.tsx')).ResumeNotePanel }))

function Resume() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const open = useDeskDialog('resume', deskId)
  const task = useNodeStore((state) => state.nodes.find(({ id }) => id === open?.deskId))
  useEffect(() => {
    provideDeskAction('resume', { run: (id) => openDeskDialog('resume', id) })
    return () => provideDeskAction('resume', null)
  }, [])
  return (
    open &&
    task && (
      <LateDialog>
        <ResumeNotePanel key={task.id} task={task} onClose={closeDeskDialog} />
      </LateDialog>
    )
  )
}

export const panels: DeskPanel[] = [{ name: 'resume', everywhere: true, component: Resume }]
