// The Focus lists, the editor of an item, and the menus of items, rooms and desks.

export { openFocusItem } from '../lib/services/focusItem.ts'
export { AttentionQueuesCard } from './AttentionQueuesCard.tsx'
export { AttentionWidget } from './AttentionWidget.tsx'
export {
  ComingUpCard,
  CompletedItemsCard,
  FocusCardFrame,
  ResponsesCard,
  ReviewsCard,
  StaleDesksCard,
  SystemCard,
  ToDoCard,
  useNow,
  useStaleDesks,
} from './FocusCards.tsx'
export { DenseWorkItemRow, FocusItemList, FocusItemRow } from './FocusItemRow.tsx'
export {
  archiveItem,
  closeItem,
  openItemMenu,
  reopenItem,
  snoozeItem,
  snoozeOrWake,
  snoozeUntilTomorrow,
  sourceLabel,
} from './itemActions.ts'
export { askAssistantAboutItems, buildMultiItemPrompt, buildWorkItemPrompt, stageForAssistant } from './itemPrompts.ts'
export { openItemSource } from './itemSource.ts'
export { buildFocusItemMenuItems, buildNodeMenuItems, type FocusItemActions } from './menus.ts'
export {
  archiveNodes,
  deleteNodePermanently,
  leaveSharedDesk,
  moveDesksToRoom,
  moveNodesToTrash,
  renameNode,
  startNewRoom,
  togglePlan,
} from './nodeActions.ts'
export { CAPTURE_HINT, selectQueueItems } from './sections.ts'
export { type ShareTarget, shareNodeWithTeam } from './shareFlow.ts'
export { TagMentionInput } from './TagMentionInput.tsx'
export { WorkItemDetailsDialog } from './WorkItemDetailsDialog.tsx'
