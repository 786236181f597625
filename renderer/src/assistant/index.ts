// The assistant as other areas use it: its cards, what applies a proposal, and its conversation.
export { applyProposal, applyProposalDependencies } from './apply/applyProposal.ts'
export type { DependencyResult, ProposalApplyContext, ProposalApplyResult } from './apply/types.ts'
export { ProposalCardList, type ProposalCardListProps } from './cards/ProposalCardList.tsx'
