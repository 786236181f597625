import { lazy } from 'react'
import { LateDialog } from '../../../lib/kit/LateDialog.tsx'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { closeDeskDialog, useDeskDialog } from '../deskDialog.ts'
import type { DeskPanel } from '../panels.ts'

const SyncedCopyPicker = lazy(async () => ({ default: (await import('./SyncedCopyPicker.tsx')).SyncedCopyPicker }))

function SyncedCopy() {
  const open = useDeskDialog(
    'synced-copy',
    useNodeStore((state) => state.activeTaskId),
  )
  return (
    open && (
      <LateDialog>
        <SyncedCopyPicker targetTaskId={open.deskId} onClose={closeDeskDialog} />
      </LateDialog>
    )
  )
}

export const panels: DeskPanel[] = [{ name: 'synced-copy', everywhere: true, component: SyncedCopy }]
