// Says what became of booked time: done, missed, or still to come.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { showNotice } from '../notice/notices.ts'
import { useTimeBlockStore } from '../stores/timeBlocks.ts'
import { recordUndo, recordUndoWithToast } from '../undo/undo.ts'

const WORDS: Partial<Record<string, string>> = { done: 'Finished', missed: 'Skipped' }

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
  // What is skipped disappears from the day, so the way back is offered.
  if (status === 'missed') recordUndoWithToast(entry)
  else recordUndo(entry)
}
