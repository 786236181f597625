// The assistant as other areas use it: its cards, what applies a proposal, its conversations, and how answers are drawn.
export { Prose } from './answer/markdown/Prose.tsx'
export { GroundedAnswerText, GroundingNote } from './answer/ReplyBlockView.tsx'
export { type SourceTarget, sourceLook, sourceTarget } from './answer/sources.ts'
export { applyProposal, applyProposalDependencies } from './apply/applyProposal.ts'
export { deliveryMessage, destinationOf } from './apply/deliveryDestination.ts'
export { describePlacement, hasPlaceableFindings, planFindingsProposals, planFindingsWidgets } from './apply/findingsToWidgets.ts'
export { applyTableAi } from './apply/tableAi.ts'
export type { DependencyResult, ProposalApplyContext, ProposalApplyResult } from './apply/types.ts'
export { WorkspaceAskCard, type WorkspaceAskCardProps } from './ask/WorkspaceAskCard.tsx'
export {
  AUTONOMY_CHOICES,
  noteArrivals,
  resolveAutonomyLevel,
  useAutonomyLevel,
  useAutonomyStore,
  useOrgAutonomy,
} from './cards/autonomy.ts'
export { describeProposal } from './cards/describe.ts'
export { renderLightMarkdown } from './cards/LightMarkdown.tsx'
export { ProposalCardList } from './cards/ProposalCardList.tsx'
export { jumpToProposalTarget, resolveProposalTarget } from './cards/target.ts'
export type { ProposalCardListProps } from './cards/useProposalList.ts'
export { type PinnedItem, usePinTrayStore } from './overlay/pinTrayStore.ts'
export { AssistantChatPanel } from './panel/AssistantChatPanel.tsx'
export { openCitedSource, showCitedSource } from './panel/openCitedSource.ts'
export { useChatStore } from './store/chatStore.ts'
export { useAssistantPanelStore } from './store/panelStore.ts'
export { changeVoicePrefs, fetchVoicePrefs, provideSpeech } from './store/speech.ts'
