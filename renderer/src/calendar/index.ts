// The calendar for the other areas of the window.

export {
  useExternalCalendarsStore,
  useExternalCalendarsStore as useCalendarsStore,
  useExternalEventsStore,
} from '../lib/stores/calendars.ts'
export { BlockEditorDialog, type EditorRequest } from './booking/BlockEditorDialog.tsx'
export { createBlockWithInvites, updateBlockWithUndo } from './booking/booking.ts'
export { dateField, readFields, timeField } from './booking/fields.ts'
export { InviteeField } from './booking/InviteeField.tsx'
export { describeSending, sendMeetingInvitations } from './booking/invitations.ts'
export { RepeatField, WhenFields } from './booking/WhenFields.tsx'
export { CompactCalendarPanel } from './CompactCalendarPanel.tsx'
export { canFocusOn, deleteBlock, linkedNodes, openNode, startFocusOnBlock } from './grid/blockActions.ts'
export { EventDetails } from './grid/EventDetails.tsx'
export { WeekTimeGrid, type WeekTimeGridProps } from './grid/WeekTimeGrid.tsx'
export { getPlannerSettings } from './planner/settings.ts'
