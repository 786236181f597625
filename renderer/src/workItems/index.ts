// Work items for the other areas of the window. The rules about them stand in shared/workItems.
export { useWorkItemStore } from '../lib/stores/workItems.ts'
export { AssigneeAvatars, AssigneePicker } from './Assignees.tsx'
export { askForSubtasks, closeTask, deskOfItem } from './closeTask.ts'
export { buildSignalInsights, buildWeeklyCompletionLines, useCompletionOfferStore } from './completionOffers.ts'
export { type FocusCapture, isFocusCaptureQuery, parseFocusCapture } from './focusCapture.ts'
export { type ItemActivity, itemsDueToday, newestItemActivity, splitHomeRadar, topItems, wokenItems } from './homeRadar.ts'
export { describeItemSource, type ItemContext, resolveItemContext, workItemStateLabel, workItemStatusColors } from './itemContext.ts'
export {
  type DropPosition,
  flattenItemTree,
  type ItemPatch,
  type ItemTreeRow,
  planItemMove,
  planItemsMove,
  planItemsToQueue,
} from './itemTree.ts'
export {
  buildMeetingBlockDraft,
  formatDayTimeRange,
  getMeetingProviderLabel,
  type MeetingFields,
  readMeetingFields,
} from './meeting.ts'
export { changeStates, recordMade, takeBack } from './stateUndo.ts'
export { WorkItemStatusPicker } from './WorkItemStatusPicker.tsx'
