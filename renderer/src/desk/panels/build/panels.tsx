import { lazy, useEffect } from 'react'
import { LateDialog } from '../../../lib/kit/LateDialog.tsx'
import { provideDeskAction } from '../../../lib/services/deskActions.ts'
import { takeRequestedBuild, useRequestedBuild } from '../../../lib/services/deskRequests.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { closeDeskDialog, openDeskDialog, useDeskDialog } from '../deskDialog.ts'
import type { DeskPanel } from '../panels.ts'

const load = () => import('../../templates/ai/DeskProposals.tsx')
const BuildWithAiDialog = lazy(async () => ({ default: (await load()).BuildWithAiDialog }))
const DeskSetupDialog = lazy(async () => ({ default: (await load()).DeskSetupDialog }))

function Build() {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const build = useDeskDialog('build', deskId)
  const setup = useDeskDialog('setup', deskId)
  useEffect(() => {
    provideDeskAction('build', { run: (id) => openDeskDialog('build', id) })
    return () => provideDeskAction('build', null)
  }, [])
  const wanted = useRequestedBuild()
  useEffect(() => {
    if (!deskId || wanted === null) return
    takeRequestedBuild()
    openDeskDialog('build', deskId, wanted)
  }, [deskId, wanted])
  return (
    <LateDialog>
      {build && <BuildWithAiDialog key={build.prompt} deskId={build.deskId} initialPrompt={build.prompt} onClose={closeDeskDialog} />}
      {setup && <DeskSetupDialog deskId={setup.deskId} onClose={closeDeskDialog} />}
    </LateDialog>
  )
}

export const panels: DeskPanel[] = [{ name: 'build', everywhere: true, component: Build }]
