// The only road by which a proposal of the assistant changes the workspace.
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import type { DependencyResult, ProposalApplyContext, ProposalApplyResult } from './types.ts'

export async function applyProposal(_proposal: ChatProposal, _context: ProposalApplyContext): Promise<ProposalApplyResult> {
  return { ok: false, message: 'This build cannot apply that yet.' }
}
export async function applyProposalDependencies(
  _proposal: ChatProposal,
  _batch: readonly ChatProposal[],
  _context: ProposalApplyContext,
): Promise<DependencyResult> {
  return { ok: true, appliedParents: [] }
}
