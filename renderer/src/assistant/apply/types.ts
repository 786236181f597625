// What applying a proposal is given, and what it says afterwards.
import type { ChatProposal } from '../../../../shared/assistant/types.ts'

export interface ProposalApplyContext {
  /** The desk that the change goes to. */
  activeTaskId: string | null
  /** Proposal id to the id of what that proposal made. One map is shared by a whole batch. */
  resolvedIds: Map<string, string>
  /** New documents are also filed there. */
  destinationFolderId?: string | null
  /** Where a new work item comes from. */
  workItemSource?: { sourceType: string; sourceRef: string | null }
  /** Documents are made in Files alone, without a widget on a desk. */
  toFiles?: boolean
}
export interface ProposalApplyResult {
  ok: boolean
  /** A whole line for the user. */
  message: string
}
export type DependencyResult = { ok: true; appliedParents: { proposal: ChatProposal; message: string }[] } | { ok: false; message: string }
