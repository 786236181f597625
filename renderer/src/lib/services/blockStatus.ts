// Says what became of booked time: done, skipped, or still to come.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { useTimeBlockStore } from '../stores/timeBlocks.ts'
import { recordUndo, recordUndoWithToast } from '../undo/undo.ts'

const WORDS: Partial<Record<string, string>> = { done: 'Finished', skipped: 'Skipped' }

export async function setBlockStatus({ id, status: before }: TimeBlock, title: string, status: string): Promise<void> {
  const { update } = useTimeBlockStore.getState()
  try {
    await update(id, { status })
  } catch (error) {
    console.error('[calendar]', error)
    showNotice({ text: 'This block could not be changed.', icon: 'error' }, 9000)
    return
  }
  const entry = {
    label: `${WORDS[status] ?? 'Reopened'} “${title}”`,
    toastIcon: 'event_available',
    undo: () => update(id, { status: before }),
    redo: () => update(id, { status }),
  }
  // A press beside the one that was meant, so the way back is offered.
  if (status === 'skipped') recordUndoWithToast(entry)
  else recordUndo(entry)
}

const MONTH_MS = 31 * 86_400_000

/** What is open again has its time before it again. `item`: as it was when it was closed; time that was done before stays so. */
export async function reopenBlocksOf({ id, completedAt, updatedAt }: WorkItem): Promise<void> {
  const closedAt = completedAt ?? updatedAt
  try {
    const blocks = await api.timeBlocks.list(closedAt - MONTH_MS, closedAt + MONTH_MS)
    const closed = blocks.filter((block) => block.taskId === id && block.status === 'done' && block.updatedAt >= closedAt)
    for (const block of closed) await useTimeBlockStore.getState().update(block.id, { status: 'planned' })
  } catch (error) {
    console.error('[calendar] the time of a reopened item stays done', error)
  }
}
