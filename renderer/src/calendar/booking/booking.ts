// Books time and changes what is booked, each as one step to undo.
import type { TimeBlock, TimeBlockDraft, TimeBlockPatch } from '../../../../shared/records/timeBlock.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import { formatDayTimeRange } from '../../workItems/index.ts'
import { describeSending, holdInvitations, INVITE_HOLD_MS, sendMeetingInvitations } from './invitations.ts'

const whenOf = ({ startMs, durationMin }: Pick<TimeBlock, 'startMs' | 'durationMin'>) =>
  formatDayTimeRange(startMs, durationMin, Date.now())
const NOTICE_MS = 9000

function inviteLater({ title, startMs, durationMin, meeting }: TimeBlockDraft): () => void {
  if (!meeting?.invitees.length) return () => {}
  const { roomId, invitees, joinUrl, location } = meeting
  const { account } = useAccountStore.getState()
  return holdInvitations(async () => {
    try {
      const hostName = account?.name ?? account?.email
      const result = await sendMeetingInvitations({
        ...{ title: title || 'Meeting', startMs, durationMin, roomId, invitees, hostName, joinUrl, location },
      })
      const text = describeSending(result)
      if (text) showNotice({ text, icon: result.failed.length ? 'warning' : 'mail' }, NOTICE_MS)
    } catch {
      showNotice({ text: 'The meeting is saved, but the invitation email could not be sent.', icon: 'error' }, NOTICE_MS)
    }
  })
}

export async function createBlockWithInvites(draft: TimeBlockDraft): Promise<TimeBlock> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  const invites = Boolean(draft.meeting?.invitees.length)
  const hold = invites ? ` · invites hold ${INVITE_HOLD_MS / 1000}s` : ''
  const label = `${draft.meeting ? 'Scheduled' : 'Booked'} “${draft.title || 'Focus'}” · ${whenOf(draft)}${hold}`
  beginBatch()
  try {
    const block = await useTimeBlockStore.getState().create(draft)
    let cancel = inviteLater(draft)
    recordUndoWithToast({
      label,
      toastIcon: 'event_available',
      undo: async () => cancel(),
      async redo() {
        cancel = inviteLater(draft)
      },
    })
    return block
  } finally {
    endBatch(label)
  }
}

function pick(block: TimeBlock, patch: TimeBlockPatch): TimeBlockPatch {
  return Object.fromEntries(Object.keys(patch).map((key) => [key, block[key as keyof TimeBlockPatch]]))
}

/** "quiet": a drag shows its own result and needs no notice. */
export async function updateBlockWithUndo(block: TimeBlock, patch: TimeBlockPatch, quiet = false): Promise<void> {
  const { update } = useTimeBlockStore.getState()
  const before = pick(block, patch)
  const saved = await update(block.id, patch)
  if (!saved) {
    showNotice({ text: 'This block is no longer there, so nothing was saved.', icon: 'warning' }, NOTICE_MS)
    return
  }
  const entry = {
    label: `${quiet ? 'Moved' : 'Saved'} “${saved.title || 'Focus'}” · ${whenOf(saved)}`,
    undo: () => update(block.id, before),
    redo: () => update(block.id, patch),
  }
  if (quiet) useUndoStore.getState().record(entry)
  else recordUndoWithToast({ ...entry, toastIcon: 'event_available' })
}
