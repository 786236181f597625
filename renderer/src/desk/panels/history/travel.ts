// Going back to an earlier state of a desk, and making a new desk of one.
import type { BroughtBack } from '../../../../../shared/records/desk.ts'
import { api } from '../../../lib/api/index.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { flushPage } from '../../../lib/link/flush.ts'
import { useDocumentsStore } from '../../../lib/stores/documents.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { tellCameEmpty } from '../../../lib/stores/widgetCopies.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'

/** Brings the desk back and shows it. Fails when the snapshot is gone. */
async function restore(snapshotId: string, taken?: BroughtBack): Promise<BroughtBack> {
  // What is typed and not saved yet would be written over the restored text afterwards.
  await flushDrafts()
  const restored = await api.snapshots.restore(snapshotId, taken)
  if (!restored) throw new Error('This state is not stored any more.')
  // Notes and stickies are files too, called as they were then.
  void useDocumentsStore.getState().refresh()
  if (useWidgetStore.getState().deskId !== restored.taskId) return restored.broughtBack
  // In place, so that the view stays and what has not changed is not drawn anew.
  await useWidgetStore.getState().loadForTask(restored.taskId, { refresh: true })
  await useWidgetLinkStore.getState().loadForTask(restored.taskId)
  return restored.broughtBack
}

export async function restoreAsStep(deskId: string, snapshotId: string) {
  await flushDrafts()
  const before = await api.snapshots.create(deskId, 'Before restore')
  let broughtBack = await restore(snapshotId)
  recordUndo({
    label: 'Restore desk',
    undo: () => restore(before.id, broughtBack),
    async redo() {
      broughtBack = await restore(snapshotId)
    },
  })
}

export async function branch(snapshotId: string, title: string) {
  // Its tables and documents are copied as they are now.
  await flushPage()
  const made = await api.snapshots.branch(snapshotId, title)
  if (!made) throw new Error('This state is not stored any more.')
  tellCameEmpty(made.missing)
  await useNodeStore.getState().refresh()
  useViewStore.getState().goTask(made.taskId)
}
