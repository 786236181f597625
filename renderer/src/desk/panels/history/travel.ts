// Going back to an earlier state of a desk, and making a new desk of one.
import { api } from '../../../lib/api/index.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'
import { copyTableForWidget } from '../../../lib/widgetRemoval/specContent.ts'

/** Brings the desk back and shows it. Fails when the snapshot is gone. */
async function restore(snapshotId: string) {
  // What is typed and not saved yet would be written over the restored text afterwards.
  await flushDrafts()
  const restored = await api.snapshots.restore(snapshotId)
  if (!restored) throw new Error('This state is not stored any more.')
  if (useWidgetStore.getState().deskId !== restored.taskId) return
  // In place, so that the view stays and what has not changed is not drawn anew.
  await useWidgetStore.getState().loadForTask(restored.taskId, { refresh: true })
  await useWidgetLinkStore.getState().loadForTask(restored.taskId)
}

export async function restoreAsStep(deskId: string, snapshotId: string) {
  await flushDrafts()
  const before = await api.snapshots.create(deskId, 'Before restore')
  await restore(snapshotId)
  recordUndo({ label: 'Restore desk', undo: () => restore(before.id), redo: () => restore(snapshotId) })
}

export async function branch(snapshotId: string, title: string) {
  const made = await api.snapshots.branch(snapshotId, title)
  if (!made) throw new Error('This state is not stored any more.')
  await separateTables(made.taskId)
  await useNodeStore.getState().refresh()
  useViewStore.getState().goTask(made.taskId)
}

/** What is changed in a table of the new desk must not change the desk it comes from. */
async function separateTables(deskId: string) {
  const tables = (await api.widgets.listByTask(deskId)).filter(({ kind, content }) => kind === 'table' && content)
  for (const { id, kind, title, content } of tables) {
    const copy = await copyTableForWidget(kind, content, deskId).catch((error: Error) => {
      showNotice({ text: `The table “${title}” is empty on the new desk: ${error.message}`, icon: 'warning' }, 8000)
      return ''
    })
    await useWidgetStore.getState().update(id, { content: copy }, { record: false })
  }
}
