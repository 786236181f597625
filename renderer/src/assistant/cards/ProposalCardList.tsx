// Proposed actions as cards that the user applies one at a time, as a selection or all at once.
import type { AppliedProposal, ChatProposal } from '../../../../shared/assistant/types.ts'

export interface ProposalCardListProps {
  proposals: readonly ChatProposal[]
  /** The desk for proposals that name none. */
  activeTaskId: string | null
  destinationFolderId?: string | null
  workItemSource?: { sourceType: string; sourceRef: string | null }
  /** By proposal id. */
  appliedProposals?: Readonly<Record<string, AppliedProposal>>
  onApplied?: (id: string, applied: AppliedProposal) => void
  /** Dismissed; also called for an applied one when there is no `onApplied`. */
  onConsume: (id: string) => void
  onUndo?: (id: string, applied: AppliedProposal) => void
}

export function ProposalCardList(_: ProposalCardListProps) {
  return null
}
