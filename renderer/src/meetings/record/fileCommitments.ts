// Turns what was agreed in a meeting into work items on its desk, as one step that can be undone.
import { counted } from '../../../../shared/counted.ts'
import { meetingLinkFor } from '../../../../shared/meetings/link.ts'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import type { MeetingCommitment } from '../../../../shared/meetings/validate.ts'
import type { WorkItemDraft } from '../../../../shared/workItems/items.ts'
import { formatMentions } from '../../../../shared/workItems/mentions.ts'
import { announceWorkItems, useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordMade } from '../../workItems/index.ts'

export interface CommitmentsOf {
  meetingId: string
  meetingTitle: string
  deskNodeId: string | null
}

function draftOf(commitment: MeetingCommitment, { meetingId, meetingTitle, deskNodeId }: CommitmentsOf): WorkItemDraft {
  const { title, segment, anchored, intentClass, dueAt, mine, ownerAccountId, ownerName } = commitment
  const owner = !mine && ownerAccountId ? [{ kind: 'person' as const, id: ownerAccountId, title: ownerName || 'Owner' }] : []
  return {
    title,
    notes: segment
      ? `From the meeting, ${formatElapsed(segment.startMs)} — ${segment.speakerName}: “${segment.text}”`
      : `From the meeting “${meetingTitle}” (no transcript anchor — verify).`,
    parentId: deskNodeId,
    intentClass,
    dueAt,
    confidence: anchored ? 0.95 : 0.6,
    approvalState: 'approved',
    wiOrigin: 'ai',
    sourceType: 'meeting',
    sourceRef: meetingId,
    sourceUrl: segment && meetingLinkFor(meetingId, segment.id),
    mentions: formatMentions(owner),
  }
}

/** How many were filed, from the front; with the reason when not all were. */
export async function fileCommitments(
  chosen: readonly MeetingCommitment[],
  about: CommitmentsOf,
): Promise<{ filed: number; error: string | null }> {
  const { create } = useWorkItemStore.getState()
  const made: string[] = []
  let error: string | null = null
  for (const commitment of chosen) {
    try {
      made.push((await create(draftOf(commitment, about))).id)
    } catch (fault) {
      error = (fault instanceof Error && fault.message) || String(fault)
      break
    }
  }
  if (made.length) {
    const place = about.deskNodeId ? "they live on the meeting's desk" : 'they are in Focus'
    recordMade(made, {
      label: `Filed ${made.length} from the meeting`,
      toast: `Filed ${counted(made.length, 'commitment')} — ${place}`,
      toastIcon: 'task_alt',
    })
    announceWorkItems()
  }
  return { filed: made.length, error }
}
