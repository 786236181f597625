// The calendar for the other areas of the window.

export {
  useExternalCalendarsStore,
  useExternalCalendarsStore as useCalendarsStore,
  useExternalEventsStore,
} from '../lib/stores/calendars.ts'
export { BlockEditorDialog, type EditorRequest } from './booking/BlockEditorDialog.tsx'
export { createBlockWithInvites, updateBlockWithUndo } from './booking/booking.ts'
export { CompactCalendarPanel } from './CompactCalendarPanel.tsx'
export { WeekTimeGrid, type WeekTimeGridProps } from './grid/WeekTimeGrid.tsx'
export { getPlannerSettings } from './planner/settings.ts'
